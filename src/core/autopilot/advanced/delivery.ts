import type { GateResultRecord, WorktreeSnapshot } from '../../../shared/autopilot/gates';
import type { DoneWhenCriterion } from '../../../shared/autopilot/plans';
import { computeWorktreeSnapshot } from '../../gates/snapshot/liveSnapshot';
import { runGit } from '../../git/runGit';
import { NO_WATCHER } from '../../git/status';
import { buildCheckpointBrief } from '../../planner/brief';
import type { Autopilot } from '../autopilot';
import type { CommandFacts } from '../runs/registry';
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

/** The branches that hold work committed in this run's time which was checked out here, and has not come here. */
export async function findLeftBranches(run: AdvancedRun): Promise<string[]> {
  const start = Math.floor(Date.parse(run.startedAt) / 1000);
  const format = '--format=%(committerdate:unix) %(objectname) %(refname:short) %(committeremail)';
  const [stays = '', branches = '', committer = ''] = await Promise.all([
    askGit(run, ['rev-list', '--walk-reflogs', `--since=@${start}`, 'HEAD']),
    askGit(run, ['for-each-ref', '--no-merged=HEAD', format, 'refs/heads']),
    askGit(run, ['var', 'GIT_COMMITTER_IDENT']),
  ]);
  const left: string[] = [];
  for (const line of branches.split('\n')) {
    const [date, tip = '', name = '', email = ''] = line.split(' ');
    // Commits of colleagues, which were only fetched, are not this run's work.
    const isOwn = tip && Number(date) >= start && stays.includes(tip) && committer.includes(email);
    if (isOwn && (await isMissing(run, tip))) left.push(name);
  }
  return left;
}

/** Whether a file that a branch has changed lies here as it was before. What was merged may have changed again. */
async function isMissing(run: AdvancedRun, tip: string): Promise<boolean> {
  const fork = (await askGit(run, ['merge-base', 'HEAD', tip]))?.trim() || EMPTY_TREE;
  const changed = ['diff', '--name-only', '--no-renames', fork];
  const [there = '', here = ''] = await Promise.all([
    askGit(run, [...changed, tip, '--']),
    askGit(run, [...changed, '--']),
  ]);
  const changedHere = new Set(here.split('\n'));
  return there.split('\n').some((path) => !changedHere.has(path));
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
  const { ok, stdout } = await runGit(advancedPlan.deliveryWorktreeRoot, look);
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
