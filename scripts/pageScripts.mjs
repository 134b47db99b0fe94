// `import source from './page/port?script'` gives the text of a script that was bundled for a page, so that
// code which runs in a page is written, checked and split like any other. The text declares `script`, which
// holds the exports.
import { existsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { build } from 'esbuild';

const MARK = '?script';

export async function bundlePageScript(file) {
  const result = await build({
    entryPoints: [existsSync(`${file}.ts`) ? `${file}.ts` : file],
    bundle: true,
    // Some run in a thread.
    external: ['node:*'],
    write: false,
    format: 'iife',
    globalName: 'script',
    target: 'es2022',
    minifyWhitespace: true,
    metafile: true,
    logLevel: 'warning',
  });
  return { text: result.outputFiles[0].text, inputs: Object.keys(result.metafile.inputs) };
}

export const esbuildPageScripts = {
  name: 'page-scripts',
  setup(bundler) {
    bundler.onResolve({ filter: /\?script$/ }, ({ path, resolveDir }) => ({
      path: resolve(resolveDir, path.slice(0, -MARK.length)),
      namespace: 'page-script',
    }));
    bundler.onLoad({ filter: /.*/, namespace: 'page-script' }, async ({ path }) => {
      const { text, inputs } = await bundlePageScript(path);
      return { contents: text, loader: 'text', watchFiles: inputs.map((input) => resolve(input)) };
    });
  },
};

export const vitePageScripts = {
  name: 'page-scripts',
  enforce: 'pre',
  resolveId(source, importer) {
    if (source.endsWith(MARK) && importer) return resolve(dirname(importer), source);
  },
  async load(id) {
    if (!id.endsWith(MARK)) return;
    const { text } = await bundlePageScript(id.slice(0, -MARK.length));
    return `export default ${JSON.stringify(text)};`;
  },
};
