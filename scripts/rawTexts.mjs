// `import text from './main.c?raw'` gives the text of a file. The test runner knows this form by itself.
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';

const MARK = '?raw';

export const esbuildRawTexts = {
  name: 'raw-texts',
  setup(bundler) {
    bundler.onResolve({ filter: /\?raw$/ }, ({ path, resolveDir }) => ({
      path: resolve(resolveDir, path.slice(0, -MARK.length)),
      namespace: 'raw-text',
    }));
    bundler.onLoad({ filter: /.*/, namespace: 'raw-text' }, async ({ path }) => ({
      contents: await readFile(path, 'utf8'),
      loader: 'text',
      watchFiles: [path],
    }));
  },
};
