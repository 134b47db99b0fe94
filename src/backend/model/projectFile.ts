import { resolveContainedPath } from '../paths/containment';

/** What a report says about a file that is left alone because a link leads out of the project. */
export const LINK_LEAVES_PROJECT = 'skipped (the link leads out of the project)';

/** The real place of a file that people may have replaced by a link; nothing when it lies outside the project. */
export function projectFile(folder: string, path: string): string | undefined {
  return resolveContainedPath(folder, path, { rejectSymlinks: false });
}
