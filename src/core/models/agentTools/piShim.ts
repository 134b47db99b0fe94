import { chmodSync, existsSync } from 'node:fs';
import { join } from 'node:path';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFileSync } from '../../../node/replaceFile';
import { quotePosix } from '../../../shared/shellQuoting';
import { runtimeFile } from '../codex/agentRuntime';

const isWindows = process.platform === 'win32';

/** The oldest Node.js on which `pi` starts. */
export const NODE_FOR_PI = '22.19';
/** An older one would print 100 kB of code before its reason. */
const NODE_FROM_PATH = `node --import "data:text/javascript,if (process.versions.node.localeCompare('${NODE_FOR_PI}', 'en', { numeric: true }) < 0) { console.error('Pi needs Node.js ${NODE_FOR_PI} or newer, and this is ' + process.version); process.exit(1) }"`;

/** Puts a `pi` command into the folder that starts the agent which came with the application. Answers its path. */
export function ensureBundledPiShim(appRoot: string, folder: string): string | undefined {
  // Not the package's own command (1.10.0): that takes compiled code from the system's temporary folder, where any user of
  // the computer may have put it, and then loads this.
  const script = runtimeFile(appRoot, 'bundle', 'cli-runtime.js');
  if (!existsSync(script)) return undefined;
  const node = nodeForPi(appRoot);
  const path = join(folder, isWindows ? 'pi.cmd' : 'pi');
  const text = isWindows
    ? `@echo off\r\n${node ? `"${node}"` : NODE_FROM_PATH} "${script}" %*\r\n`
    : `#!/bin/sh\nexec ${node ? quotePosix(node) : NODE_FROM_PATH} ${quotePosix(script)} "$@"\n`;
  try {
    if (readIfThere(path) !== text) replaceFileSync(path, text, { mode: 0o755 });
    chmodSync(path, 0o755);
    return path;
  } catch {
    return undefined;
  }
}

/** A terminal's `node` may be too old for `pi`. The set-up then installs a newer one for `pi` alone. */
function nodeForPi(appRoot: string): string | undefined {
  if (process.versions.node.localeCompare(NODE_FOR_PI, 'en', { numeric: true }) >= 0) return process.execPath;
  const installed = join(
    appRoot,
    'node_modules/.cache/node22/node_modules/node/bin',
    isWindows ? 'node.exe' : 'node',
  );
  return existsSync(installed) ? installed : undefined;
}
