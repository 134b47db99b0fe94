import { relative } from 'node:path';
import { hasSymlinkSegment, resolveContainedPath } from '../paths/containment';

/** What a report says about a file that is left alone because of a link. */
export const LINK_LEAVES_PROJECT = 'skipped (the link leads out of the project or nowhere)';

/**
 * The real place of a file that people may have replaced by a link; nothing when it lies outside the project, or among
 * the data of its repository, which names programs for git to run. The folder is given by its real path.
 */
export function projectFile(folder: string, path: string): string | undefined {
  const file = resolveContainedPath(folder, path, { rejectSymlinks: false });
  // A link that is still there leads nowhere: whatever is written to it would take its place.
  if (!file || hasSymlinkSegment(file, folder)) return undefined;
  return /(^|[/\\])\.git([/\\]|$)/i.test(relative(folder, file)) ? undefined : file;
}
