import { withoutSpace } from '../../terminals/monitor/screen/composer';
import { contentRows, type Rows } from './excerpts';
import { rowsAboveInputBox } from './turn';

const CANCELLATION_ROWS = 20;
/** Rows that the tools draw. In the middle of a sentence, and behind the bullet of a reply, these are words of the agent. */
const CANCELLATION_RES = [
  /^\s*[⎿∷]\s+Interrupted ·/iu,
  /^\s*Interrupted\s*[·•]\s*What should Claude do instead\?$/iu,
  /^\s*■ Conversation interrupted/iu,
  /^\s*[[⎿∷■✗]?\s*(?:Operation cancelled by user|Request interrupted(?: by user(?: for tool use)?)?|Aborted by user)[\].!]*$/iu,
];
/** pi marks no prompts: only as the last row is this known to be of the latest turn. */
const PI_CANCELLATION_RE = /^\s*Operation aborted$/;
const SUBMITTED_PROMPT_RE = /^[❯›>]\s+[^\s/]/u;

/**
 * The lines that tell that the latest turn was stopped; empty without any. They are the same each time, so the
 * turn's prompt, or else the row above them, is part of it. Only some commands begin a turn: `command` is the last that
 * did.
 */
export function cancellationSignature(rows: Rows, command = ''): string {
  const said = contentRows(rowsAboveInputBox(rows)).slice(-CANCELLATION_ROWS);
  const prompt = said.findLastIndex((row) => SUBMITTED_PROMPT_RE.test(row) || shows(command, row));
  const cancels = (row: string, index: number) =>
    index > prompt &&
    (CANCELLATION_RES.some((drawn) => drawn.test(row)) ||
      (index === said.length - 1 && PI_CANCELLATION_RE.test(row)));
  const first = said.findIndex(cancels);
  return first < 0 ? '' : [said[prompt] ?? said[first - 1] ?? '', ...said.filter(cancels)].join('\n');
}

/** At least its first row, in a narrow pane. */
function shows(command: string, row: string): boolean {
  return /^[❯›>]\s+\//u.test(row) && withoutSpace(command).startsWith(withoutSpace(row.slice(1)));
}

export function isCancellationVisible(rows: Rows): boolean {
  return cancellationSignature(rows) !== '';
}

/** What is known of a terminal's stops besides its screen. */
interface RememberedStops {
  /** Lines about a cancelled turn that are no news. */
  ignoreCancellationScreenSig: string | undefined;
  /** Somebody else than the user has stopped the turn, or nobody has pressed a key that could. */
  deniedSinceSubmit: boolean;
  unstoppedSinceText: boolean;
  workingCommand: string | undefined;
}

/**
 * Whether the user has stopped the latest turn, and has not gone on with the run since. Without a key that can do so, a
 * reply only reads like it: a long one can begin a row with these words.
 */
export function hasActiveCancellation(rows: Rows, s: RememberedStops): boolean {
  const signature = cancellationSignature(rows, s.workingCommand);
  if (signature === '') s.ignoreCancellationScreenSig = undefined;
  else if (s.deniedSinceSubmit || s.unstoppedSinceText) s.ignoreCancellationScreenSig = signature;
  return signature !== '' && signature !== s.ignoreCancellationScreenSig;
}
