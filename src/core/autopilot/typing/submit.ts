import { say } from '../../../shared/language';
import {
  boxHolds,
  hasFaintSuggestions,
  hasPasteNote,
  type InputBox,
  withoutSpace,
} from '../../terminals/monitor/screen/composer';
import { agentScreenState } from '../../terminals/monitor/screen/screenState';
import { PERMISSION_MAX_ROWS, QUESTION_MAX_ROWS } from '../screen/excerpts';
import { readComposer } from '../screen/inputBox';
import { showsSettings } from '../screen/menu';
import { requestSignature } from '../screen/permissionRequest';
import { hasEnded, type Terminal } from '../state/autopilot';
import type { SessionSteeringState } from '../state/steeringState';

export const ENTER_DELAY_MS = 200;
export const INTER_KEY_DELAY_MS = 35;

/** Claude Code takes 0.3 s to draw its box anew. */
const SHOW_MS = 400;
/** Its dialogs take longer on a busy machine. The user's keys wait no longer than 1.5 s. */
const TAKE_MS = 1000;
const CLEAR_MS = 1000;
/** So many tell a text. Claude Code shows no more of the code that logs it in. */
const MAX_END_CHARS = 6;
const CLEAR_LINE = '\x15';
const DELETE = '\x7f';
const NOT_CLEARED = 'An earlier text still stands in the terminal input.';
export const settingsAreOpen = () =>
  say("The agent's settings are open in the terminal; Escape closes them.");

/** Only a text that is "sent" has reached the agent: with its Enter, or as the key that picks an option of a menu. */
export type Submission =
  | { outcome: 'sent' }
  /** "notCleared": an earlier text could not be removed. "notTyped": the terminal, or its dialog, has not taken this one. */
  | { outcome: 'notCleared' | 'notTyped' | 'enterFailed'; error: string }
  /** "notShown": the input box holds something else. */
  | { outcome: 'calledOff' | 'notShown' };

export interface SubmitOptions {
  /** The caller's own checks. Asked after every wait: before Enter, and before typing when an old text had to go. */
  mayGoOn(): boolean;
  /** The text has been written. Called at once, unless an old text had to go first. */
  onTyped?(): void;
  /** Enter only when the input box shows the whole text. A dialog must show it in any case. */
  mustShow?: boolean;
  /** It may be a password, which is shown nowhere. */
  mayBeHidden?: boolean;
}

/**
 * Types a text, waits, checks and presses Enter. A text that gets no Enter is taken back, so that it cannot go out
 * with the next one. Never fails.
 */
export async function submitText(
  session: Terminal,
  s: SessionSteeringState,
  text: string,
  options: SubmitOptions,
): Promise<Submission> {
  const typed = { text, generation: session.generation(), inputRevision: session.inputRevision() };
  const wasInDialog = isInDialog(session);
  // After an error the agent wants attention too, but waits at its input box.
  const mayBeMenu = wasInDialog && !session.hasFailed();
  const before = dialogRows(session);
  const isHidden = options.mayBeHidden === true && !showsDialog(session);
  const mustShow = options.mustShow || (wasInDialog && boxOf(session)?.text !== '');
  const failure = await typeText(session, s, text, options);
  if (failure) return failure;
  await pause(ENTER_DELAY_MS);
  await session.flush();
  const isKey = () => mayBeMenu && isUntouched(session, typed) && isTakenAsKey(session, before, text);
  const isShown = () =>
    boxOf(session) ? composerHolds(session, text) : isHidden || endsNewRow(session, before, text);
  if (mustShow) await until(session, TAKE_MS, () => isKey() || isShown());
  if (isKey()) {
    session.clearPendingSubmit();
    s.deniedSinceSubmit = false;
    return { outcome: 'sent' };
  }
  // A dialog that has come up meanwhile would take the Enter for its answer, and one that has not taken the text for a
  // yes to what it has marked.
  const submission: Submission =
    isInDialog(session) && !wasInDialog
      ? { outcome: 'calledOff' }
      : pressEnter(session, s, typed, options.mayGoOn, !mustShow || isShown());
  if (submission.outcome === 'sent') {
    s.deniedSinceSubmit = false;
    return submission;
  }
  s.calledOff = typed;
  await takeBack(session, s, typed);
  return submission;
}

/** Only the typing, for a text that is to stay in the box. Answers why it was not typed. */
export async function typeText(
  session: Terminal,
  s: SessionSteeringState,
  text: string,
  { mayGoOn, onTyped }: SubmitOptions,
): Promise<Submission | undefined> {
  if (session.promptQuestion() !== null)
    return { outcome: 'notTyped', error: 'The agent is asking a question.' };
  if (showsSettings(session.readRows(PERMISSION_MAX_ROWS)))
    return { outcome: 'notTyped', error: settingsAreOpen() };
  if (hasLeftover(session, s)) {
    const { textsTyped } = s;
    if (!(await clearCalledOffText(session, s))) {
      return { outcome: 'notCleared', error: NOT_CLEARED };
    }
    // The terminal has looked free meanwhile, also to whoever else had a text for it.
    if (s.textsTyped !== textsTyped || !mayGoOn()) return { outcome: 'calledOff' };
  }
  const error = hasEnded(session) ? 'The agent has exited.' : write(session, text);
  if (error !== undefined) return { outcome: 'notTyped', error };
  s.textsTyped += 1;
  onTyped?.();
  return undefined;
}

/** Whether an earlier text has to go before the next is typed. One that stands in the box counts as called off. */
export function hasLeftover(session: Terminal, s: SessionSteeringState): boolean {
  const text = session.ownText();
  if (text !== undefined) {
    s.calledOff = { text, generation: session.generation(), inputRevision: session.inputRevision() };
  }
  return s.calledOff !== undefined;
}

/** Whether the input box can be read and shows exactly this text, or the note that the tool puts for a long one. */
export function composerHolds(session: Terminal, text: string): boolean {
  const box = boxOf(session);
  return box !== undefined && (boxHolds(box, text) || showsOwnNote(session, box));
}

/**
 * Removes what is left of a text that was called off. False while some of it stands in the box: then nothing may be
 * typed and no Enter pressed. Under a question the box is hidden, and keys do not reach it.
 */
export async function clearCalledOffText(session: Terminal, s: SessionSteeringState): Promise<boolean> {
  const old = s.calledOff;
  if (!old || session.promptQuestion() !== null) return true;
  const mayErase = () => isUntouched(session, old) && session.promptQuestion() === null;
  const isLeft = () => showsPartOf(session, old.text);
  if (mayErase() && (isLeft() || !boxOf(session))) {
    // Claude Code clears only one row with this key.
    if (!session.sendKeys(CLEAR_LINE)) return false;
    await pause(INTER_KEY_DELAY_MS);
    await session.flush();
    // One more, for the blank that the terminal puts after a final @word.
    if (mayErase() && isLeft()) session.sendKeys(DELETE.repeat(old.text.length + 1));
    await until(session, CLEAR_MS, () => !mayErase() || !isLeft());
    if (!mayErase()) return false;
  }
  if (isLeft()) return false;
  if (s.calledOff === old) s.calledOff = undefined;
  return true;
}

/** Does not keep the process alive. */
export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms).unref());
}

type TypedText = NonNullable<SessionSteeringState['calledOff']>;

function pressEnter(
  session: Terminal,
  s: SessionSteeringState,
  typed: TypedText,
  mayGoOn: () => boolean,
  isShown: boolean,
): Submission {
  const mayEnter = mayGoOn() && isUntouched(session, typed) && session.promptQuestion() === null;
  if (!mayEnter) return { outcome: 'calledOff' };
  if (!isShown && boxOf(session)) return { outcome: 'notShown' };
  if (!isShown) return { outcome: 'notTyped', error: say('This prompt must be answered in the terminal.') };
  // Keys that were held back come right behind the Enter, and count.
  s.unstoppedSinceText = true;
  const error = write(session, '\r');
  return error === undefined ? { outcome: 'sent' } : { outcome: 'enterFailed', error };
}

/** The user's keys are held until the draft mark goes: they arrive in an empty box. */
async function takeBack(session: Terminal, s: SessionSteeringState, typed: TypedText): Promise<void> {
  const isInReach = () => isUntouched(session, typed) && session.promptQuestion() === null;
  await until(session, SHOW_MS, () => !isInReach() || !boxOf(session) || composerHolds(session, typed.text));
  if (s.calledOff !== typed) return;
  if (isInReach() && composerHolds(session, typed.text)) await clearCalledOffText(session, s);
  if (!session.hasPendingSubmit()) session.clearPendingSubmit();
}

function isInDialog(session: Terminal): boolean {
  return session.rawStatus() === 'needs_attention';
}

/** A menu takes a single character at once, and an Enter would answer what it shows next. An input box keeps it. */
function isTakenAsKey(session: Terminal, dialog: readonly string[], text: string): boolean {
  if ([...text].length > 1 || composerHolds(session, text)) return false;
  if (!isInDialog(session)) return !showsPartOf(session, text);
  // A field shows what was typed, and the cursor may only have moved.
  return dialogRows(session).some((row) => !dialog.includes(row) && !row.endsWith(text));
}

/** Whether the screen shows the text where it did not before: a long one by its end, which no field leaves out. */
function endsNewRow(session: Terminal, before: readonly string[], text: string): boolean {
  const end = withoutSpace(text).slice(-MAX_END_CHARS);
  let shown = '';
  return dialogRows(session).some((row) => {
    if (!before.includes(row)) shown += withoutSpace(row);
    return !before.includes(row) && shown.endsWith(end);
  });
}

/** Of the agent itself, and not of a program that asks for a password. */
function showsDialog(session: Terminal): boolean {
  return agentScreenState(session.agentType, session.readRows(PERMISSION_MAX_ROWS)) === 'needs_attention';
}

function dialogRows(session: Terminal): string[] {
  const rows = requestSignature(session.readRows(PERMISSION_MAX_ROWS), null).split('\n');
  return rows.map((row) => row.replace(/^[❯›>▶→]\s*/u, ''));
}

/** The same agent still runs, and the user has pressed no key. */
function isUntouched(session: Terminal, { generation, inputRevision }: TypedText): boolean {
  return (
    !hasEnded(session) && session.generation() === generation && session.inputRevision() === inputRevision
  );
}

/** Why it was not written. */
function write(session: Terminal, data: string): string | undefined {
  try {
    return session.type(data) ? undefined : 'The terminal does not accept input now.';
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

function boxOf(session: Terminal): InputBox | undefined {
  const box = session.inputBox();
  if (box || hasFaintSuggestions(session.agentType)) return box;
  return readComposer(session.agentType, session.readRows(QUESTION_MAX_ROWS));
}

function showsPartOf(session: Terminal, text: string): boolean {
  const box = boxOf(session);
  return !!box?.text && (withoutSpace(text).includes(box.text) || showsOwnNote(session, box));
}

function showsOwnNote(session: Terminal, { text }: InputBox): boolean {
  return hasPasteNote(text) && session.ownText() !== undefined;
}

export async function until(session: Terminal, limitMs: number, holds: () => boolean): Promise<void> {
  for (let waited = 0; waited < limitMs && !holds(); waited += INTER_KEY_DELAY_MS) {
    await pause(INTER_KEY_DELAY_MS);
    await session.flush();
  }
}
