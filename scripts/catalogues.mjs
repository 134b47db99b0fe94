// The catalogues of texts as one string each: a page reads them many times as fast as an object in its code.
import { readFile } from 'node:fs/promises';

export const esbuildCatalogues = {
  name: 'catalogues',
  setup(bundler) {
    bundler.onLoad({ filter: /language[\\/]locales[\\/][\w-]+\.json$/ }, async ({ path }) => {
      const text = JSON.stringify(JSON.parse(await readFile(path, 'utf8')));
      return { contents: `export default JSON.parse(${JSON.stringify(text)})` };
    });
  },
};
