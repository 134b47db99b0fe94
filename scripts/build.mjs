// Builds the programs and pages into dist/. Does nothing when no source has changed since the last time.
import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build as bundle } from 'esbuild';
import { esbuildPageScripts } from './pageScripts.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const stamp = join(root, 'dist/.built-from');

const common = { bundle: true, sourcemap: true, target: 'es2022', logLevel: 'warning', absWorkingDir: root };
const program = {
  ...common,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  plugins: [esbuildPageScripts],
};
const script = { ...common, platform: 'browser', format: 'iife' };
const page = {
  ...script,
  minify: true,
  jsx: 'automatic',
  define: { 'process.env.NODE_ENV': '"production"' },
  loader: { '.woff2': 'file', '.woff': 'empty', '.svg': 'text', '.png': 'dataurl' },
  assetNames: 'assets/[name]',
};

/** Entry, output and kind of each bundle; an index.html beside a page's entry goes with it. */
const bundles = [
  ['src/core/main.ts', 'dist/core/main.js', program],
  ['src/backend/cli.ts', 'dist/backend/setup_project.js', program],
  ['src/bridge/codingArea.ts', 'dist/bridge/codingArea.js', script],
  ['src/shared/keymap/embeddedEntry.ts', 'dist/backend/embeddedKeymap.js', script],
  ['src/window/main.tsx', 'dist/window/main.js', page],
  ['src/backend/hub/main.tsx', 'dist/backend/hub/main.js', page],
];

export async function build() {
  const sources = describeSources();
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return false;
  rmSync(stamp, { force: true });
  await Promise.all(bundles.filter(([entry]) => existsSync(join(root, entry))).map(buildOne));
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, sources);
  return true;
}

async function buildOne([entry, outfile, kind]) {
  await bundle({ ...kind, entryPoints: [entry], outfile });
  const html = join(root, dirname(entry), 'index.html');
  if (existsSync(html)) cpSync(html, join(root, dirname(outfile), 'index.html'));
}

/** Changes whenever a file that may go into a bundle does. */
function describeSources() {
  const hash = createHash('sha256');
  const add = (path) => {
    const { mtimeMs, size } = statSync(path);
    hash.update(`${path} ${mtimeMs} ${size}\n`);
  };
  for (const folder of ['src', 'scripts']) {
    for (const entry of readdirSync(join(root, folder), { recursive: true, withFileTypes: true })) {
      if (entry.isFile()) add(join(entry.parentPath, entry.name));
    }
  }
  add(join(root, 'package-lock.json'));
  return hash.digest('hex');
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  console.log((await build()) ? 'Built.' : 'Nothing to build.');
}
