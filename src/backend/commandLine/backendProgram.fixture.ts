import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { esbuildRawTexts } from '../../../scripts/rawTexts.mjs';

/** The backend program as users get it, in a folder of its own with an empty data folder beside it. */
export interface BackendProgram {
  folder: string;
  start(args: string[], environment?: Record<string, string>): ChildProcess;
  remove(): Promise<void>;
}

export async function buildBackendProgram(): Promise<BackendProgram> {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'backend-')));
  const program = join(folder, 'setup_project.mjs');
  await build({
    entryPoints: [fileURLToPath(new URL('../cli.ts', import.meta.url))],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    logLevel: 'error',
    plugins: [esbuildRawTexts],
  });
  return {
    folder,
    start: (args, environment) =>
      spawn(process.execPath, [program, ...args], {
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
