import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import type { ToolCallResult } from '../../models/calls/records';
import { asksAboutProject } from '../../terminals/monitor/screen/screenState';
import { effectiveGoalTextForSession } from '../context/goalText';
import { formatSnapshotForTool } from '../prompts/snapshot';
import { PERMISSION_MAX_ROWS, trimRows } from '../screen/excerpts';
import { readComposer } from '../screen/inputBox';
import { findMenu } from '../screen/menu';
import { requestSignature } from '../screen/permissionRequest';
import { isInteractiveMenuOrPermissionAttention } from '../screen/questions';
import { isSameSignature } from '../screen/signature';
import type { Terminal } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';
import type { SharedContext } from '../state/records';
import { type Hold, screenSignature, steeringRev, stillHolds } from '../typing/hold';
import { pause } from '../typing/submit';

export const TOOL_OBSERVE_MS = 220;
export const WORKTREE_DEFERRED = 'Deferred: another agent currently holds the worktree lease.';
export const DECIDED_ELSEWHERE =
  'Aborted: this terminal waits for the user, or for the review of its permission prompt.';
export const PEER_MOVED = 'Aborted: peer context changed while deciding; stale steering discarded.';

/** What the calls of one tool loop have done. */
export interface TerminalToolState {
  sentInput: boolean;
  /** Of the last input. */
  actionSummary: string;
  /** The dialog that the model was last shown. It may answer no other. */
  seenDialog: string;
  typedAnswer?: string;
  recordedInstruction?: ContextInstruction;
  finishDecision?: FinishDecision;
  /** What the decision rested on has changed: the whole review is dropped. */
  staleDiscarded?: boolean;
  askedPeer?: boolean;
  steering?: AttentionSteering;
}

export interface FinishDecision {
  outcome: AutopilotEntry['outcome'];
  request?: string;
  answer?: string;
  reason: string;
}

/** What a review that may assign work saw when it began. Its own changes move these on. */
export interface AttentionSteering {
  ctx: SharedContext;
  projectKey: string;
  agentGoal: string;
  globalGoal: string;
  screenSig: string;
  startGeneration: string;
  startInputRevision: number;
  expectedSteeringRev: number;
}

/** To be made in the moment in which the screen is read for the model. */
export function newToolState(session: Terminal): TerminalToolState {
  return { sentInput: false, actionSummary: '', seenDialog: dialogOnScreen(session) };
}

/** Empty when there is none. Footers and spinners below it do not change it. */
export function dialogOnScreen(session: Terminal): string {
  const [rows, question] = [session.readRows(PERMISSION_MAX_ROWS), session.promptQuestion()];
  return isInteractiveMenuOrPermissionAttention(rows, question) ? requestSignature(rows, question) : '';
}

/** What stands below an input box, such as "Continuing automatically at 3:42am · esc to cancel", is no dialog. */
export function showsOnlyInputBox(session: Terminal): boolean {
  return session.inputBox() !== undefined && !findMenu(trimRows(session.readRows(PERMISSION_MAX_ROWS)));
}

/** The agent waits for an answer, but shows neither options nor its input box: pi cuts off a dialog that is too tall. */
export function isDialogCutOff(session: Terminal): boolean {
  return (
    session.rawStatus() === 'needs_attention' &&
    ['permission', 'question'].includes(session.protocolBlockedKind() ?? '') &&
    !dialogOnScreen(session) &&
    !readComposer(session.agentType, session.readRows(PERMISSION_MAX_ROWS))
  );
}

/** What the user or the permission's own reviewer is to answer, or is asked already, no other model may forestall. */
export function isDecidedElsewhere({ autopilot, session }: Hold): boolean {
  return (
    asksAboutProject(session.readRows(PERMISSION_MAX_ROWS)) ||
    autopilot.permissionReviewInFlight.has(session.id) ||
    hasPendingDecisionForSession(autopilot, session.id) !== undefined
  );
}

/** Shows the model the terminal. */
export async function observe(
  { session }: Hold,
  state: TerminalToolState,
  { afterMs, rows }: { afterMs?: number; rows?: number },
): Promise<ToolCallResult> {
  if (afterMs) await pause(afterMs);
  await session.flush();
  state.seenDialog = dialogOnScreen(session);
  return { content: formatSnapshotForTool(session.snapshot(rows ?? PERMISSION_MAX_ROWS), rows) };
}

/** The model may try something else. */
export function refusal(content: string): ToolCallResult {
  return { content, isError: true };
}

export function abort(content: string): ToolCallResult {
  return { content, isError: true, done: true };
}

export function discard(state: TerminalToolState, content: string): ToolCallResult {
  state.staleDiscarded = true;
  return abort(content);
}

export function hasPeerMoved(hold: Hold, { steering }: TerminalToolState): boolean {
  return steering !== undefined && steeringRev(hold) !== steering.expectedSteeringRev;
}

export function revalidateAttentionSteering(hold: Hold, steering: AttentionSteering): boolean {
  const { autopilot, session } = hold;
  const { agentGoal, globalGoal } = effectiveGoalTextForSession(autopilot, session);
  return (
    stillHolds(hold) &&
    session.status() === 'needs_attention' &&
    session.canOperateTerminal() &&
    !steering.ctx.cancelled &&
    agentGoal === steering.agentGoal &&
    globalGoal === steering.globalGoal &&
    session.generation() === steering.startGeneration &&
    session.inputRevision() === steering.startInputRevision &&
    steeringRev(hold) === steering.expectedSteeringRev &&
    isSameSignature(screenSignature(session), steering.screenSig)
  );
}
