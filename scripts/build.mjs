// Builds the bundles into dist/.
import { cpSync, existsSync, mkdirSync } from 'node:fs';
import { build } from 'esbuild';

const common = { bundle: true, sourcemap: true, target: 'es2022', logLevel: 'warning' };
const node = { ...common, platform: 'node', format: 'esm', packages: 'external' };
const page = {
  ...common,
  platform: 'browser',
  format: 'iife',
  jsx: 'automatic',
  loader: { '.woff2': 'file', '.svg': 'text' },
};

const bundles = [
  { ...node, entryPoints: ['src/core/main.ts'], outfile: 'dist/core/main.js' },
  {
    ...common,
    format: 'iife',
    entryPoints: ['src/bridge/codingArea.ts'],
    outfile: 'dist/bridge/codingArea.js',
  },
  { ...page, entryPoints: ['src/window/main.tsx'], outfile: 'dist/window/main.js' },
  { ...node, entryPoints: ['src/backend/cli.ts'], outfile: 'dist/backend/setup_project.js' },
];

mkdirSync('dist/window', { recursive: true });
await Promise.all(
  bundles.filter((bundle) => existsSync(bundle.entryPoints[0])).map((bundle) => build(bundle)),
);
if (existsSync('src/window/index.html')) cpSync('src/window/index.html', 'dist/window/index.html');
