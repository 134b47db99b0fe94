import type { AgentType } from '../../../shared/terminals/records';
import { type InputBox, readInputBox, withoutSpace } from '../../terminals/monitor/screen/composer';
import { findInputFrame } from '../../terminals/monitor/screen/inputFrame';
import { isFooterOrRuleLine } from '../../terminals/monitor/screen/screenState';
import { contentRows, type Rows, trimRows } from './excerpts';

export const PROMPT_MARK_RE = /^[❯›>](?:\s|$)/u;

const MAX_FOOTER_ROWS = 3;
const COMPOSER_ROWS = 10;
const DIVIDER_RE = /^$|^[─━═╌┄]{3,}$|\? for shortcuts|shift\+tab to cycle|context left|esc to interrupt/iu;

/** The row with the prompt mark, when nothing but chrome stands below it; else -1. */
export function findIdleComposerIndex(rows: Rows): number {
  const index = rows.findLastIndex((row) => !isFooterOrRuleLine(row));
  return PROMPT_MARK_RE.test(rows[index]?.trim() ?? '') ? index : -1;
}

/** The first row of the input box, with or without a draft and whatever its footer says; else -1. */
export function findInputBoxIndex(rows: Rows): number {
  const { top, bottom } = findInputFrame(rows) ?? { top: -1, bottom: rows.length };
  const mark = rows.findLastIndex((row) => PROMPT_MARK_RE.test(row));
  const hasShortFooter = contentRows(rows.slice(bottom + 1)).length <= MAX_FOOTER_ROWS;
  if (top >= 0 && mark < bottom && (mark === top + 1 || hasShortFooter)) return top;
  // Without a frame the rest of a draft and the footer are indented, while a reply begins with its bullet.
  const isLast = rows.slice(mark + 1).every((row) => /^\s/.test(row) || isFooterOrRuleLine(row));
  return mark >= 0 && isLast ? mark : findIdleComposerIndex(rows);
}

/** What stands in the input box; nothing when the screen shows none that can be read. */
export function readComposer(agentType: AgentType, rows: Rows): InputBox | undefined {
  const box = readInputBox(agentType, rows);
  if (box) return box;
  const composer = extractComposerText(rows);
  return composer && { text: withoutSpace(composer.direct), isScrolled: false };
}

export interface ComposerText {
  /** Its rows joined by nothing. */
  direct: string;
  /** Its rows joined by blanks. */
  spaced: string;
}

/** For a tool whose box is not known: the text after the last prompt mark near the bottom. */
export function extractComposerText(rows: Rows): ComposerText | undefined {
  const lines = trimRows(rows)
    .slice(-COMPOSER_ROWS)
    .map((row) => row.trim());
  const isMarked = (line: string) => /^[❯›>]/u.test(line);
  const start = lines.findLastIndex((line) => isMarked(line) && !DIVIDER_RE.test(line));
  if (start < 0) return undefined;
  const [first = '', ...below] = lines.slice(start);
  const end = below.findIndex((line) => isMarked(line) || DIVIDER_RE.test(line));
  const pieces = [first.slice(1).trim(), ...below.slice(0, end < 0 ? undefined : end)];
  return { direct: pieces.join(''), spaced: pieces.join(' ').trim() };
}

export function extractComposerLineText(rows: Rows): string | undefined {
  return extractComposerText(rows)?.spaced;
}
