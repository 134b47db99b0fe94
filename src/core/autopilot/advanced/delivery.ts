import type { GateResultRecord, WorktreeSnapshot } from '../../../shared/autopilot/gates';
import type { DoneWhenCriterion } from '../../../shared/autopilot/plans';
import { computeWorktreeSnapshot } from '../../gates/snapshot/liveSnapshot';
import { THOROUGH } from '../../git/cleanup/ownCommits';
import { runGit } from '../../git/runGit';
import { NO_WATCHER } from '../../git/status';
import { buildCheckpointBrief } from '../../planner/brief';
import type { Autopilot } from '../state/autopilot';
import type { CommandFacts } from '../state/registry';
import type { AdvancedRun } from './advancedRun';

// Looks at the worktree in which a run's agents deliver.

/** Git knows this tree without having stored it. */
const EMPTY_TREE = '4b825dc642cb6eb9a060e54bf8d69288fbee4904';

/** Comparable with the snapshot of a gate batch whose dependencies were frozen, or were not, as given. */
export function takeLiveSnapshot(
  { advancedPlan }: Pick<AdvancedRun, 'advancedPlan'>,
  dependenciesFrozen: boolean,
  signal?: AbortSignal,
): Promise<WorktreeSnapshot> {
  return computeWorktreeSnapshot(advancedPlan.deliveryWorktreeRoot, {
    watchedIgnoredPaths: advancedPlan.gates.flatMap((gate) => gate.watchedIgnoredPaths ?? []),
    includeFrozenDependencyDigest: dependenciesFrozen,
    signal,
  });
}

interface Changes {
  /** Since the run began, committed or not; undefined when git fails. */
  diffStat: string | undefined;
  gitStatus: string | undefined;
  /** For a card: new files are in no diff until git knows them. */
  shown: string;
}

export async function readChanges(run: AdvancedRun): Promise<Changes> {
  const [diffStat, gitStatus] = await Promise.all([
    askGit(run, ['diff', '--stat', '--no-color', startOf(run), '--']),
    askGit(run, ['status', '--porcelain', '--untracked-files=normal']),
  ]);
  const newFiles = gitStatus?.split('\n').filter((line) => line.startsWith('?? ')) ?? [];
  return { diffStat, gitStatus, shown: [diffStat?.trimEnd(), ...newFiles].filter(Boolean).join('\n') };
}

/** Whether the run began without a file or folder of that name. Of what git ignores, it cannot tell. */
export async function isNewPath(run: AdvancedRun, path: string): Promise<boolean> {
  const isKnown = await askGit(run, ['ls-tree', startOf(run), '--', path]);
  return !isKnown && !(await askGit(run, ['check-ignore', '--', path]));
}

/** The branches that hold a file which was committed here in this run's time, and is neither here nor edited here. */
export async function findLeftBranches(run: AdvancedRun): Promise<string[]> {
  const start = Math.floor(Date.parse(run.startedAt) / 1000);
  // Whatever form of merges the user has chosen for "-m"; an old Git does not know the setting.
  const asUsual = ['-c', 'log.diffMerges=separate'];
  const log = [...asUsual, 'log', '--no-show-signature', '--encoding=UTF-8', `--since=@${start}`];
  const names = ['--name-only', '--no-renames'];
  const [reflog = '', commits = '', ...uncommitted] = await Promise.all([
    askGit(run, [...log, '--walk-reflogs', '--date=unix', '--format=%H %gd']),
    askGit(run, [...log, ...names, '-m', '--format=%x00%S%n%H HEAD@{%ct}', '--branches', '--not', 'HEAD']),
    askGit(run, ['diff', ...names, 'HEAD', '--']),
    askGit(run, ['ls-files', '--others', '--exclude-standard']),
  ]);
  // Git notes when a commit was checked out. Only one that was made here has that very second as its own.
  const visits = new Set(reflog.split('\n'));
  const committed = new Map<string, string[]>();
  for (const commit of commits.split('\0').slice(1)) {
    const [branch = '', making = '', ...paths] = commit.split('\n');
    // A merge is listed for each of its parents, and first with what it has brought to the branch.
    if (visits.delete(making)) committed.set(branch, paths.concat(committed.get(branch) ?? []));
  }
  const left: string[] = [];
  for (const [branch, paths] of committed) {
    const tip = `refs/heads/${branch}`;
    const [differing, edited] = await Promise.all([
      askGit(run, ['diff', ...names, tip, '--']),
      askGit(run, [...log, ...names, '--format=', 'HEAD', '--not', tip]),
    ]);
    const missing = new Set(differing?.split('\n'));
    for (const path of [edited, ...uncommitted].join('\n').split('\n')) missing.delete(path);
    if (paths.some((path) => missing.has(path))) left.push(branch);
  }
  return left;
}

function startOf({ advancedState }: AdvancedRun): string {
  const start = advancedState.initialSnapshot?.headRevision ?? 'HEAD';
  return start === 'UNBORN' ? EMPTY_TREE : start;
}

/** For a card on which the user judges the work. */
export async function describeProgress(
  { services }: Autopilot,
  run: AdvancedRun,
  results: { gateResults: GateResultRecord[]; doneWhen: DoneWhenCriterion[] },
  signal?: AbortSignal,
): Promise<{ brief: string; diffStat: string }> {
  const { diffStat, gitStatus, shown } = await readChanges(run);
  const facts = { goal: run.goal, diffStat, gitStatus, ...results };
  return { brief: await buildCheckpointBrief(services, facts, signal), diffStat: shown };
}

async function askGit({ advancedPlan }: AdvancedRun, args: string[]): Promise<string | undefined> {
  const look = [...NO_WATCHER, '--no-optional-locks', ...args];
  const { ok, stdout } = await runGit(advancedPlan.deliveryWorktreeRoot, look, THOROUGH);
  return ok ? stdout : undefined;
}

/** What concerns no agent in particular is logged in the name of the first. */
export function logForTeam(autopilot: Autopilot, run: AdvancedRun, facts: CommandFacts): void {
  const [first] = run.participants;
  if (!first) return;
  autopilot.runs.appendGoalCommand(
    run,
    { ...first, id: first.sessionId },
    { ...facts, delivery: 'confirmed' },
  );
}
