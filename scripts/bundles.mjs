// What is built from what.
import { existsSync, readFileSync, statSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { build, stop } from 'esbuild';
import { esbuildCatalogues } from './catalogues.mjs';
import { hubAddresses } from './hubAddresses.mjs';
import { esbuildPageScripts } from './pageScripts.mjs';
import { esbuildRawTexts } from './rawTexts.mjs';
import { bundleInParts } from './windowParts.mjs';

const common = { bundle: true, sourcemap: true, target: 'es2022', logLevel: 'warning' };
const program = {
  ...common,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  plugins: [esbuildPageScripts, esbuildRawTexts, esbuildCatalogues],
};
/** What it imports only when it runs is a file of its own. */
const programInParts = { ...program, splitting: true, chunkNames: 'part-[name]-[hash]' };
/** One file that needs nothing beside it: terminals get a copy, where Node takes it for CommonJS. */
const tool = {
  ...common,
  platform: 'node',
  format: 'cjs',
  sourcemap: false,
  banner: { js: '#!/usr/bin/env node' },
};
/** It is copied into projects, and runs there with nothing beside it. */
const loneProgram = { ...program, packages: 'bundle', sourcemap: false, minify: true };
const script = { ...common, platform: 'browser', format: 'iife' };
const page = {
  ...script,
  minify: true,
  jsx: 'automatic',
  // Libraries then leave out what they check for developers.
  define: {
    'process.env.NODE_ENV': '"production"',
    'import.meta.env': 'true',
    'import.meta.env.MODE': '"production"',
  },
  loader: { '.woff2': 'file', '.woff': 'empty', '.svg': 'text', '.png': 'dataurl' },
  assetNames: 'assets/[name]',
  plugins: [esbuildCatalogues],
};
const hubModule = { ...page, format: 'esm', publicPath: '/', plugins: [hubAddresses] };

/** Entry, output and kind of each bundle. */
const bundles = [
  ['src/core/entry.ts', 'dist/core/main.js', programInParts],
  ['src/core/handOver.ts', 'dist/core/handOver.js', program],
  ['src/core/desktop/browser/machine.ts', 'dist/core/machine.js', program],
  ['src/backend/cli.ts', 'dist/backend/setup_project.js', program],
  ['src/backend/host/logPump/main.ts', 'dist/backend/logPump.js', program],
  ['src/backend/board/tool/main.ts', '.agents/skills/phyboard-am64x/scripts/board_tool.mjs', loneProgram],
  ['src/bridge/codingArea.ts', 'dist/bridge/codingArea.js', script],
  ['src/shared/keymap/embeddedEntry.ts', 'dist/backend/embeddedKeymap.js', script],
  ['src/window/frame/firstDrawing.ts', 'dist/window/firstDrawing.js', page],
  ['src/window/parts.ts', 'dist/window/parts.js', page],
  ['src/ui/chineseFont.css', 'dist/window/chineseFont.css', page],
  ['src/hub/main.tsx', 'dist/backend/hub/project-hub.js', hubModule],
  ['src/hub/language/hubLanguage.ts', 'dist/backend/hub/hub.mjs', hubModule],
  ['src/shared/language/index.ts', 'dist/backend/hub/core.mjs', hubModule],
];

/**
 * The window's scripts, in their order; the browser reads them at the same time. The language comes first, for tables
 * look up their texts while they load.
 */
const windowPage = {
  ...page,
  entryPoints: [
    { in: 'src/window/language/pageLanguage.ts', out: 'pageLanguage' },
    { in: 'react-dom/client', out: 'react' },
    { in: 'src/window/main.tsx', out: 'main' },
  ],
  outdir: 'dist/window',
};

/** Pages, and the folders of what they load. */
const pages = [
  ['src/window/index.html', 'dist/window'],
  ['src/hub/index.html', 'dist/backend/hub'],
];

/** The folders of what is built in parts. The names of parts change with their contents. */
const partFolders = ['dist/core', 'dist/window'];
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

export async function bundleAll(root) {
  const lastBuild = statSync(join(root, 'dist/core/main.js'), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  const existing = bundles.filter(([entry]) => existsSync(join(root, entry)));
  await Promise.all([
    bundleTool(root),
    bundleInParts({ ...windowPage, absWorkingDir: root }).then(replaceFiles),
    ...existing.map(async ([entry, outfile, kind]) => {
      const { outputFiles } = await build({
        ...kind,
        absWorkingDir: root,
        entryPoints: [{ in: entry, out: basename(outfile, extname(outfile)) }],
        outdir: dirname(outfile),
        outExtension: { '.js': extname(outfile) },
        write: false,
      });
      await replaceFiles(outputFiles);
    }),
  ]);
  await Promise.all(pages.map(([html, folder]) => composePage(join(root, html), join(root, folder))));
  await Promise.all(partFolders.map((folder) => removeOldParts(join(root, folder), lastBuild - WEEK_MS)));
  // It would hold half a gigabyte for as long as the application that was built runs on.
  await stop();
}

/** What a page names as `inline` stands in the page itself: the first drawing then waits for no other file. */
async function composePage(html, folder) {
  const contents = (await readFile(html, 'utf8')).replace(
    /<(style|script) inline="(.+?)">/g,
    (_, tag, name) => `<${tag}>${readFileSync(join(folder, name), 'utf8').replaceAll('</', '<\\/')}`,
  );
  await replaceFile({ path: join(folder, 'index.html'), contents });
}

/** A running application still loads the parts of its own build, so those of the last one stay in any case. */
async function removeOldParts(folder, before) {
  const parts = (await readdir(folder))
    .filter((name) => name.startsWith('part-'))
    .map((name) => join(folder, name));
  const old = parts.filter((part) => statSync(part, { throwIfNoEntry: false })?.mtimeMs < before);
  await Promise.all(old.map((part) => rm(part, { force: true })));
}

async function bundleTool(root) {
  const { outputFiles } = await build({
    ...tool,
    absWorkingDir: root,
    entryPoints: ['src/kestcli/main.ts'],
    write: false,
  });
  // Without it, the checkout's own package.json would make a module of the file.
  await replaceFile({ path: join(root, 'out/cli/package.json'), contents: '{ "type": "commonjs" }\n' });
  await replaceFile({ path: join(root, 'out/cli/kestcli'), contents: outputFiles[0].contents, mode: 0o755 });
}

const replaceFiles = (files) => Promise.all(files.map(replaceFile));

/** A running instance, or another build, never meets half a file. */
async function replaceFile({ path, contents, mode }) {
  const temporary = `${path}.${process.pid}`;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(temporary, contents, { mode });
  await rename(temporary, path);
}
