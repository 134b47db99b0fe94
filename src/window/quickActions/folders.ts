import {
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

/** The project's folder in the worktree in which a terminal works; undefined when it works anywhere else. */
export function projectFolderAt(
  terminalFolder: string,
  projectPath: string,
  overview: WorktreeOverview | undefined,
): string | undefined {
  if (overview?.ok && overview.isGitRepo) {
    const worktree = findWorktreeForPath(terminalFolder, overview.worktrees);
    if (!worktree?.existsOnDisk) return undefined;
    return resolveWorktreeSessionCwd(projectPath, overview.worktrees, worktree);
  }
  const [folder, project] = [normalizeFsPath(terminalFolder), normalizeFsPath(projectPath)];
  const isThere = overview?.ok
    ? isInsideOrEqual(folder, project)
    : overview?.projectFolderExists && folder === project;
  return isThere ? projectPath : undefined;
}
