import type { GateResultRecord, WorktreeSnapshot } from '../../../shared/autopilot/gates';
import type { DoneWhenCriterion } from '../../../shared/autopilot/plans';
import { computeWorktreeSnapshot } from '../../gates/snapshot/liveSnapshot';
import { findMerged } from '../../git/cleanup/merged';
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

/** The branches that hold commits of this run's time which were checked out here, and are not in what lies here now. */
export async function findLeftBranches(run: AdvancedRun): Promise<string[]> {
  const { deliveryWorktreeRoot: root } = run.advancedPlan;
  const start = Math.floor(Date.parse(run.startedAt) / 1000);
  const format = '--format=%(committerdate:unix) %(objectname) %(refname:short)';
  const [stays = '', branches = ''] = await Promise.all([
    askGit(run, ['rev-list', '--walk-reflogs', `--since=@${start}`, 'HEAD']),
    askGit(run, ['for-each-ref', '--no-merged=HEAD', format, 'refs/heads']),
  ]);
  const left = branches.split('\n').flatMap((line) => {
    const [date, tip = '', name = ''] = line.split(' ');
    return tip && Number(date) >= start && stays.includes(tip) ? { tip, name } : [];
  });
  const tips = left.map(({ tip }) => tip);
  const merged = await findMerged(root, 'HEAD', tips, () => true);
  return left.filter(({ tip }) => !merged.has(tip)).map(({ name }) => name);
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
