/*
 * Types a reply of the model into the agent's composer and books it as an instruction that peers
 * can take into account. After the checks, the text is recorded as prepared, typed, and then
 * marked as sent or uncertain; the screen is read back last. The outcome is kept in the state of
 * the tool loop, where recovery finds out whether input was sent. A refusal lets the model try
 * something else, while an abort or a discard ends the loop.
 */
import { sanitizeModelText, str } from '../../models/answers/text';
import type { ToolCallResult } from '../../models/calls/records';
import { markDelivery, syncSession } from '../context/sharedContext';
import { isSameSignature } from '../screen/signature';
import { assignWork, defersToWorktree, type Hold, screenSignature, stillHolds } from '../typing/hold';
import { type Submission, submitText, typeText } from '../typing/submit';
import { DIALOG_CHANGED, whyNotPress } from './keys';
import {
  abort,
  dialogOnScreen,
  discard,
  isDialogCutOff,
  observe,
  refusal,
  revalidateAttentionSteering,
  type TerminalToolState,
  TOOL_OBSERVE_MS,
  WORKTREE_DEFERRED,
} from './toolState';

export async function typeTextTool(
  hold: Hold,
  state: TerminalToolState,
  given: Record<string, unknown>,
): Promise<ToolCallResult> {
  const { session } = hold;
  const { steering } = state;
  const text = sanitizeModelText(str(given.text, 2000));
  if (!text) return refusal('type_text requires non-empty printable text.');
  if (!session.canOperateTerminal())
    return refusal('Terminal has an active user draft or handover; refusing to type.');
  // Only a review that may assign work carries steering; a state fresh from newToolState, as in
  // recovery, has none and skips this.
  if (steering && !revalidateAttentionSteering(hold, steering)) {
    return discard(
      state,
      'Aborted: peer context, goal, or terminal state changed while deciding; stale steering discarded.',
    );
  }
  const blocked = whyNotType(hold, state, text);
  if (blocked) return refusal(blocked);
  if (defersToWorktree(hold)) return discard(state, WORKTREE_DEFERRED);
  // Only a literal false holds back Enter; a missing or odd value submits.
  const submits = given.submit !== false;
  const submission = await deliver(hold, state, text, submits);
  if (submission.outcome !== 'sent') return failureOf(submission);
  state.sentInput = true;
  state.typedAnswer = text;
  // For "yes" typed without Enter this gives "yes (unsubmitted)".
  state.actionSummary = submits ? text : `${text} (unsubmitted)`;
  const result = await observe(hold, state, { afterMs: TOOL_OBSERVE_MS });
  // The typing has changed the screen, so the signature is taken anew; otherwise the next call
  // would be discarded because of this one.
  if (steering) steering.screenSig = screenSignature(session);
  return result;
}

/** A menu takes a text for keys, and its Enter for the marked option, whatever the text says. */
function whyNotType(hold: Hold, state: TerminalToolState, text: string): string | undefined {
  if (hold.session.promptQuestion() !== null)
    return 'A permission prompt is showing; refusing to type. Use respond_permission.';
  const dialog = dialogOnScreen(hold.session);
  if (!isSameSignature(dialog, state.seenDialog)) return DIALOG_CHANGED;
  // With a dialog up, or one cut off, the text is judged as key presses followed by Enter.
  return dialog || isDialogCutOff(hold.session) ? whyNotPress(hold, [text, 'Enter']) : undefined;
}

async function deliver(
  hold: Hold,
  state: TerminalToolState,
  text: string,
  submits: boolean,
): Promise<Submission> {
  const { autopilot, session, s, run } = hold;
  const context = state.steering?.ctx ?? syncSession(autopilot, session);
  const instruction = assignWork(session, context, text, 'prepared');
  // Raising the revision also makes this review's own expectation stale, so the new number is
  // adopted at once. Otherwise the review would take its own change for that of a peer.
  const noteOwnMove = () => {
    const revision = autopilot.bumpProjectSteeringRev(run);
    if (state.steering) state.steering.expectedSteeringRev = revision;
  };
  noteOwnMove();
  state.recordedInstruction = instruction;
  autopilot.changed.sharedContexts();
  session.clearPendingSubmit();
  const mayGoOn = () =>
    stillHolds(hold) &&
    session.canOperateTerminal() &&
    !(dialogOnScreen(session) && whyNotPress(hold, ['Enter'])) &&
    !defersToWorktree(hold);
  // No result from the typing call counts as sent.
  const submission = (await (submits ? submitText : typeText)(session, s, text, { mayGoOn })) ?? {
    outcome: 'sent',
  };
  markDelivery([instruction], submission.outcome === 'sent' ? 'sent' : 'uncertain');
  // A failed delivery is a further change that peers should see, so the revision moves a second
  // time.
  if (submission.outcome !== 'sent') noteOwnMove();
  autopilot.changed.sharedContexts();
  return submission;
}

function failureOf(submission: Submission): ToolCallResult {
  // The text may already stand in the composer by now, so the loop ends rather than inviting the
  // model to type it again.
  if (submission.outcome === 'enterFailed') return abort('Aborted: Enter failed.');
  if ('error' in submission) return refusal(`Type failed: ${submission.error}`);
  return abort('Aborted before Enter: session or worktree lease changed.');
}
