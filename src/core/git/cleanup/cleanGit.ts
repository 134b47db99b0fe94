import { resolve } from 'node:path';
import {
  type CleanGitBranch,
  type CleanGitInspection,
  type CleanGitLogItem,
  type CleanGitPhase,
  type CleanGitProgress,
  type CleanGitProgressListener,
  type CleanGitRequest,
  type CleanGitResult,
  failedCleanup,
  failedInspection,
} from '../../../shared/git/cleanGit';
import { t } from '../../../shared/language';
import { mapLimited } from '../../../shared/mapLimited';
import { asProjectNamesIt, isDirectory, safeRealpath } from '../paths';
import { gitOutput, runGit, saysNoRepository } from '../runGit';
import { NO_WATCHER } from '../status';
import { listWorktrees } from '../worktreeList';
import { branchRow, currentBranchOf, deleteBranch, listBranches } from './branches';
import { findMerged, resolveBaseRef } from './merged';
import { findNewBranches } from './newCheckout';
import { pruneWorktrees, removeWorktree } from './removeWorktree';
import { deleteRuntimeDebugFiles, listRuntimeDebugFiles, RUNTIME_FOLDER } from './runtimeDebugFiles';
import { worktreeRow } from './worktreeRows';

export interface CleanGitOptions {
  /** The folders of the open terminals. Asked anew before each removal: the one before may have taken minutes. */
  activeTerminalCwds?: () => Promise<Iterable<string>>;
  onProgress?: CleanGitProgressListener;
}

const FETCH_TIMEOUT_MS = 6500;
/** Each runs several gits, which read the whole worktree. */
const WORKTREES_AT_ONCE = 4;
const WORKTREE_RECORDS = '.git/worktrees';

/** Says of each worktree and branch of a project's repository whether it may go, and whether it should. */
export async function inspectCleanGit(
  folder: string,
  { fetchRemote = true, activeTerminalCwds, onProgress }: CleanGitOptions & { fetchRemote?: boolean } = {},
): Promise<CleanGitInspection> {
  const report = makeProgressReporter('inspect', onProgress);
  report('prepare');
  const projectPath = resolve(folder);
  if (!(await isDirectory(projectPath))) {
    return failedInspection(projectPath, t('gitClean.missingDir', { path: projectPath }));
  }
  const runtimeDebugFiles = listRuntimeDebugFiles(projectPath);
  const { repoRoot, error } = await findRepository(projectPath);
  if (!repoRoot) return { ...failedInspection(projectPath, error), runtimeDebugFiles };

  const fetched = fetchRemote ? await fetchFromRemote(repoRoot, report) : undefined;
  const baseRef = await resolveBaseRef(repoRoot);
  const currentBranch = await currentBranchOf(repoRoot);
  const terminalCwds = [...((await activeTerminalCwds?.()) ?? [])];
  const listed = listWorktrees(repoRoot);
  const entries = (await listed).worktrees;
  const branches = await listBranches(repoRoot);
  const total = entries.length + branches.length;

  const mayBeSquashed = new Set([
    ...entries.map(({ head }) => head),
    ...branches.filter(({ upstreamGone }) => upstreamGone).map(({ head }) => head),
  ]);
  const heads = [...entries, ...branches].map(({ head }) => head);
  const merging = findMerged(repoRoot, baseRef, heads, (commit) => mayBeSquashed.has(commit));
  const scan = { repoRoot, baseRef, terminalCwds, listed, merged: merging };
  const shown = asProjectNamesIt(projectPath);
  const [worktrees, merged, newBranches] = await Promise.all([
    mapLimited(entries, WORKTREES_AT_ONCE, async (entry, index) => {
      report('worktrees', index, total, entry.path);
      const row = await worktreeRow(entry, index === 0, scan);
      // Where nothing lies any more, no link leads to the path that git knows.
      return row.prunable ? row : { ...row, path: shown(row.path) };
    }),
    merging,
    findNewBranches(repoRoot),
  ]);
  const mergedBranches: CleanGitBranch[] = [];
  for (const [index, branch] of branches.entries()) {
    report('branches', entries.length + index, total, branch.name);
    const row = branchRow(branch, worktrees, { repoRoot, baseRef, currentBranch, merged, newBranches });
    if (row) mergedBranches.push(row);
  }
  report('branches', total, total);
  return {
    ok: true,
    isGitRepo: true,
    projectPath,
    repoRoot,
    baseRef,
    currentBranch,
    fetchedRemote: fetched === true,
    fetchWarning: fetched === false ? t('gitClean.offline') : null,
    worktrees,
    mergedBranches,
    prunableCount: worktrees.filter(({ syncState }) => syncState === 'prunable').length,
    runtimeDebugFiles,
  };
}

/**
 * Removes what the user chose. Agents work on while the user reads the list, so each item is looked at again right
 * before it goes. Worktrees come first: git deletes no branch that one of them has checked out.
 */
export async function executeCleanGit(
  request: CleanGitRequest,
  { activeTerminalCwds, onProgress }: CleanGitOptions = {},
): Promise<CleanGitResult> {
  const report = makeProgressReporter('execute', onProgress);
  report('prepare');
  const projectPath = resolve(request.projectPath);
  const { repoRoot, error } = await findRepository(projectPath);
  if (!repoRoot) return failedCleanup(error);

  const baseRef = await resolveBaseRef(repoRoot);
  const folders = new Map(request.worktreePaths.map((path) => [path, request.worktreeHeads?.[path]]));
  const branches = new Set(request.branchNames);
  const total =
    folders.size + Number(request.pruneStaleWorktrees) + branches.size + Number(request.cleanRuntimeFiles);
  let completed = 0;
  const begin = (phase: CleanGitPhase, item: string) => report(phase, completed++, total, item);
  const logs: CleanGitLogItem[] = [];
  let prunedWorktrees = false;

  for (const [folder, shownHead] of folders) {
    begin('remove-worktrees', folder);
    const { wasMissing, ...outcome } = await removeWorktree(repoRoot, folder, shownHead, activeTerminalCwds);
    if (wasMissing && outcome.ok) prunedWorktrees = true;
    logs.push({ kind: 'worktree', ...outcome });
  }
  if (request.pruneStaleWorktrees) {
    begin('prune', WORKTREE_RECORDS);
    const outcome = await pruneWorktrees(repoRoot, folders);
    if (outcome.ok) prunedWorktrees = true;
    logs.push({ kind: 'prune', target: WORKTREE_RECORDS, ...outcome });
  }
  const currentBranch = await currentBranchOf(repoRoot);
  for (const name of branches) {
    begin('delete-branches', name);
    logs.push({
      kind: 'branch',
      target: name,
      ...(await deleteBranch(name, { repoRoot, baseRef, currentBranch })),
    });
  }
  if (request.cleanRuntimeFiles) begin('runtime', RUNTIME_FOLDER);
  const runtime = request.cleanRuntimeFiles ? await deleteRuntimeDebugFiles(projectPath) : undefined;
  if (runtime) {
    const message = runtime.error ?? t('gitClean.cleanedRuntime', { count: runtime.count });
    logs.push({ kind: 'runtime', target: RUNTIME_FOLDER, ok: runtime.error === undefined, message });
  }

  const done = (kind: CleanGitLogItem['kind']) => logs.filter((log) => log.kind === kind && log.ok).length;
  return {
    ok: logs.every((log) => log.ok),
    logs,
    removedWorktrees: done('worktree'),
    prunedWorktrees,
    deletedBranches: done('branch'),
    cleanedRuntimeFiles: runtime?.count ?? 0,
    updatedInspection: await inspectCleanGit(projectPath, {
      fetchRemote: false,
      activeTerminalCwds,
      onProgress: (scan) => report('rescan', scan.completed, scan.total, scan.item),
    }),
  };
}

type Report = (phase: CleanGitPhase, completed?: number, total?: number, item?: string | null) => void;

function makeProgressReporter(
  operation: CleanGitProgress['operation'],
  listener?: CleanGitProgressListener,
): Report {
  return (phase, completed = 0, total = 0, item = null) => {
    try {
      listener?.({ operation, phase, completed, total, item });
    } catch {
      // A clean-up must not stop half-way because nobody watches any more.
    }
  };
}

/** Git may be missing, or refuse a repository that belongs to somebody else: its own words then tell what to do. */
async function findRepository(folder: string): Promise<{ repoRoot: string; error: string }> {
  const { ok, stdout, stderr } = await runGit(folder, ['rev-parse', '--show-toplevel']);
  // A bare repository may have all its checkouts in worktrees, beside it in the project's folder.
  const isBare = !ok && (await gitOutput(folder, ['rev-parse', '--is-bare-repository'])) === 'true';
  if (isBare) return { repoRoot: safeRealpath(folder), error: '' };
  const isOutside = ok || saysNoRepository(stderr);
  return { repoRoot: ok ? stdout.trim() : '', error: isOutside ? t('gitClean.outsideRepo') : stderr.trim() };
}

/** Whether it succeeded; undefined when there is no remote, or none that leaves the local branches alone. */
async function fetchFromRemote(repoRoot: string, report: Report): Promise<boolean | undefined> {
  const remote = (await gitOutput(repoRoot, ['remote']))?.split('\n')[0];
  // In a mirror, a fetch deletes each branch that the remote lacks.
  const places = await gitOutput(repoRoot, ['config', '--get-regexp', '^remote\\..*\\.fetch$']);
  if (!remote || /:refs\/(\*|heads\/)/.test(places ?? '')) return undefined;
  report('fetch', 0, 0, remote);
  const fetch = [...NO_WATCHER, 'fetch', '--prune', '--quiet'];
  return (await runGit(repoRoot, fetch, { timeoutMs: FETCH_TIMEOUT_MS })).ok;
}
