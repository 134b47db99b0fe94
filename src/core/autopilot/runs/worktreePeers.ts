/*
 * Finds out whether another agent stands in the way of a session in its worktree, and lets waiting
 * participants go on once one is released. The search asks for a lease in the state machine first,
 * then looks through the other running runs for a participant that isActive counts as at work.
 * Waking repeats that search for each waiting participant before it resumes a queued clarification
 * or a review. reviewDue only picks the review and returns it as a function, so callers can first
 * put their state in order.
 */
import type { GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { resolveWorktreeRootSync } from '../../git/projectGroup';
import { activeClarificationForTarget } from '../context/clarifications';
import { findWorktreeLeaseHolder } from '../machine/lease';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';
import { participantOf } from '../state/registry';

// In one worktree only the members of one run act at a time. An answer holds for this moment: ask again before Enter.

export function getBlockingWorktreePeerForSession(
  autopilot: Autopilot,
  session: Terminal,
): GoalParticipant | undefined {
  const run = autopilot.runs.getActiveGoalForSession(session.id);
  // A session outside any run, or one whose participant has no root recorded, is judged by its
  // working directory. Without a run, no run is exempt from the search.
  const root = (run && participantOf(run, session.id)?.worktreeRoot) || resolveWorktreeRootSync(session.cwd);
  return findBlockingWorktreePeer(autopilot, root, session.id, run?.id);
}

export function getBlockingWorktreePeer(
  autopilot: Autopilot,
  run: GoalRun,
  sessionId: string,
): GoalParticipant | undefined {
  // Here only the recorded root counts: if it is empty, nobody blocks.
  return findBlockingWorktreePeer(
    autopilot,
    participantOf(run, sessionId)?.worktreeRoot ?? '',
    sessionId,
    run.id,
  );
}

export function findBlockingWorktreePeer(
  autopilot: Autopilot,
  worktreeRoot: string,
  sessionId: string,
  requestingRunId?: string,
): GoalParticipant | undefined {
  if (!worktreeRoot) return undefined;
  const lease = findWorktreeLeaseHolder(autopilot.fsmQueue.getState(), worktreeRoot, sessionId);
  const holdingRun = lease && autopilot.runs.find(lease.runId);
  const holder = holdingRun && participantOf(holdingRun, lease.participant.sessionId);
  // The lease decides only while its run and participant can still be found; otherwise the search
  // below goes by what the participants are doing.
  if (holder) return holder;
  return autopilot.runs
    .running()
    .filter(({ id }) => id !== requestingRunId)
    .flatMap(({ participants }) => participants)
    .find(
      (peer) =>
        peer.sessionId !== sessionId && peer.worktreeRoot === worktreeRoot && isActive(autopilot, peer),
    );
}

function isActive(autopilot: Autopilot, { sessionId, state }: GoalParticipant): boolean {
  const session = autopilot.liveSessions.get(sessionId);
  // The live terminal outranks the recorded state: one that is running blocks even when its
  // participant is settled.
  if (session?.status() === 'running') return true;
  // While the user is awaited, only an open permission decision holds the worktree; the checks
  // further down are not reached.
  if (state === 'waiting_user')
    return hasPendingDecisionForSession(autopilot, sessionId)?.kind === 'permission';
  if (state === 'settled' || state === 'exited') return false;
  const s = autopilot.states.get(sessionId);
  if (state === 'working' || state === 'steering' || session?.hasPendingSubmit() || s?.busy) return true;
  const last = autopilot.sharedContexts.get(sessionId)?.instructions.at(-1);
  const isUnderWay = last?.source === 'autopilot' && ['prepared', 'sent'].includes(last.delivery);
  // An instruction that is prepared or sent holds the worktree until work has been seen, which
  // covers the gap before the terminal shows as running.
  return isUnderWay && !s?.workObservedSinceAction;
}

/** This participant needs its worktree no longer. */
export function wakeWorktreePeers(autopilot: Autopilot, run: GoalRun, releasedSessionId: string): void {
  wakeWaitingWorktreeRuns(
    autopilot,
    participantOf(run, releasedSessionId)?.worktreeRoot ?? '',
    releasedSessionId,
  );
}

/** Wakes the participants of one run: the oldest that has any who can go on. */
export function wakeWaitingWorktreeRuns(autopilot: Autopilot, worktreeRoot: string, exceptId?: string): void {
  if (!worktreeRoot) return;
  // startRun.ts puts new runs at the front, hence the reversal.
  for (const run of autopilot.runs.running().reverse()) {
    // Advanced runs in the middle of a phase are passed over; a run without advanced state counts
    // as idle.
    if ((run.advancedState?.phase ?? 'idle') !== 'idle') continue;
    // The filter does the waking itself and does not stop at the first success, so several members
    // of one run may resume together. The cheap tests stand first, so wake is called only for this
    // worktree.
    const woken = run.participants.filter(
      (one) => one.sessionId !== exceptId && one.worktreeRoot === worktreeRoot && wake(autopilot, run, one),
    );
    if (woken.length > 0) return;
  }
}

function wake(autopilot: Autopilot, run: GoalRun, { sessionId, state }: GoalParticipant): boolean {
  const session = autopilot.liveSessions.get(sessionId);
  if (state !== 'waiting_worktree' || !session || getBlockingWorktreePeer(autopilot, run, sessionId))
    return false;
  if (hasPendingDecisionForSession(autopilot, sessionId)) return false;
  const s = autopilot.state(sessionId);
  const isQueued = activeClarificationForTarget(autopilot, sessionId)?.status === 'queued';
  const canBeAsked = isQueued && isIdle(session) && session.canOperateTerminal() && !s.isLeftToUser(session);
  const review = reviewDue(autopilot, session);
  // With nothing to do, the participant keeps its waiting state, and a later release can try it
  // again.
  if (!canBeAsked && !review) return false;
  s.waitingForPeer = false;
  s.lastPermissionSig = '';
  s.lastAttentionSig = '';
  s.allowTurnReview();
  autopilot.runs.setParticipantState(run, sessionId, 'idle');
  // If the clarification does not go out after all, the review picked above takes its place.
  // Without one the result is false, and the next run gets its chance.
  if (canBeAsked && autopilot.flows.processQueuedClarification(session)) return true;
  void review?.();
  return review !== undefined;
}

/** The review that the terminal's screen calls for, if one can begin. */
export function reviewDue(autopilot: Autopilot, session: Terminal): (() => Promise<void>) | undefined {
  const { flows } = autopilot;
  const s = autopilot.state(session.id);
  const status = session.status();
  const question =
    status === 'waiting_permission' && session.canAnswerPermission() && session.promptQuestion();
  // Comes before the checks below, so a permission question is reviewed even while the session is
  // busy or has steering queued.
  if (question) return () => flows.reviewPermission(session, s, question);
  if (!session.canOperateTerminal() || s.isLeftToUser(session) || s.busy || s.steeringQueued)
    return undefined;
  if (status === 'needs_attention') return () => flows.reviewAttention(session, s, '');
  return isIdle(session) ? () => flows.reviewTurnEnd(session, s, 'periodic_check') : undefined;
}
