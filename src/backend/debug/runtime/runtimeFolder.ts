import { mkdir, realpath } from 'node:fs/promises';
import { DEBUG_RUNTIME_REL_DIR } from '../../../shared/projects/defaults';
import { resolveContainedPath } from '../../paths/containment';
import { keepOutOfGit } from '../../paths/gitExclude';
import { resolveRealPath } from '../../paths/realPath';

export const DEBUG_APP_LOG_FILENAME = 'app-run.log';

/** The runtime folder of a project or of one of its targets, relative to the project. */
export function debug_runtime_rel(targetId?: string): string {
  if (!targetId) return DEBUG_RUNTIME_REL_DIR;
  if (!/^[a-zA-Z0-9][a-zA-Z0-9._-]*$/.test(targetId)) throw new Error('Unsafe target id');
  return `${DEBUG_RUNTIME_REL_DIR}/targets/${targetId}`;
}

/** Makes the runtime folder, keeps it out of the project's repository and answers its real path. */
export async function _ensure_debug_runtime_dir(projectDir: string, targetId?: string): Promise<string> {
  const root = resolveRealPath(projectDir);
  const path = debug_runtime_rel(targetId);
  const folder = resolveContainedPath(root, path);
  if (!folder) throw new Error(`Unsafe or symlinked runtime directory: ${path}`);
  await mkdir(folder, { recursive: true });
  await keepOutOfGit(root, DEBUG_RUNTIME_REL_DIR);
  return realpath(folder);
}
