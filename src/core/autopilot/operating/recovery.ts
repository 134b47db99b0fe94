/*
 * Makes another attempt when an action sent to a terminal has been followed by no agent work. The
 * model first acts through the terminal tools; only if its call fails before any input went out
 * does the code repeat by itself what was decided earlier. When input was sent, the attempt is
 * logged and a new confirmation check is scheduled. When none was sent, the action is normally
 * booked as uncertain and a participant still in delivery goes back to idle. The steps share the
 * Hold and its session state, and check ownership and the worktree lease again after waiting,
 * since both can change meanwhile.
 */
import type { ToolLoopReply } from '../../terminals/autopilot/autopilotServices';
import type { TerminalSnapshot } from '../../terminals/monitor/screen/monitorViews';
import { endClarification } from '../context/clarifications';
import { markDelivery } from '../context/sharedContext';
import { RECOVERY_TOOL_PROMPT } from '../prompts/operatorPrompts';
import { formatSnapshotForTool } from '../prompts/snapshot';
import { wakeWorktreePeers } from '../runs/worktreePeers';
import { dialogDetail, PERMISSION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { isSameSignature } from '../screen/signature';
import type { PostActionCheck } from '../state/postActionCheck';
import { defersToWorktree, type Hold, joinLines, promptHead, stillHolds } from '../typing/hold';
import { composerHolds, submitText } from '../typing/submit';
import { executeTerminalTool } from './executeTerminalTool';
import { sendKeySequence, whyNotApprove } from './keys';
import { isDecidedElsewhere, newToolState, type TerminalToolState } from './toolState';
import { AUTOPILOT_TERMINAL_TOOLS } from './toolTable';

export const MAX_CONFIRM_RETRIES = 2;
export const NOT_RESUMED = `Coding agent did not resume working after ${MAX_CONFIRM_RETRIES} post-reply recovery attempts`;
/**
 * Goes out with TerminalIdle while a permission prompt is still open; in other states the backoff
 * is 0.
 */
const PERMISSION_BACKOFF_MS = 1000;

/** One attempt to get an action through that has had no effect: by the model, and without it when it fails. */
export async function recoverUnconfirmedAction(
  hold: Hold,
  check: PostActionCheck,
  snapshot: TerminalSnapshot,
): Promise<void> {
  if (waitsForWorktree(hold)) return;
  // Set before the first await and cleared in the finally block, so a throwing model call or
  // repair cannot leave the terminal marked busy.
  hold.s.busy = true;
  try {
    await recover(hold, check, snapshot);
  } finally {
    hold.s.busy = false;
  }
}

async function recover(hold: Hold, check: PostActionCheck, snapshot: TerminalSnapshot): Promise<void> {
  const { autopilot, session, s } = hold;
  // Read before anything is sent, so that work set off by this attempt lies after the baseline
  // given to the next check.
  const baselineWorkSeq = session.workSeq();
  // Cleared first, so that a true value further down can only stem from this attempt.
  s.workObservedSinceAction = false;
  const state = newToolState(session);
  const reply = await askModel(hold, check, snapshot, state);
  // A call that failed after sending input skips the repair, as a second sending could enter the
  // same answer twice. A successful reply without input skips it too and ends in giveUp.
  if (!reply.ok && !state.sentInput) {
    await session.flush();
    const isAtWork = session.rawStatus() === 'running' || s.workObservedSinceAction;
    // Work that has begun meanwhile is what the recovery was after, so it leaves without a repair
    // and without booking the action as uncertain.
    if (!stillHolds(hold) || isAtWork || waitsForWorktree(hold)) return;
    state.actionSummary = (await repairLocally(hold, check)) ?? '';
    state.sentInput = state.actionSummary !== '';
  }
  // The awaits above may have outlasted the ownership; then nothing is logged, booked or scheduled
  // for the session.
  if (!autopilot.stillOwns(session, s, hold.seq)) return;
  if (!state.sentInput) return giveUp(hold, check);
  const { actionSummary } = state;
  const isPermission = check.kind === 'permission';
  const permissionOutcome = check.decision === 'deny' ? 'denied' : 'approved';
  autopilot.entry(session, {
    kind: check.kind,
    outcome: isPermission ? permissionOutcome : 'answered',
    request: 'Post-reply 3s recovery',
    detail: dialogDetail(snapshot.rows),
    answer: isPermission ? undefined : actionSummary,
    reason:
      state.finishDecision?.reason ??
      `No agent work observed within ${secondsWaited(hold)}s; executed recovery (${actionSummary})`,
    reviewer: reply.reviewer,
    latencyMs: reply.latencyMs,
  });
  // A permission that the agent has asked for meanwhile may have been answered, and has a check of its own.
  if (!s.confirmTimer)
    autopilot.flows.schedulePostActionConfirm(session, s, { ...check, actionSummary, baselineWorkSeq });
}

function askModel(
  hold: Hold,
  check: PostActionCheck,
  snapshot: TerminalSnapshot,
  state: TerminalToolState,
): Promise<ToolLoopReply> {
  const { services } = hold.autopilot;
  return services.runToolLoop({
    tier: services.getConfig().tier,
    systemPrompt: RECOVERY_TOOL_PROMPT,
    userText: joinLines(
      ...promptHead(hold),
      `Recovery attempt: ${hold.s.confirmRetries}/${MAX_CONFIRM_RETRIES}`,
      `Unconfirmed Autopilot action sent ${secondsWaited(hold)}s ago: ${check.actionSummary}`,
      check.typedAnswer && `Previously typed text: ${check.typedAnswer}`,
      'Live terminal snapshot after waiting 3 seconds with zero agent work events:',
      formatSnapshotForTool(snapshot),
    ),
    tools: AUTOPILOT_TERMINAL_TOOLS,
    maxSteps: 4,
    maxTokens: 450,
    timeoutMs: 35_000,
    // The loop writes into the caller's state object, which is how recover learns of sent input
    // even when the reply itself failed.
    executeTool: (call) => executeTerminalTool(hold, state, call),
  });
}

/** Repeats only what was decided before. Answers what it has sent. */
async function repairLocally(hold: Hold, check: PostActionCheck): Promise<string | undefined> {
  const { session, s } = hold;
  if (isDecidedElsewhere(hold)) return undefined;
  const { status, rows, promptQuestion, composerEmpty } = session.snapshot(PERMISSION_MAX_ROWS);
  // With a prompt open, only an earlier approval is repeated, and only if question and request
  // signature both match. A denial or a typed answer is not sent again here.
  if (status === 'waiting_permission' || promptQuestion) {
    const isSame =
      check.decision === 'approve' &&
      check.question === promptQuestion &&
      isSameSignature(check.requestSig, requestSignature(rows, promptQuestion));
    if (!isSame) s.lastPermissionSig = '';
    // The order matters: approve() presses keys, so it comes last and runs only when the prompt is
    // the same and nothing speaks against approving.
    return isSame && !whyNotApprove(hold) && session.approve()
      ? `Re-sent approval for "${promptQuestion}"`
      : undefined;
  }
  const text = check.typedAnswer;
  if (!text) return undefined;
  // The text is already in the composer and lacks only its Enter; typing it again would double it.
  if (composerHolds(session, text)) {
    return (await sendKeySequence(hold, ['\r'])) ? 'keys: Enter (re-submit composer draft)' : undefined;
  }
  const mayGoOn = () => stillHolds(hold) && session.canOperateTerminal() && !defersToWorktree(hold);
  // A composer holding some other text is left alone, since the answer would be mixed into that
  // draft.
  if (!composerEmpty || (status !== 'waiting_input' && status !== 'completed') || !mayGoOn())
    return undefined;
  const { outcome } = await submitText(session, s, text, { mayGoOn });
  return outcome === 'sent' ? `Re-typed "${text}" and pressed Enter` : undefined;
}

function giveUp(hold: Hold, check: PostActionCheck): void {
  const { autopilot, session, s } = hold;
  // Reset even when work was seen after all, so that the next action starts with its full number
  // of attempts.
  s.confirmRetries = 0;
  if (s.workObservedSinceAction) return;
  markAction(hold, check, 'uncertain', 'Clarification recovery ended without confirming delivery');
  // Only a participant still in its delivering phase is moved on; in another phase, or without a
  // participant, the run is left as it is.
  if (autopilot.fsmParticipant(session.id)?.phase.kind !== 'delivering') return;
  const backoffMs = session.status() === 'waiting_permission' ? PERMISSION_BACKOFF_MS : 0;
  autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId: session.id, restarted: true, backoffMs });
  showIdle(hold);
}

/** Books what has become of the action. With a reason, its question to a peer will get no answer. */
export function markAction(
  { autopilot, session }: Hold,
  check: PostActionCheck,
  delivery: 'confirmed' | 'uncertain',
  reason?: string,
): void {
  const instructions = autopilot.sharedContexts.get(session.id)?.instructions ?? [];
  markDelivery(
    instructions.filter(({ id }) => id === check.instructionId),
    delivery,
  );
  const clarification = autopilot.clarifications.get(check.clarificationId ?? '');
  // Only a clarification still in the sent state is ended, so one that has been settled otherwise
  // keeps its result.
  if (reason && clarification?.status === 'sent')
    endClarification(autopilot, clarification, 'uncertain', reason);
  autopilot.changed.sharedContexts();
}

export function showIdle({ autopilot, session, run }: Hold): void {
  // The state is set before the peers are woken, so they are woken with this participant already
  // idle.
  autopilot.runs.setParticipantState(run, session.id, 'idle');
  wakeWorktreePeers(autopilot, run, session.id);
}

/**
 * More than a test: when it answers true it has also cleared the remembered permission and the
 * retry count, so callers have to stop there.
 */
function waitsForWorktree(hold: Hold): boolean {
  if (!defersToWorktree(hold)) return false;
  hold.s.lastPermissionSig = '';
  hold.s.confirmRetries = 0;
  return true;
}

function secondsWaited({ autopilot }: Hold): number {
  // Rounded to whole seconds for the texts: 3000 ms gives 3, and 2500 ms gives 3 as well.
  return Math.round(autopilot.times.confirmMs / 1000);
}
