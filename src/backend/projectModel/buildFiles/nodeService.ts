import { join, posix } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import type { HostSystem } from '../hostSystem';
import type { NodePackage } from './nodePackage';

export const USUAL_ENTRIES = ['index.js', 'server.js', 'app.js', 'main.js', 'src/index.js', 'src/server.js'];

/** How a service for Node is built, or only checked, and the file that it then consists in. */
export function nodeServiceBuild(
  folder: string,
  { main, scripts, startFile }: NodePackage,
  system: HostSystem,
): { build_cmd: string; host_artifact: string } {
  const has = (name: string) => isFile(join(folder, name));
  if (has('src/server.mjs')) {
    return {
      build_cmd: 'node src/server.mjs --verify',
      host_artifact: 'target/backend-node-api-bundle.json',
    };
  }
  const mainFile = main && filesMeantBy(main).find(has);
  const output = mainFile || main || 'dist/index.js';
  if (scripts.has('build')) return { build_cmd: 'npm run build', host_artifact: output };
  const entry = mainFile || [startFile, ...USUAL_ENTRIES].find(has);
  return { build_cmd: `node --check ${system.word(entry ?? 'index.js')}`, host_artifact: entry ?? output };
}

/** How a page is built. Where there is a program and nothing of a page, that is only checked. */
export function nodePageBuild(
  folder: string,
  content: NodePackage,
  system: HostSystem,
): { build_cmd: string; host_artifact: string } {
  const { uses, scripts, dependencies } = content;
  const has = (name: string) => isFile(join(folder, name));
  const isPage = uses.page || dependencies.has('vite') || scripts.has('serve') || hasPageFile(folder);
  if (!isPage && !scripts.has('build')) {
    const { build_cmd, host_artifact } = nodeServiceBuild(folder, content, system);
    if (/\.[cm]?js$/.test(host_artifact) && has(host_artifact))
      return { build_cmd: build_cmd + laterBuild(content), host_artifact };
  }
  return {
    build_cmd: scripts.has('build') ? 'npm run build' : 'npx vite build',
    host_artifact: has('server.mjs') ? 'target/desktop-web-bundle.html' : 'dist/index.html',
  };
}

/**
 * The program may become a page. Where `devEngines` names another package manager, as after `pnpm init`, npm 10.9 and later
 * refuse even a script that is not there.
 */
const laterBuild = ({ hasDevEngines }: NodePackage) =>
  hasDevEngines || !whichSync('npm') ? '' : ' && npm run --if-present build';

/** With settings for Vite, the page may lie anywhere; with those for TypeScript, a script may be what it has made. */
const hasPageFile = (folder: string) =>
  listFolder(folder).some(({ name }) =>
    /^(index\.html|server\.mjs|vite\.config\..+|tsconfig\.json)$/.test(name),
  );

/** Where Node looks for the file that a package names, in its order. */
function filesMeantBy(main: string): string[] {
  const isScript = ['', '.js', '.cjs', '.mjs'].includes(posix.extname(main));
  return [...(isScript ? [main] : []), `${main}.js`, posix.join(main, 'index.js')];
}
