import { join, posix } from 'node:path';
import { isFile } from '../../paths/fileTests';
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

/** Where Node looks for the file that a package names, in its order. */
function filesMeantBy(main: string): string[] {
  const isScript = ['', '.js', '.cjs', '.mjs'].includes(posix.extname(main));
  return [...(isScript ? [main] : []), `${main}.js`, posix.join(main, 'index.js')];
}
