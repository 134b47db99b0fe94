// Builds the programs and pages into dist/. Does nothing when no source has changed since the last time.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const stamp = join(root, 'dist/.built-from');

export async function build() {
  const sources = describeSources();
  if (isBuilt(sources)) return;
  console.log('Building …');
  rmSync(stamp, { force: true });
  // Loaded late: a start that builds nothing should not wait for the bundler.
  const { bundleAll } = await import('./bundles.mjs');
  await bundleAll(root);
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(stamp, sources);
}

export function isBuilt(sources = describeSources()) {
  return existsSync(stamp) && readFileSync(stamp, 'utf8') === sources;
}

/** Changes whenever a file that may go into a bundle does. */
function describeSources() {
  const inputs = ['src', 'scripts', 'resources/starters'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name)),
  );
  const hash = createHash('sha256');
  for (const name of [...inputs, 'package-lock.json'].sort()) {
    const { mtimeMs, size } = statSync(join(root, name));
    hash.update(`${name} ${mtimeMs} ${size}\n`);
  }
  return hash.digest('hex');
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build();
