/*
 * Presses keys in a held terminal for the model, either to approve or deny a permission or as a
 * free sequence. Whatever could say yes is first held against local rules that read the screen
 * afresh. A last check then makes sure that the dialog is still the one the model saw and that the
 * worktree is free. A denial that may not be made automatically ends with the decision left to the
 * user.
 */
import { str } from '../../models/answers/text';
import type { ToolCallResult } from '../../models/calls/records';
import { asksAboutProject } from '../../terminals/monitor/screen/screenState';
import { PERMISSION_MAX_ROWS, type Rows } from '../screen/excerpts';
import { readComposer } from '../screen/inputBox';
import {
  hasAffirmativeKey,
  isEnter,
  resolveKeyTokens,
  wouldSelectDeny,
  wouldSelectPermanentAllow,
} from '../screen/keys';
import { showsSettings } from '../screen/menu';
import {
  approvalIsPermanent,
  permissionRequest,
  requestHardStop,
  requestSignature,
} from '../screen/permissionRequest';
import { isSameSignature } from '../screen/signature';
import type { Terminal } from '../state/autopilot';
import { defersToWorktree, type Hold, isMax } from '../typing/hold';
import { clearCalledOffText, INTER_KEY_DELAY_MS, pause, settingsAreOpen } from '../typing/submit';
import {
  abort,
  dialogOnScreen,
  discard,
  hasPeerMoved,
  isDialogCutOff,
  PEER_MOVED,
  refusal,
  showsOnlyInputBox,
  type TerminalToolState,
  WORKTREE_DEFERRED,
} from './toolState';

// Each of the two tools answers why it has sent nothing, or nothing when its keys have gone out.

export const DIALOG_CHANGED =
  'The dialog has changed since you last saw the terminal; inspect with read_terminal.';
const NOT_IN_FULL = 'Blocked by local safety rule: permission dialog could not be read in full.';
const NO_DIALOG = 'No dialog is showing; use type_text to write into the composer.';
const NOT_FOR_GOOD = `Blocked by local safety rule: never select "always allow / don't ask again" when a one-time option exists.`;
const DIALOG_MAY_END = 'The keys before it may close the dialog: send them alone, and look again.';
const NOT_SENT = 'Could not send key sequence (session state changed).';

export function respondPermission(
  hold: Hold,
  state: TerminalToolState,
  given: Record<string, unknown>,
): ToolCallResult | undefined {
  const { autopilot, session, s, level } = hold;
  const { decision } = given;
  if (decision !== 'approve' && decision !== 'deny')
    return refusal('Invalid decision; expected "approve" or "deny".');
  if (!session.canAnswerPermission())
    return refusal('Terminal cannot currently accept a permission keystroke.');
  const reason = str(given.reason, 200) || 'Autopilot permission tool decision';
  const question = session.promptQuestion();
  const mayDeny = autopilot.canAutoDenyForSession(session);
  // Denying needs both the switch and the highest level. If only the level is missing, the user
  // reads the model's own reason, otherwise that auto-deny is off. No key is sent in either case.
  if (decision === 'deny' && !(mayDeny && isMax(level))) {
    state.finishDecision = {
      outcome: 'left_to_user',
      request: question || 'Permission request requires user decision',
      reason: mayDeny ? reason : `Auto-deny is disabled; escalating to user notification (${reason})`,
    };
    return abort(
      'Auto-deny is disabled (or consecutive auto-deny limit reached). Escalating to user notification instead of denying.',
    );
  }
  const blocked = decision === 'approve' ? whyNotApprove(hold) : undefined;
  if (blocked) return refusal(blocked);
  // There is no await from here to the keystroke, so no other task can run between the check and
  // the key.
  const notNow = whyNotNow(hold, state);
  if (notNow) return notNow;
  if (decision === 'approve' && !session.approve()) {
    return refusal(
      'No standard permission menu is currently showing; inspect with read_terminal or use send_keys.',
    );
  }
  if (decision === 'deny') {
    // Taken before the key, which may close the dialog, and kept only once the denial has gone
    // out. By it a later approval of the same request is blocked.
    const requestSig = requestSignature(session.readRows(PERMISSION_MAX_ROWS), question);
    if (!session.deny()) return refusal('No standard permission menu is showing to deny.');
    s.consecutiveAutoDenies += 1;
    s.deniedSinceSubmit = true;
    s.deniedRequestSig = requestSig;
  }
  state.sentInput = true;
  state.actionSummary = `${decision === 'approve' ? 'Approved' : 'Denied'} permission${question ? ` "${question}"` : ''}: ${reason}`;
  return undefined;
}

/** The local rules against an approval of the request on the screen. */
export function whyNotApprove(hold: Hold): string | undefined {
  const { session } = hold;
  const [rows, question] = [session.readRows(PERMISSION_MAX_ROWS), session.promptQuestion()];
  const rule = ruleAgainst(hold, rows, question);
  if (rule) return `Blocked by local safety rule (${rule}). Do not approve this request.`;
  // A dialog that was read only in part could hide what the approval would allow.
  if (!permissionRequest(rows, question).complete) return NOT_IN_FULL;
  return approvalIsPermanent(rows) ? NOT_FOR_GOOD : undefined;
}

export async function sendKeys(
  hold: Hold,
  state: TerminalToolState,
  given: unknown,
): Promise<ToolCallResult | undefined> {
  const { autopilot, session, s } = hold;
  const keys = resolveKeyTokens(given);
  if (!keys.ok) return refusal(keys.error);
  if (!session.canOperateTerminal())
    return refusal('Terminal has an active user draft or handover; refusing to send keys.');
  // Text that was called off may still stand in the input box, and Enter would send it. With a
  // dialog on the screen Enter is meant for the dialog, so nothing is cleared.
  const wouldSubmitOldText = s.calledOff && keys.tokens.some(isEnter) && !dialogOnScreen(session);
  if (wouldSubmitOldText && !(await clearCalledOffText(session, s))) return refusal(NOT_SENT);
  // Only matters before the first input. Once something was sent, a moved peer no longer stops the
  // keys that follow.
  if (!state.sentInput && hasPeerMoved(hold, state)) return discard(state, PEER_MOVED);
  // Read after the clearing, which is awaited and may have changed the screen.
  const rows = session.readRows(PERMISSION_MAX_ROWS);
  // Escape alone is let through, as it is the way out of open settings.
  const onlyCloses = keys.tokens.every((token) => /^Esc/.test(token));
  if (!onlyCloses && showsSettings(rows)) return refusal(settingsAreOpen());
  const changesRights = whyNotInBox(session, keys.tokens);
  if (changesRights) return refusal(changesRights);
  const endsWait = keys.tokens.some((token) => /^Esc/.test(token)) && wouldSelectDeny(rows, ['Escape']);
  // With nothing but the input box on the screen there is no dialog that Escape could refuse.
  if (endsWait && showsOnlyInputBox(session)) return refusal(NO_DIALOG);
  const denies = wouldSelectDeny(rows, keys.tokens);
  // Keys can deny just as the permission tool does, so the same switch holds for them. The prompt
  // goes to the user and no key is pressed.
  if (denies && !autopilot.canAutoDenyForSession(session)) {
    state.finishDecision = {
      outcome: 'left_to_user',
      request: session.promptQuestion() || 'Interactive prompt requires user decision',
      reason:
        'Auto-deny is disabled; intercepted reject/cancel keystroke and escalated to user notification.',
    };
    return abort('Blocked by local safety rule: auto-deny is disabled. Escalated this prompt to the user.');
  }
  const blocked = whyNotPress(hold, keys.tokens) ?? whyNotWrite(session, keys.seqs);
  if (blocked) return refusal(blocked);
  const notNow = whyNotNow(hold, state);
  if (notNow) return notNow;
  // Set before sending, because the sequence may break off after the key that denies has already
  // gone out.
  if (denies) s.deniedSinceSubmit = true;
  if (!(await sendKeySequence(hold, keys.seqs))) return refusal(NOT_SENT);
  state.sentInput = true;
  state.actionSummary = `keys: ${keys.tokens.join(', ')}`;
  return undefined;
}

/** The local rules against keys that can say yes. */
export function whyNotPress(hold: Hold, tokens: string[]): string | undefined {
  const { session } = hold;
  if (!hasAffirmativeKey(tokens)) return undefined;
  const [rows, question] = [session.readRows(PERMISSION_MAX_ROWS), session.promptQuestion()];
  const rule = ruleAgainst(hold, rows, question);
  if (rule) return `Blocked by local safety rule (${rule}). Do not send affirmative keys for this command.`;
  // Without a question there is no request whose completeness could be judged, so the test for a
  // dialog that is cut off takes its place.
  if (question === null ? isDialogCutOff(session) : !permissionRequest(rows, question).complete)
    return NOT_IN_FULL;
  return wouldSelectPermanentAllow(rows, tokens) ? NOT_FOR_GOOD : undefined;
}

function ruleAgainst({ s, session, level }: Hold, rows: Rows, question: string | null): string | undefined {
  // An earlier denial outweighs the other rules, so asking again does not turn a no into a yes.
  // Without a question nothing can match it.
  const isDenied = question !== null && isSameSignature(requestSignature(rows, question), s.deniedRequestSig);
  return isDenied ? 'it was denied before' : requestHardStop(rows, question, level, session.cwd);
}

/**
 * In the input box of Claude Code 2.1.358 and Codex 0.177.3 one key changes what they ask about, and another brings back
 * a command that does.
 */
function whyNotInBox(session: Terminal, tokens: string[]): string | undefined {
  // The last such key has the most keys before it that could close the dialog. While a dialog
  // shows, Up and then y passes, but y and then Up is refused, since Up might land in the input
  // box.
  const at = tokens.findLastIndex((token) => /^(?:Shift\+Tab|(?:Arrow)?Up)$/.test(token));
  if (at < 0) return undefined;
  if (showsOnlyInputBox(session)) return NO_DIALOG;
  const mayEndDialog = tokens.slice(0, at).some((token) => isEnter(token) || /^(?:Esc|[yn1-9]$)/.test(token));
  return mayEndDialog ? DIALOG_MAY_END : undefined;
}

/** A letter that no dialog takes would stay in the input box, and go out with the next text. */
function whyNotWrite(session: Terminal, seqs: string[]): string | undefined {
  // Only a single space, letter, digit or underscore counts as writing. Longer sequences and
  // control characters pass.
  if (!seqs.some((bytes) => /^[ \w]$/.test(bytes))) return undefined;
  const isAsking = session.rawStatus() === 'needs_attention' || dialogOnScreen(session) !== '';
  const showsBox = readComposer(session.agentType, session.readRows(PERMISSION_MAX_ROWS)) !== undefined;
  return showsBox && !isAsking ? NO_DIALOG : undefined;
}

function whyNotNow(hold: Hold, state: TerminalToolState): ToolCallResult | undefined {
  // The model judged the dialog that it saw last, so its keys must not reach another one.
  if (!isSameSignature(dialogOnScreen(hold.session), state.seenDialog)) return refusal(DIALOG_CHANGED);
  if (!defersToWorktree(hold)) return undefined;
  // The dialog stays unanswered, so its signature is forgotten and it can be reviewed again later.
  hold.s.lastPermissionSig = '';
  return discard(state, WORKTREE_DEFERRED);
}

/** False as soon as one key may not go out; those before it have. */
export async function sendKeySequence(hold: Hold, seqs: readonly string[]): Promise<boolean> {
  // Everything is checked again before each key, because during the pause the screen may change or
  // the user may take over. False therefore does not mean that nothing was sent.
  const { autopilot, session, s, seq } = hold;
  let asked = session.promptQuestion();
  for (const [index, bytes] of seqs.entries()) {
    if (index > 0) await pause(INTER_KEY_DELAY_MS);
    // A question that the keys before have brought up has not been judged by anybody.
    if (![null, asked].includes(session.promptQuestion())) return false;
    if (asksAboutProject(session.readRows(PERMISSION_MAX_ROWS))) return false;
    if (!autopilot.stillOwns(session, s, seq) || !session.canOperateTerminal()) return false;
    if (defersToWorktree(hold) || !session.sendKeys(bytes)) return false;
    // Enter, a newline, y or a digit may have answered the question. From then on any question on
    // the screen stops the rest, even one with the same words. Other keys, such as arrows, leave
    // the question as it was.
    if (/^(?:\x1b?\r|[\ny1-9])$/.test(bytes)) asked = null;
  }
  return true;
}
