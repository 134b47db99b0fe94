import type { SessionSteeringState } from '../steering/steeringState';
import { contentRows, type Rows } from './excerpts';
import { rowsAboveInputBox } from './turn';

const CANCELLATION_ROWS = 20;
const CANCELLATION_RE =
  /Interrupted\s*[·•]\s*What should Claude do instead\?|Operation cancelled by user|Request interrupted|Aborted by user|^\s*[⎿∷]\s+Interrupted ·|^\s*■ Conversation interrupted/iu;
/** pi marks no prompts: only as the last row is this known to be of the latest turn. */
const PI_CANCELLATION_RE = /^\s*Operation aborted$/;
const SUBMITTED_PROMPT_RE = /^[❯›>]\s+[^\s/]/u;

/**
 * The lines that tell that the latest turn was stopped; empty without any. They are the same each time, so the
 * turn's prompt, or else the row above them, is part of it.
 */
export function cancellationSignature(rows: Rows): string {
  const said = contentRows(rowsAboveInputBox(rows)).slice(-CANCELLATION_ROWS);
  const prompt = said.findLastIndex((row) => SUBMITTED_PROMPT_RE.test(row));
  const cancels = (row: string, index: number) =>
    index > prompt &&
    (CANCELLATION_RE.test(row) || (index === said.length - 1 && PI_CANCELLATION_RE.test(row)));
  const first = said.findIndex(cancels);
  return first < 0 ? '' : [said[prompt] ?? said[first - 1] ?? '', ...said.filter(cancels)].join('\n');
}

export function isCancellationVisible(rows: Rows): boolean {
  return cancellationSignature(rows) !== '';
}

/** Whether the user has stopped the latest turn, and has not gone on with the run since. */
export function hasActiveCancellation(
  rows: Rows,
  s: Pick<SessionSteeringState, 'ignoreCancellationScreenSig' | 'deniedSinceSubmit'>,
): boolean {
  const signature = cancellationSignature(rows);
  if (signature === '') s.ignoreCancellationScreenSig = undefined;
  else if (s.deniedSinceSubmit) s.ignoreCancellationScreenSig = signature;
  return signature !== '' && signature !== s.ignoreCancellationScreenSig;
}
