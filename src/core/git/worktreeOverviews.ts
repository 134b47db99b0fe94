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
import { NO_REPOSITORY, readWorktreeMarks } from './worktreeMarks';

const CACHE_TTL_MS = 15_000;
/** With unchanged marks. */
const UNCHANGED_TTL_MS = 5 * 60_000;
const MAX_PARALLEL_WORKTREES = 3;

interface Scanned {
  at: number;
  overview: WorktreeOverview;
  /** What told of the worktrees just before the scan. */
  marks: string | undefined;
}

/**
 * What windows show of the worktrees of each project. Several views that ask at the same time share one scan. Its
 * answer holds for as long as nothing tells of other worktrees or branches: to start git takes the core a while, in
 * which nobody's keys arrive.
 */
export class WorktreeOverviews {
  private readonly scanned = new Map<string, Scanned>();
  private readonly scanning = new Map<string, Promise<Scanned>>();

  /** `force` asks for what is on the disk now, files included; a scan that is under way counts as that. */
  async getWorktreeOverview(projectPath: string, force = false): Promise<WorktreeOverview> {
    const key = normalizeFsPath(projectPath);
    const known = this.scanned.get(key);
    if (known && !force && (await stillHolds(known, projectPath)) && this.scanned.get(key) === known)
      return known.overview;
    const running = this.scanning.get(key);
    if (running) return (await running).overview;
    const scanning = scanWithMarks(projectPath);
    this.scanning.set(key, scanning);
    const scanned = await scanning;
    // After an invalidation the answer may be older than what made it invalid.
    if (this.scanning.get(key) === scanning) {
      this.scanning.delete(key);
      this.scanned.set(key, scanned);
    }
    return scanned.overview;
  }

  invalidateWorktreeCache(): void {
    this.scanned.clear();
    this.scanning.clear();
  }
}

async function stillHolds({ at, overview, marks }: Scanned, projectPath: string): Promise<boolean> {
  const age = Date.now() - at;
  if (age < CACHE_TTL_MS) return true;
  // Git may see a repository that the marks do not tell of.
  const areMarksTelling = overview.ok && overview.isGitRepo === (marks !== NO_REPOSITORY);
  return areMarksTelling && age < UNCHANGED_TTL_MS && marks === (await readWorktreeMarks(projectPath));
}

async function scanWithMarks(projectPath: string): Promise<Scanned> {
  const marks = await readWorktreeMarks(projectPath);
  const overview = await scan(projectPath);
  return { at: Date.now(), overview, marks };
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
