/*
 * Builds the goal texts that a terminal's reviewers are given, and reads in the files that those
 * texts name. `effectiveGoalTextForSession` joins the run's shared goal with the terminal's own
 * focus and the locked plan; `readGoalContext` passes the outcome to `readCombinedGoalContext`,
 * together with a set of files kept per run. `findGoalFault` puts a goal through that same reader
 * for agents given as plain data, and turns the first failure into words for the user.
 */
import type { GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan } from '../../../shared/autopilot/plans';
import { errorText } from '../../../shared/errorText';
import { say } from '../../../shared/language';
import type { Autopilot, Terminal } from '../state/autopilot';
import { participantOf } from '../state/registry';
import { readCombinedGoalContext } from './goalReferences';

/** What a terminal's reviewers are told of its goal. Outside a run the texts are empty. */
export interface EffectiveGoalText {
  goalText: string;
  globalGoal: string;
  /** What is this terminal's alone: its role, and the locked plan. */
  agentGoal: string;
  /** That plan, with which `agentGoal` ends. */
  lockedPlan?: string;
  activeGoal?: GoalRun;
  worktreeCoordinationNote?: string;
}

export function effectiveGoalTextForSession(autopilot: Autopilot, session: Terminal): EffectiveGoalText {
  const run = autopilot.runs.getActiveGoalForSession(session.id);
  const self = run && participantOf(run, session.id);
  // A terminal without an active run and one that its run does not list end alike here.
  // `lockedPlan` is undefined in this case, but an empty string in a run that has no plan.
  if (!self) return { goalText: '', globalGoal: '', agentGoal: '' };
  // Peers count only within the same worktree root: with A and B in one root and C in another, A
  // gets just B. The list decides both the coordination note and which convergence rule the
  // contract carries.
  const peers = run.participants
    .filter((peer) => peer !== self && peer.worktreeRoot === self.worktreeRoot && peer.state !== 'exited')
    .map(({ title }) => title);
  const plan = run.mode === 'advanced' && run.advancedPlan;
  const lockedPlan = plan ? contractOf(plan, peers.length > 0) : '';
  // The terminal's present title is laid over the one that the run holds, while peers are named by
  // the titles in the run. A blank role or an absent plan is an empty string, which the filter
  // drops so that no stray blank lines are joined in.
  return {
    goalText: run.goal,
    globalGoal: run.goal,
    agentGoal: [focusOf({ ...self, title: session.title }), lockedPlan].filter(Boolean).join('\n\n'),
    lockedPlan,
    activeGoal: run,
    worktreeCoordinationNote:
      peers.length > 0
        ? `You share worktree "${self.worktreeLabel || session.cwd}" with ${peers.join(', ')}. You can work concurrently. Check peers’ assigned focus and current work, choose a distinct contribution, and coordinate before editing the same files.`
        : undefined,
  };
}

/** Of each run, the files that its goal has named so far. */
const filesOfRuns = new WeakMap<GoalRun, Set<string>>();

/** That with the files which the user's words name, as it is now. Never fails. */
export function readGoalContext({ autopilot, session, run }: Reviewed): Promise<string> {
  const filesSoFar = filesOfRuns.get(run) ?? new Set();
  // Stored before the read, so that every later read for this run gets the same set object,
  // whichever participant it is for. The texts themselves come from the session's active run;
  // `run` only selects the set.
  filesOfRuns.set(run, filesSoFar);
  const goal = effectiveGoalTextForSession(autopilot, session);
  return readCombinedGoalContext({ ...goal, cwd: session.cwd, filesSoFar });
}

interface Reviewed {
  autopilot: Autopilot;
  session: Terminal;
  run: GoalRun;
}

export type GoalReader = Pick<GoalParticipant, 'title' | 'cwd' | 'roleHint'>;

/** Why one of these agents could not be given the goal, for the user. Each reads it in its own folder. */
export async function findGoalFault(goal: string, readers: GoalReader[]): Promise<string | undefined> {
  // One reader after another, stopping at the first that fails. With no readers the goal is not
  // read at all, and the answer is undefined.
  for (const reader of readers) {
    const agentGoal = focusOf(reader);
    try {
      // Only the outcome matters here: the text that was read is dropped, and a rejection is the
      // fault.
      await readCombinedGoalContext({ agentGoal, globalGoal: goal, cwd: reader.cwd });
    } catch (error) {
      const reason = isMissingFile(error)
        ? say('The goal names a file that does not exist: {path}', { path: error.path })
        : errorText(error);
      // The hint about "@" is added when either the role or the goal contains one, since both
      // texts were read. It wraps whichever reason was found, not just a missing file.
      return `${agentGoal}${goal}`.includes('@')
        ? say('{reason}. In a goal, "@" adds a text file; without it, a name is plain text.', { reason })
        : reason;
    }
  }
  return undefined;
}

function isMissingFile(error: unknown): error is { path: string } {
  // The check for `path` matters as much as the code, because the message for the user is filled
  // in from it.
  return error instanceof Error && 'code' in error && error.code === 'ENOENT' && 'path' in error;
}

function focusOf({ title, roleHint = '' }: GoalReader): string {
  // A role of nothing but spaces trims to an empty string, which `&&` returns as it is. With the
  // title "A" and the role " tests " the result is "Assigned focus for A: tests".
  return roleHint.trim() && `Assigned focus for ${title}: ${roleHint.trim()}`;
}

function contractOf(plan: AdvancedPlan, hasPeers: boolean): string {
  const gates = plan.gates.filter(({ required }) => required);
  // Taken from all gates, the optional ones too, unlike the list above. The set drops repeats and
  // keeps the first order: [".env"] and [".env", "dist"] give ".env, dist". No paths give an empty
  // string, which leaves the whole prerequisites line out below.
  const prerequisites = [...new Set(plan.gates.flatMap((gate) => gate.watchedIgnoredPaths ?? []))].join(', ');
  return [
    `Locked Advanced Mode Contract (plan v${plan.planVersion}, delivery worktree: ${plan.deliveryWorktreeRoot}):`,
    'Done criteria:',
    plan.doneWhen.map(({ verification, text }) => `- [${verification}] ${text}`).join('\n'),
    'Required verification gates (Kest runs these automatically against a frozen read-only snapshot once all participating agents settle; do NOT force the agent to run every gate manually in a single turn—focus the agent on implementing/reviewing/fixing changes and let Kest execute the full gate batch):',
    gates.map(({ label, executable, argv }) => `- ${label}: ${[executable, ...argv].join(' ')}`).join('\n'),
    ...(prerequisites
      ? [
          `Required gitignored prerequisites (ensure these exist in the worktree before settling): ${prerequisites}`,
        ]
      : []),
    hasPeers
      ? 'Convergence rule: Settle each participant when its assigned contribution is complete. The final gates run once the whole team settles.'
      : 'Convergence rule: Returning action "none" settles the agent and immediately triggers Kest\'s final verification gates and completion review. Do NOT return "none" after completing only one sub-item of a multi-part goal—keep steering the agent with action "answer" until EVERY item in the Goal and Done criteria has been implemented in the delivery worktree.',
    'Blocker rule: If the coding agent reports a persistent environment or filesystem permission blocker it cannot resolve itself (such as a read-only worktree, inability to save edits, or patch blocked by sandbox permissions), immediately return action "ask_user" describing the blocker instead of repeatedly asking the agent to retry or paste unapplied diffs.',
    'Rules: Keep changes focused inside the locked delivery worktree. Do NOT disable, weaken, or silently modify pre-existing test/lint/build verification files unless strictly required by the goal (such changes trigger mandatory human re-approval).',
  ].join('\n');
}
