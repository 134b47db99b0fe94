import { invalidateUnconfirmedGoalInstructions, syncSession } from '../context/sharedContext';
import type { SessionEvent } from '../machine/events';
import type { FsmParticipant } from '../machine/state';
import { hasActiveCancellation } from '../screen/cancellation';
import { QUESTION_MAX_ROWS } from '../screen/excerpts';
import { type Autopilot, hasEnded, isIdle, type Terminal } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';
import { recordCancellation, showIdle } from './turnEnd';

const LOST_DELIVERY_MS = 1000;
const LOST_REVIEW_MS = 500;
const LOST_REVIEW_BACKOFF_MS = 1000;

/** Tells the state machine what it has missed of a terminal, and frees it from phases that nothing serves any more. */
export function reconcile(autopilot: Autopilot, session: Terminal, now: number): void {
  const participant = autopilot.fsmParticipant(session.id);
  if (!participant || participant.phase.kind === 'exited') return;
  // A draft can leave the input box without a key that says so.
  if (participant.blockedByUserDraft && !session.hasActiveDraft())
    autopilot.dispatchGoalFsm({ type: 'UserInput', sessionId: session.id, inputKind: 'draft_cleared' });
  else if (isStillStopped(autopilot, session, participant)) restoreCancellation(autopilot, session);
  else catchUp(autopilot, session, participant, now);
}

/** The user has stopped its turn, and what they have submitted since, such as an empty line, began no other. */
function isStillStopped(autopilot: Autopilot, session: Terminal, { phase }: FsmParticipant): boolean {
  const s = autopilot.state(session.id);
  if (['settled', 'delivering', 'waiting_user'].includes(phase.kind) || s.busy) return false;
  return isIdle(session) && hasActiveCancellation(session.readRows(QUESTION_MAX_ROWS), s);
}

function restoreCancellation(autopilot: Autopilot, session: Terminal): void {
  const context = syncSession(autopilot, session);
  recordCancellation(context, 'dashboard.work.cancelled', 'User interrupted or cancelled the turn');
  autopilot.dispatchGoalFsm({ type: 'UserInput', sessionId: session.id, inputKind: 'ctrl_c' });
  showIdle(autopilot, session.id, { freesWorktree: true });
  autopilot.changed.sharedContexts();
}

function catchUp(autopilot: Autopilot, session: Terminal, participant: FsmParticipant, now: number): void {
  const event = missedStatus(autopilot, session, participant) ?? lostStep(autopilot, participant, now);
  if (event) autopilot.dispatchGoalFsm(event);
  else releaseLostDelivery(autopilot, session, participant, now);
}

/**
 * Input of the Autopilot is on its way, or its effect is still to be checked. What the terminal shows meanwhile is
 * that input's doing, and no news: reported, it would cancel the check, and a lost key would go unnoticed.
 */
export function isInputUnderWay(autopilot: Autopilot, session: Terminal): boolean {
  const phase = autopilot.fsmParticipant(session.id)?.phase;
  const awaitsEnter = phase?.kind === 'delivering' && phase.step === 'waiting_enter';
  return awaitsEnter || autopilot.state(session.id).confirmTimer !== undefined;
}

function missedStatus(
  autopilot: Autopilot,
  session: Terminal,
  { sessionId, phase }: FsmParticipant,
): SessionEvent | undefined {
  if (hasEnded(session)) return { type: 'SessionExited', sessionId };
  if (phase.kind !== 'working' && phase.kind !== 'delivering') return undefined;
  const status = session.status();
  if (status === 'running' && phase.kind === 'delivering') {
    return { type: 'TerminalRunning', sessionId, workSeq: session.workSeq() };
  }
  if (isIdle(session) && phase.kind === 'working') return { type: 'TerminalIdle', sessionId };
  if (isInputUnderWay(autopilot, session) || session.hasPendingSubmit()) return undefined;
  // A recovery is at work on it.
  if (phase.kind === 'delivering' && autopilot.state(sessionId).busy) return undefined;
  if (status === 'waiting_permission') return { type: 'TerminalPermissionPrompt', sessionId };
  return status === 'needs_attention' ? { type: 'TerminalNeedsAttention', sessionId } : undefined;
}

function lostStep(
  autopilot: Autopilot,
  { sessionId, phase, epoch }: FsmParticipant,
  now: number,
): SessionEvent | undefined {
  const s = autopilot.state(sessionId);
  if (phase.kind === 'reviewing') {
    const isServed = s.busy || s.steeringQueued || autopilot.permissionReviewInFlight.has(sessionId);
    if (isServed || now - phase.startedAt < LOST_REVIEW_MS) return undefined;
    const verdict = { transientError: true };
    return { type: 'ReviewVerdict', sessionId, epoch, verdict, backoffMs: LOST_REVIEW_BACKOFF_MS };
  }
  if (phase.kind === 'settling_turn' && !s.timer) return { type: 'SettleTimerFired', sessionId, epoch };
  const isOrphan = phase.kind === 'waiting_user' && !hasPendingDecisionForSession(autopilot, sessionId);
  return isOrphan ? { type: 'TerminalIdle', sessionId, restarted: true } : undefined;
}

function releaseLostDelivery(
  autopilot: Autopilot,
  session: Terminal,
  { sessionId, phase }: FsmParticipant,
  now: number,
): void {
  const s = autopilot.state(sessionId);
  if (phase.kind !== 'delivering' || now - phase.startedAt < LOST_DELIVERY_MS) return;
  if (!isIdle(session) || s.busy || s.confirmTimer) return;
  invalidateUnconfirmedGoalInstructions(autopilot, sessionId);
  autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId, restarted: true });
  showIdle(autopilot, sessionId, { freesWorktree: true });
}
