import { type ChildProcess, spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, realpathSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { esbuildPageScripts } from '../../../scripts/pageScripts.mjs';
import { esbuildRawTexts } from '../../../scripts/rawTexts.mjs';

/** The backend program as users get it, in a folder of its own with an empty data folder beside it. */
export interface BackendProgram {
  folder: string;
  start(args: string[], environment?: Record<string, string>): ChildProcess;
  remove(): Promise<void>;
}

export async function buildBackendProgram(): Promise<BackendProgram> {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'backend-')));
  const source = (path: string) => fileURLToPath(new URL(path, import.meta.url));
  await build({
    entryPoints: { setup_project: source('../cli.ts'), logPump: source('../host/logPump/main.ts') },
    outdir: folder,
    bundle: true,
    platform: 'node',
    format: 'esm',
    logLevel: 'error',
    plugins: [esbuildPageScripts, esbuildRawTexts],
  });
  writeFileSync(join(folder, 'package.json'), '{"type": "module"}');
  return {
    folder,
    start: (args, environment) =>
      spawn(process.execPath, [join(folder, 'setup_project.js'), ...args], {
        cwd: folder,
        env: { ...process.env, KEST_REPO_ROOT: folder, KEST_DATA_DIR: join(folder, 'data'), ...environment },
      }),
    remove: () => rm(folder, { recursive: true, force: true }),
  };
}

/** The address that a serving backend prints. Fails when it ends before. */
export function addressOf(child: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    let output = '';
    child.stderr?.on('data', (chunk) => {
      output += chunk;
    });
    child.stdout?.on('data', (chunk) => {
      output += chunk;
      const address = /running at (\S+)/.exec(output)?.[1];
      if (address) resolve(address);
    });
    child.once('exit', (code) => reject(new Error(`The backend ended with ${code}: ${output}`)));
  });
}

/** None that the system chooses: it would give the same one to others before the backend listens there. */
export async function freePort(): Promise<number> {
  const port = randomInt(10_000, 32_768);
  const server = createServer();
  const isFree = await once(server.listen(port, '127.0.0.1'), 'listening').catch(() => undefined);
  if (!isFree) return freePort();
  await new Promise((resolve) => server.close(resolve));
  return port;
}
