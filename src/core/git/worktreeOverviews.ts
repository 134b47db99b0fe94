import { join } from 'node:path';
import {
  findWorktreeForPath,
  normalizeFsPath,
  relativeSubfolderInWorktree,
} from '../../shared/git/worktreePaths';
import type { WorktreeOverview, WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { mapLimited } from '../../shared/mapLimited';
import { asProjectNamesIt, isDirectory, safeRealpath } from './paths';
import { NO_ACTIVITY, readActivity } from './worktreeActivity';
import { labelWorktrees } from './worktreeLabels';
import { type WorktreePorcelainEntry, worktreesOfProject } from './worktreeList';

const CACHE_TTL_MS = 15_000;
const MAX_PARALLEL_WORKTREES = 3;

/** What windows show of the worktrees of each project. Several views that ask at the same time share one scan. */
export class WorktreeOverviews {
  private readonly scanned = new Map<string, { at: number; overview: WorktreeOverview }>();
  private readonly scanning = new Map<string, Promise<WorktreeOverview>>();

  /** `force` asks for what is on the disk now; a scan that is under way counts as that. */
  async getWorktreeOverview(projectPath: string, force = false): Promise<WorktreeOverview> {
    const key = normalizeFsPath(projectPath);
    const known = this.scanned.get(key);
    if (known && !force && Date.now() - known.at < CACHE_TTL_MS) return known.overview;
    const running = this.scanning.get(key);
    if (running) return running;
    const scanning = scan(projectPath);
    this.scanning.set(key, scanning);
    const overview = await scanning;
    // After an invalidation the answer may be older than what made it invalid.
    if (this.scanning.get(key) === scanning) {
      this.scanning.delete(key);
      this.scanned.set(key, { at: Date.now(), overview });
    }
    return overview;
  }

  invalidateWorktreeCache(): void {
    this.scanned.clear();
    this.scanning.clear();
  }
}

async function scan(projectPath: string): Promise<WorktreeOverview> {
  const scannedAtMs = Date.now();
  const { worktrees, ...found } = await worktreesOfProject(projectPath);
  if (!found.isGitRepo) return { ...found, projectPath, worktrees: [], scannedAtMs };
  const entries = await describeWorktrees(
    projectPath,
    worktrees.filter(({ bare }) => !bare),
  );
  return { ...found, projectPath, worktrees: entries, scannedAtMs: Date.now() };
}

function describeWorktrees(
  projectPath: string,
  worktrees: WorktreePorcelainEntry[],
): Promise<WorktreeOverviewEntry[]> {
  const names = labelWorktrees(worktrees.map(({ path }) => path));
  const project = safeRealpath(projectPath);
  const home = findWorktreeForPath(project, worktrees);
  const subfolder = home ? relativeSubfolderInWorktree(project, home.path) : '';
  const shown = asProjectNamesIt(projectPath);
  return mapLimited(worktrees, MAX_PARALLEL_WORKTREES, async (worktree, index) => {
    const { path, branch, detached, head, prunable } = worktree;
    const existsOnDisk = !prunable && (await isDirectory(path));
    const [activity, hasProjectSubfolder] = existsOnDisk
      ? await Promise.all([readActivity(path), subfolder ? isDirectory(join(path, subfolder)) : true])
      : [NO_ACTIVITY, false];
    return {
      path: shown(path),
      name: names[index] ?? path,
      branch,
      detached,
      shortHead: head.slice(0, 7),
      isMain: index === 0,
      existsOnDisk,
      hasProjectSubfolder,
      ...activity,
    };
  });
}
