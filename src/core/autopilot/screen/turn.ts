/*
 * Cuts the conversation out of the rows of an agent's terminal: what the agent last put out and
 * what the user last sent. The readers of a turn start from conversationRows, look backwards for a
 * prompt row and skip its full height; without one they fall back to a fixed number of rows at the
 * end. Long output loses its beginning, since the newest words stand last. Nothing is kept between
 * calls.
 */
import { collapseSpace } from '../../models/answers/text';
import { isFooterOrRuleLine } from '../../terminals/monitor/screen/screenState';
import { isClosingRow } from '../../terminals/replies/screenReply';
import { type Rows, trimRows } from './excerpts';
import { findInputBoxIndex } from './inputBox';
import { CLARIFICATION_MARKER, isPromptRow, promptHeight } from './promptRows';

const OUTPUT_ROWS = 40;
const OUTPUT_CHARS = 1500;
const REPLY_ROWS = 24;
const REPLY_CHARS = 600;
const TIP_ROWS = 12;

const CLARIFICATION_ROW_RE = /^\s*(?:[❯›>]\s*)?\[Autopilot clarification request\b/iu;
/** How Claude Code, Codex and pi begin to show one, with the row above: pi's stands below an empty one. */
const FILE_CHANGE_RE =
  /\n\s+⎿\s+(?:Added|Removed|Updated|Wrote)\b|\n• \w+ .*\(\+\d+ -\d+\)$|^\n (?:write|edit) \S+$/u;
const AGENT_ROW_RE = /^\s*(?:[●•⏺○▸]|Thought for|Worked for)/iu;
const TIP_RE = /^\s*└\s*Tip:/iu;
const DRAFT_TIP_RE = /\bedit your current draft\b/i;
const NO_REPLY_ROWS = [
  /^\s*(?:[─━═]{3,})?$/u,
  DRAFT_TIP_RE,
  /\? for shortcuts|shift\+tab to cycle|context left|esc to interrupt|← for agents/iu,
  /^\s*(?:GPT-[\w.-]+|Gemini\s+\S+|Claude\s+\S+|Opus\s+\S+|Sonnet\s+\S+|auto)\b.*·\s*(?:~\/|\/|high|medium|low)/iu,
];

/** What the user and the agent have said: without the input box and all below it, closing rows and tips. */
export function conversationRows(rows: Rows): string[] {
  let inTip = false;
  const said = rowsAboveInputBox(rows).filter((row) => {
    // A wrapped tip goes on over indented rows; an empty row or one at the left edge ends it.
    inTip = TIP_RE.test(row) || (inTip && /^\s+\S/.test(row));
    return !inTip && !isClosingRow(row);
  });
  return trimRows(said);
}

export function rowsAboveInputBox(rows: Rows): string[] {
  const screen = trimRows(rows);
  const box = findInputBoxIndex(screen);
  return box > 0 ? screen.slice(0, box) : screen;
}

export function extractLatestTurnOutput(rows: Rows): string {
  const output = latestTurnRows(rows).filter((row) => !isFooterOrRuleLine(row));
  return output.join('\n').slice(-OUTPUT_CHARS);
}

/** The same in its paragraphs, without the lines of changed files that the tools show. */
export function extractAgentWords(rows: Rows): string {
  let [inChange, blanks] = [false, 0];
  const words = latestTurnRows(rows).filter((row, index, turn) => {
    blanks = row === '' ? blanks + 1 : 0;
    // A single empty row may stand inside a shown change, so it takes two in a row, or text at the
    // left edge, to end it.
    const isOver = blanks > 1 || /^\S/.test(row);
    inChange = FILE_CHANGE_RE.test(`${turn[index - 1] ?? ''}\n${row}`) || (inChange && !isOver);
    return !inChange && (row === '' || !isFooterOrRuleLine(row));
  });
  return words.join('\n').slice(-OUTPUT_CHARS);
}

function latestTurnRows(rows: Rows): string[] {
  const said = conversationRows(rows);
  const lastOutput = said.findLastIndex((row) => !isFooterOrRuleLine(row) && !row.trim().startsWith('/'));
  // Sought strictly above the last output. With prompts at rows 3 and 20 and nothing below, row 20
  // is itself taken for the last output, so the turn begins at row 3 and the answer to that prompt
  // is still found.
  const prompt = said.slice(0, Math.max(0, lastOutput)).findLastIndex(isPromptRow);
  const start = prompt < 0 ? -OUTPUT_ROWS : prompt + promptHeight(said.slice(prompt));
  let inClarification = false;
  return said.slice(start).filter((row) => {
    if (CLARIFICATION_ROW_RE.test(row)) inClarification = true;
    else if (row === '' || AGENT_ROW_RE.test(row)) inClarification = false;
    return !inClarification;
  });
}

/** Its first row only. */
export function extractLastSubmittedPrompt(rows: Rows): string {
  if (findInputBoxIndex(trimRows(rows)) === 0) return '';
  const prompt = conversationRows(rows).findLast(
    (row) => row.includes(CLARIFICATION_MARKER) || /^[❯›>]\s+\S/u.test(row),
  );
  if (prompt === undefined) return '';
  return (prompt.includes(CLARIFICATION_MARKER) ? prompt : prompt.slice(1)).trim();
}

export function extractConciseTurnReply(rows: Rows): string {
  const said = conversationRows(rows);
  // Unlike in latestTurnRows, the last prompt counts even with nothing below it: a prompt just
  // sent gives an empty reply, not the answer before it.
  const prompt = said.findLastIndex(isPromptRow);
  const start = prompt < 0 ? -REPLY_ROWS : prompt + promptHeight(said.slice(prompt));
  return said
    .slice(start)
    .map((row) => row.replace(/^[●•⏺]\s*/u, ''))
    .filter((row) => !NO_REPLY_ROWS.some((pattern) => pattern.test(row)))
    .join('\n')
    .trim()
    .slice(-REPLY_CHARS);
}

/** A reply read from the screen, without the lines that only repeat the question. */
export function stripClarificationPromptEcho(reply: string, question: string): string {
  const asked = collapseSpace(question).toLowerCase();
  return reply
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !isTip(line) && !echoes(collapseSpace(line).toLowerCase(), asked))
    .join('\n');
}

function echoes(line: string, question: string): boolean {
  if (line.includes(CLARIFICATION_MARKER.toLowerCase())) return true;
  // Of the question "which port does the api use?" (28 characters) the wrapped piece "does the api
  // use?" (17) is an echo, while "the api" (7) stays, as it may be the answer.
  if (question.length >= 12 && line.length >= 8 && question.includes(line)) return true;
  const areLong = question.length >= 20 && line.length >= 20;
  // Catches the question behind a short prefix: with "> " before it, that line has 30 characters,
  // within the 28 + 12 allowed.
  return areLong && line.endsWith(question.slice(-24)) && line.length <= question.length + 12;
}

export function hasUnsubmittedDraftTip(rows: Rows): boolean {
  // Reads the rows uncut, since conversationRows takes out tips and what stands below the input
  // box.
  return trimRows(rows).slice(-TIP_ROWS).some(isTip);
}

function isTip(row: string): boolean {
  return TIP_RE.test(row) || DRAFT_TIP_RE.test(row);
}
