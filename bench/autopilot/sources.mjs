import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

/** For this process's time. */
export const scratch = mkdtempSync(join(tmpdir(), 'pelm-autopilot-'));
process.on('exit', () => rmSync(scratch, { recursive: true, force: true }));

/** Makes one module that Node can load of these modules of the Autopilot, and answers its path. */
export async function bundle(...modules) {
  const outfile = join(scratch, 'autopilot.mjs');
  const contents = modules.map((path) => `export * from './${path}';`).join('\n');
  const resolveDir = fileURLToPath(new URL('../../src/core/autopilot', import.meta.url));
  await build({ stdin: { contents, resolveDir }, outfile, bundle: true, platform: 'node', format: 'esm' });
  return outfile;
}
