import { relative } from 'node:path';
import { resolveContainedPath } from '../paths/containment';

/** What a report says about a file that is left alone because a link leads out of the project. */
export const LINK_LEAVES_PROJECT = 'skipped (the link leads out of the project)';

/**
 * The real place of a file that people may have replaced by a link; nothing when it lies outside the project, or among
 * the data of its repository, which names programs for git to run.
 */
export function projectFile(folder: string, path: string): string | undefined {
  const file = resolveContainedPath(folder, path, { rejectSymlinks: false });
  const isRepositoryData = file && /(^|[/\\])\.git([/\\]|$)/i.test(relative(folder, file));
  return isRepositoryData ? undefined : file;
}
