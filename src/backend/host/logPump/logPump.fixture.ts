/*
 * Bundles the log pump from its source into a single program that tests can run with Node.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

/** Builds the log pump's program and answers where it is. */
export async function buildLogPump(): Promise<string> {
  // A new folder for each build lets the caller remove the program's whole parent folder
  // afterwards.
  const program = join(mkdtempSync(join(tmpdir(), 'log-pump-')), 'logPump.mjs');
  await build({
    entryPoints: [fileURLToPath(new URL('./main.ts', import.meta.url))],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    logLevel: 'error',
  });
  return program;
}
