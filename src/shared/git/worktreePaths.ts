// Where folders lie among the worktrees of a repository. Windows and core apply the same rules; both kinds of
// slashes are welcome everywhere.

interface Place {
  path: string;
}

interface Worktree extends Place {
  existsOnDisk: boolean;
  hasProjectSubfolder: boolean;
}

/** Where a checkout keeps the worktrees that are made from it. */
const WORKTREES_FOLDER = '.worktrees';

/** The form in which paths are compared: only paths of a Windows drive ignore letter case. */
export function normalizeFsPath(path: string): string {
  const slashed = withoutTrailingSlashes(path);
  return /^[a-z]:/i.test(slashed) ? slashed.toLowerCase() : slashed;
}

/** Both paths in the form in which they are compared. */
export function isInsideOrEqual(child: string, parent: string): boolean {
  return child === parent || child.startsWith(`${parent}/`);
}

/** The innermost worktree that holds a folder; worktrees may lie inside each other. */
export function findWorktreeForPath<W extends Place>(folder: string, worktrees: readonly W[]): W | undefined {
  if (!folder) return undefined;
  const wanted = normalizeFsPath(folder);
  let best: W | undefined;
  let bestLength = -1;
  for (const worktree of worktrees) {
    const path = normalizeFsPath(worktree.path);
    if (path.length > bestLength && isInsideOrEqual(wanted, path)) {
      best = worktree;
      bestLength = path.length;
    }
  }
  return best;
}

/**
 * The checkout in which somebody works who is in a folder. None when the folder's own worktree was removed, since what
 * lies around its place is another checkout.
 */
export function findCheckout<W extends Pick<Worktree, 'path' | 'existsOnDisk'>>(
  folder: string,
  worktrees: readonly W[],
): W | undefined {
  const worktree = findWorktreeForPath(folder, worktrees);
  if (!worktree?.existsOnDisk) return undefined;
  const isRemoved = relativeSubfolderInWorktree(folder, worktree.path).startsWith(`${WORKTREES_FOLDER}/`);
  return isRemoved ? undefined : worktree;
}

/** A project's folder relative to the worktree that holds it; empty at the worktree's root. */
export function relativeSubfolderInWorktree(projectPath: string, homePath: string): string {
  const project = withoutTrailingSlashes(projectPath);
  const home = withoutTrailingSlashes(homePath);
  if (!project || !home || !isInsideOrEqual(normalizeFsPath(project), normalizeFsPath(home))) return '';
  return project.slice(home.length).replace(/^\/+/, '');
}

/** The folder in which a session of a project starts inside the chosen worktree. */
export function resolveWorktreeSessionCwd<W extends Worktree>(
  projectPath: string,
  worktrees: readonly W[],
  chosen: W | undefined,
): string {
  if (!chosen?.existsOnDisk) return projectPath;
  const home = findWorktreeForPath(projectPath, worktrees);
  if (!home) return chosen.path;
  if (normalizeFsPath(home.path) === normalizeFsPath(chosen.path)) return projectPath;
  const subfolder = relativeSubfolderInWorktree(projectPath, home.path);
  if (!subfolder || !chosen.hasProjectSubfolder) return chosen.path;
  return `${chosen.path.replace(/[/\\]+$/, '')}/${subfolder}`;
}

/** A folder name made from a branch name. */
export function sanitizeWorktreeFolderName(branch: string): string {
  const name = branch
    .trim()
    .replace(/[\\/:*?"<>|\s]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^[-.]+|[-.]+$/g, '');
  return name || 'worktree';
}

/** Where a new worktree for a branch goes unless the user says otherwise. */
export function defaultWorktreePathForBranch(repoRoot: string, branch: string): string {
  const root = repoRoot.replace(/[/\\]+$/, '');
  return `${root && `${root}/`}${WORKTREES_FOLDER}/${sanitizeWorktreeFolderName(branch)}`;
}

const withoutTrailingSlashes = (path: string) => path.replaceAll('\\', '/').replace(/\/+$/, '');
