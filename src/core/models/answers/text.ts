import { ANSWER_MAX_CHARS } from '../../../shared/autopilot/limits';

/** A text field of a model's reply. What is no text counts as empty. */
export function str(value: unknown, maxChars: number): string {
  return typeof value === 'string' ? value.trim().slice(0, maxChars) : '';
}

/** On one line; an ellipsis tells that it was cut. */
export function truncateText(text: string, maxChars: number): string {
  const line = collapseSpace(text);
  return line.length <= maxChars ? line : `${line.slice(0, Math.max(0, maxChars - 1))}…`;
}

export function truncateAtWordBoundary(text: string, maxChars: number): string {
  const whole = text.trim();
  if (whole.length <= maxChars) return whole;
  if (maxChars <= 4) return whole.slice(0, maxChars);
  const head = whole.slice(0, maxChars - 1);
  const space = head.lastIndexOf(' ');
  return `${(space >= Math.floor(maxChars * 0.6) ? head.slice(0, space) : head).trimEnd()}…`;
}

export function collapseSpace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

const PARAGRAPH_OR_ITEM_RE = /\n\s*\n|\n(?=\s*(?:[-*•●⏺]|\d+\.)\s)/u;
/** Codex also breaks a row behind a hyphen, and Chinese is broken anywhere. */
const BROKEN_WORD_RE = /(?<=\w-)\n\s*|(?<=\p{sc=Han})\n\s*(?=\p{sc=Han})/gu;

/** Each paragraph and each item of a list on one row, however narrow the pane is. */
export function unwrap(text: string): string {
  const parts = text.split(PARAGRAPH_OR_ITEM_RE);
  return parts.map((part) => part.replace(BROKEN_WORD_RE, '').replace(/\s+/g, ' ')).join('\n');
}

/** What may be typed into a terminal: one line without keys in it. */
export function sanitizeAnswer(text: string): string {
  return collapseSpace(text.replace(/[\x00-\x1f\x7f-\x9f]+/g, ' ')).slice(0, ANSWER_MAX_CHARS);
}

/**
 * For a text that a model wrote. After a leading "!" the tools would run it as a shell command, unasked; a command that
 * changes what they ask about loses its slash.
 */
export function sanitizeModelText(text: string): string {
  const answer = sanitizeAnswer(text.replace(/^[!\s\x00-\x1f\x7f-\x9f]+/, ''));
  // Claude Code leaves out what nobody sees.
  const visible = answer.replace(/\p{Default_Ignorable_Code_Point}/gu, '');
  return opensRights(visible) ? visible.slice(1) : answer;
}

/** Of Claude Code 2.1.358, Codex 0.177.3 and pi 1.10.0, with older names. */
const RIGHTS_COMMAND_RE = /^\/(?:permissions|approvals|allowed-tools|config|settings|sandbox|trust)(?: |$)/i;

function opensRights(text: string): boolean {
  // Codex also takes its beginning, where no other command has the same.
  const isCutShort = text.length > 1 && '/permissions'.startsWith(text.toLowerCase());
  return isCutShort || RIGHTS_COMMAND_RE.test(text);
}

const SIMILARITY_STOP_WORDS = new Set(
  `the and for with that this from your please then into only before after also make sure have been will must
  need should would could when where what not are was were has had can now all any but you its use using via
  per out off too yet`.split(/\s+/),
);

/** Whether one says again what the other said. */
export function answersTooSimilar(one: string, other: string): boolean {
  const [a, b] = [sanitizeAnswer(one).toLowerCase(), sanitizeAnswer(other).toLowerCase()];
  if (a === '' || b === '') return false;
  if (a === b) return true;
  const [tokensA, tokensB] = [tokensOf(a), tokensOf(b)];
  const smaller = Math.min(tokensA.size, tokensB.size);
  if (smaller < 4) return false;
  const shared = [...tokensA].filter((token) => tokensB.has(token)).length;
  const union = tokensA.size + tokensB.size - shared;
  return shared / union >= 0.68 || (smaller >= 6 && shared / smaller >= 0.85);
}

function tokensOf(text: string): Set<string> {
  const tokens = text.match(/[a-z0-9_]{3,}|[\u4e00-\u9fff]{2,}/g) ?? [];
  return new Set(tokens.filter((token) => !SIMILARITY_STOP_WORDS.has(token)));
}
