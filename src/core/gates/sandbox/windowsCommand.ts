/*
 * Turns a program and its arguments into one Windows command line, along with the file to start
 * where one is found on PATH. Known package manager scripts become a Node call of the JavaScript
 * beneath their folder. Other batch files go through the command interpreter, which needs quoting
 * of its own, and the rest start directly.
 */
import { basename, dirname, extname, join } from 'node:path';
import { findOnPathWindows, isFile } from '../../../node/process/windowsPath';
import { quoteCmdExeToken, quoteWin32Arg } from '../../../node/process/windowsQuoting';

/** What the package managers' scripts start, beneath the script's folder. */
const SHIM_PROGRAMS = new Map([
  ['npm', ['node_modules/npm/bin/npm-cli.js']],
  ['npx', ['node_modules/npm/bin/npx-cli.js']],
  ['pnpm', ['node_modules/pnpm/bin/pnpm.cjs', 'node_modules/corepack/dist/pnpm.js']],
  ['yarn', ['node_modules/yarn/bin/yarn.js', 'node_modules/corepack/dist/yarn.js']],
]);

export interface WindowsCommand {
  /** Without it Windows searches by its own rules. */
  applicationName?: string;
  commandLine: string;
}

/** Keeps the command interpreter out wherever that can be done. */
export function resolveWindowsGateCommand(
  executable: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
): WindowsCommand {
  const found = findOnPathWindows(executable, env);
  if (!found) return { commandLine: buildWin32CommandLine(executable, args) };
  if (!/\.(cmd|bat)$/i.test(found))
    return { applicationName: found, commandLine: buildWin32CommandLine(found, args) };

  const programs = SHIM_PROGRAMS.get(basename(found, extname(found)).toLowerCase());
  // For `C:\nodejs\npm.cmd` this tries `C:\nodejs\node_modules\npm\bin\npm-cli.js`. If no
  // candidate is a file, the interpreter runs the script after all.
  const program = programs?.map((path) => join(dirname(found), path)).find(isFile);
  const node = program && resolveNodeExeWindows(dirname(found), env);
  if (program && node)
    return { applicationName: node, commandLine: buildWin32CommandLine(node, [program, ...args]) };

  const interpreter = env.ComSpec || env.COMSPEC || findOnPathWindows('cmd.exe', env) || 'cmd.exe';
  const line = [found, ...args].map(quoteCmdExeToken).join(' ');
  // With `/s`, cmd strips just the outermost pair of quotes after `/c`, so those around the single
  // tokens survive.
  return { applicationName: interpreter, commandLine: `${quoteWin32Arg(interpreter)} /d /s /c "${line}"` };
}

function resolveNodeExeWindows(folder: string, env: NodeJS.ProcessEnv): string | undefined {
  const own = basename(process.execPath).toLowerCase() === 'node.exe' ? process.execPath : undefined;
  // The order matters: a Node beside the script wins over one on PATH, and this process's own
  // comes last.
  return [join(folder, 'node.exe'), findOnPathWindows('node.exe', env), own].find(
    (file) => file && isFile(file),
  );
}

function buildWin32CommandLine(executable: string, args: readonly string[]): string {
  return [executable, ...args].map(quoteWin32Arg).join(' ');
}
