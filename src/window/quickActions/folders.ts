import {
  findCheckout,
  findWorktreeForPath,
  isInsideOrEqual,
  normalizeFsPath,
  resolveWorktreeSessionCwd,
} from '../../shared/git/worktreePaths';
import type { WorktreeOverview } from '../../shared/git/worktrees';
import type { ProjectTargetSpec } from '../../shared/projects/records';

/** The folder of a target inside its project's folder. */
export function targetFolder(
  projectFolder: string,
  target: Pick<ProjectTargetSpec, 'cwd'> | undefined,
): string {
  if (!target?.cwd || target.cwd === '.') return projectFolder;
  return `${projectFolder.replace(/\/+$/, '')}/${target.cwd}`;
}

/** Where a terminal's shell or agent is now, and where it was opened. */
interface Workplace {
  folder: string;
  openedIn: string;
}

/** The project's folder in the worktree in which a terminal works; undefined when it works anywhere else. */
export function projectFolderAt(
  { folder, openedIn }: Workplace,
  projectPath: string,
  overview: WorktreeOverview | undefined,
): string | undefined {
  const project = normalizeFsPath(projectPath);
  if (overview?.ok && overview.isGitRepo) {
    const { worktrees } = overview;
    const hasLeft = !findWorktreeForPath(folder, worktrees);
    if (hasLeft && isRemoved(folder)) return undefined;
    // Git knows nothing of a link that leads to a folder inside a checkout.
    const isLink = !worktrees.some(({ path }) => lieTogether(project, normalizeFsPath(path)));
    if (hasLeft && isLink && isInsideOrEqual(normalizeFsPath(openedIn), project)) return projectPath;
    // A shell that has left the project still belongs to where it was opened.
    const worktree = findCheckout(hasLeft ? openedIn : folder, worktrees);
    return worktree && resolveWorktreeSessionCwd(projectPath, worktrees, worktree);
  }
  const isThere = [folder, openedIn]
    .map(normalizeFsPath)
    .some((place) =>
      overview?.ok ? isInsideOrEqual(place, project) : overview?.projectFolderExists && place === project,
    );
  return isThere ? projectPath : undefined;
}

const lieTogether = (a: string, b: string) => isInsideOrEqual(a, b) || isInsideOrEqual(b, a);

/** Linux marks the folder of a process so once it is gone. */
export const isRemoved = (folder: string) => folder.endsWith(' (deleted)');
