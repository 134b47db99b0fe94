import { type ChildProcess, type SpawnOptions, type StdioOptions, spawn } from 'node:child_process';
import { closeSync, openSync } from 'node:fs';
import { isatty } from 'node:tty';

/** Open terminals of this process. A child that inherited one could type into it, and would keep it alive. */
const masters = new Set<number>();

/** From now on, and for as long as it is open, no child gets this end of a terminal. */
export function keepFromChildren(master: number): void {
  masters.add(master);
}

/** Node's `spawn`, for every child of core and backend. `spawnGroup` builds on it. */
export function spawnChild(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  if (process.platform === 'win32') return spawnAlongPath(program, args, options);
  // The number of a closed terminal may be another file's by now.
  for (const master of masters) if (!isatty(master)) masters.delete(master);
  if (masters.size === 0) return spawn(program, args, options);
  const nothing = openSync('/dev/null', 'r');
  try {
    return spawn(program, args, { ...options, stdio: covering(options.stdio, nothing) });
  } finally {
    closeSync(nothing);
  }
}

/** Windows' own switch, which Node.js heeds from 22.12 on. */
const ONLY_ALONG_PATH = 'NoDefaultCurrentDirectoryInExePath';
const FOR_THIS_START = 'pelm';

/** Windows looks for a program's name first in the folder where it is to work, and that may be a stranger's project. */
function spawnAlongPath(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  const set = process.env[ONLY_ALONG_PATH];
  const isUsers = set !== undefined && set !== FOR_THIS_START;
  if (isUsers) return spawn(program, args, options);
  // Not for the child: a project's command `build` is to find its `build.bat`. Threads share this process's variables.
  const env = { ...(options.env ?? process.env) };
  if (env[ONLY_ALONG_PATH] === FOR_THIS_START) delete env[ONLY_ALONG_PATH];
  process.env[ONLY_ALONG_PATH] = FOR_THIS_START;
  try {
    return spawn(program, args, { ...options, env });
  } finally {
    delete process.env[ONLY_ALONG_PATH];
  }
}

/** The terminal library sets no close-on-exec, and "ignore" closes nothing: only another file in its place helps. */
function covering(stdio: StdioOptions = 'pipe', nothing: number): StdioOptions {
  const given = typeof stdio === 'string' ? [stdio, stdio, stdio] : stdio;
  return Array.from({ length: Math.max(given.length, Math.max(...masters) + 1) }, (_, number) => {
    const asked = given[number] ?? (number < 3 ? 'pipe' : 'ignore');
    return asked === 'ignore' && masters.has(number) ? nothing : asked;
  });
}
