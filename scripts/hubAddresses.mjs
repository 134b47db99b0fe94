// The hub page's modules meet at the addresses where the backend serves them: the language is one module that the
// others share, and it reads its catalogues from the server.
import { basename, join, sep } from 'node:path';

const LANGUAGE = join('src', 'shared', 'language');

export const hubAddresses = {
  name: 'hub-addresses',
  setup(bundler) {
    bundler.onResolve({ filter: /\/language$/ }, ({ path, resolveDir }) =>
      join(resolveDir, path).endsWith(sep + LANGUAGE)
        ? { path: '/i18n/core.mjs', external: true }
        : undefined,
    );
    bundler.onLoad({ filter: /language[\\/]locales[\\/][\w-]+\.json$/ }, ({ path }) => ({
      contents: `export default await (await fetch('/i18n/${basename(path)}')).json();`,
    }));
  },
};
