import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { backendState } from '../../context';
import { expandHome } from '../../paths/expandHome';
import { isDir, isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';

const BACKENDS = ['scripts/setup_project.py', 'scripts/setup_project.mjs', 'src/backend'];

/** Whether a folder holds the application's own sources, whose documents and instructions stay as they are. */
export function _is_kest_repo_root(path: string): boolean {
  if (path === '') return false;
  const folder = resolve(expandHome(path));
  const { ROOT } = backendState;
  if (folder === resolve(ROOT)) return true;
  // Asked for every project at every poll: nearly all are told apart by this one look.
  if (!isDir(join(folder, 'docs/library/common'))) return false;
  if (resolveRealPath(folder) === resolveRealPath(ROOT)) return true;
  return isFile(join(folder, 'AGENTS.md')) && BACKENDS.some((name) => existsSync(join(folder, name)));
}
