import { findInputBox, isHintAboveFrame } from '../../terminals/monitor/screen/inputFrame';
import type { Rows } from './excerpts';

const SIGNATURE_ROWS = 14;
/** So many are known again when a larger pane shows more above them. Two dialogs may differ in their first rows alone. */
const KNOWN_ROWS = { ofReply: 3, ofDialog: 8 };
const TAIL = '…\n';
/** Codex 0.177.3 keeps its last prompt in the first row, above whatever part of its reply there is room for. */
const KEPT_PROMPT_RE = /^› /u;

/**
 * What the agent has said last, or the dialog that it shows; to be compared with `isSameSignature`. The input box
 * and what the tool writes around it change without any news.
 */
export function signature(rows: Rows): string {
  const box = findInputBox(rows);
  const start = box?.start ?? rows.length;
  const isSaid = (text: string, row: number) =>
    (row > 0 || !KEPT_PROMPT_RE.test(text)) && (row !== start - 2 || !isHintAboveFrame(rows, row));
  const said = rows.slice(0, start).filter(isSaid);
  const lines = steadyLines(said);
  const isKnown = lines.length >= (box ? KNOWN_ROWS.ofReply : KNOWN_ROWS.ofDialog);
  return (isKnown ? TAIL : '') + lines.slice(-SIGNATURE_ROWS).join('\n');
}

/** Blanks, and what lines and pictures are drawn with. */
const DRAWN = '[\\s\\u2500-\\u259f\\u2800-\\u28ff]+';
/** Claude Code's bullet blinks while a question stands, and its mascot moves. */
const UNSTEADY_RE = new RegExp(`^[●⏺]\\s*|^${DRAWN}|${DRAWN}$`, 'gu');

/** What the rows say, without those that say nothing. */
export function steadyLines(rows: Rows): string[] {
  return rows.map((row) => row.replace(UNSTEADY_RE, '')).filter((line) => line !== '');
}

/**
 * Whether two signatures are of the same text. A tool wraps it for the width of its pane, between words or inside
 * one, so blanks may differ where a row ends.
 */
export function isSameSignature(one: string | undefined, other: string | undefined): boolean {
  if (one === undefined || other === undefined || one === other) return one === other;
  const [a, b] = [readWords(one), readWords(other)];
  return a.text.length < b.text.length ? isEndOf(a, b) : isEndOf(b, a);
}

interface Words {
  /** Without white space. */
  text: string;
  /** Where white space stands in it, and whether a row ends there. */
  gaps: Map<number, boolean>;
  isTail: boolean;
}

function readWords(signature: string): Words {
  const isTail = signature.startsWith(TAIL);
  const gaps = new Map<number, boolean>();
  let text = '';
  for (const [, gap, word] of signature.slice(isTail ? TAIL.length : 0).matchAll(/(\s*)(\S+)/g)) {
    gaps.set(text.length, text === '' || gap?.includes('\n') === true);
    text += word;
  }
  return { text, gaps, isTail };
}

function isEndOf(short: Words, long: Words): boolean {
  const hidden = long.text.length - short.text.length;
  if ((hidden > 0 && !short.isTail) || !long.text.endsWith(short.text)) return false;
  const hasGaps = (gaps: Words['gaps'], others: Words['gaps'], offset: number) =>
    [...gaps].every(([at, endsRow]) => endsRow || at + offset <= 0 || others.has(at + offset));
  return hasGaps(short.gaps, long.gaps, hidden) && hasGaps(long.gaps, short.gaps, -hidden);
}
