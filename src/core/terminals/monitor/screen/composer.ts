import type { AgentType } from '../../../../shared/terminals/records';
import { findInputFrame, isBoxRule } from './inputFrame';
import { isFooterOrRuleLine, type ScreenState, showsClaudeInput } from './screenState';

/** The lowest row with content, when it is an agent's input line. */
export function extractBottomComposerLine(rows: readonly string[]): string | undefined {
  const line = rows.findLast((row) => !isFooterOrRuleLine(row))?.trim();
  return line && /^[❯›>](?:\s|$)/u.test(line) ? line : undefined;
}

const GLYPH_RE = /^[❯›>]/u;

/** These show suggestions in faint letters. Of other tools only the idle input line tells what is none of the user's. */
export function hasFaintSuggestions(agentType: AgentType): boolean {
  return agentType === 'claude' || agentType === 'codex' || agentType === 'pi';
}

/**
 * Whether the tool waits for a prompt. Only of Claude Code and pi the screen tells that for sure: their
 * working line stands as long as they work.
 */
export function isInputReady(
  agentType: AgentType,
  rows: readonly string[],
  screenState: ScreenState | undefined,
): boolean {
  if (agentType === 'claude') return screenState === 'waiting_input';
  return agentType === 'pi' && screenState === undefined && readInputBox('pi', rows)?.text === '';
}

/** Lines of the menus that pi draws between two rules like those of its input box. */
const PI_MENU_RE = /^(?:Resume Session \(|\s+\(\d+\/\d+\)$|\s+Message \d+ of \d+$|\s+Enter to select · )/;

/** Claude Code's, while prompts wait and after some errors; unlike its suggestions they are not faint. */
const HINTS = [
  'Pressuptoeditqueuedmessages',
  'Oncefixed,sendamessage',
  'Sendamessagetotryagain',
  'Run/rewindtogoback',
];

export interface InputBox {
  /** Its glyph left out, all white space removed: the tools wrap as they like. */
  text: string;
  /** The pane is too low for it, and its beginning is out of sight. */
  isScrolled: boolean;
}

/** `readWritten` answers some of these rows without what the tool only suggests. */
export function readInputBox(
  agentType: AgentType,
  rows: readonly string[],
  readWritten = (start: number, end: number) => rows.slice(start, end),
): InputBox | undefined {
  const box = agentType === 'codex' ? codexInput(rows) : framedInput(rows);
  if (!box) return undefined;
  const { start, end, isScrolled } = box;
  if (agentType === 'pi' && rows.slice(start, end).some((row) => PI_MENU_RE.test(row))) return undefined;
  if (showsUsersView(agentType, rows)) return undefined;
  const [first = '', ...rest] = readWritten(start, end);
  // The glyph before a prompt that was submitted is faint.
  if (agentType === 'codex' && !/^\s*[›!]/.test(first)) return undefined;
  // Codex has no rule above it that could tell that it has scrolled.
  const text = withoutSpace([isScrolled ? first.trimEnd().replace(/↑$/, '') : first, ...rest].join(''));
  if (agentType === 'pi') return { text, isScrolled };
  // A tool that is not known to draw a frame may have two rules in its text.
  if (!hasFaintSuggestions(agentType) && !isScrolled && !GLYPH_RE.test(text)) return undefined;
  const written = text.replace(GLYPH_RE, '');
  return { text: HINTS.includes(written) ? '' : written, isScrolled };
}

/** Below the boxes of Claude Code 2.1.358 that search in earlier prompts, or begin another session from the list of them. */
const CLAUDE_OTHER_BOX_RE =
  /^(?:(?:search prompts|no matching prompt):|(?:.+ · )?enter to (?:return|open|create)\b)/;

/** Whether Claude Code shows one of these, or its tasks in the background. Only its user opens them, by keys that do not tell. */
export function showsUsersView(agentType: AgentType, rows: readonly string[]): boolean {
  if (agentType !== 'claude') return false;
  const below = rows.slice(rows.findLastIndex(isBoxRule) + 1).flatMap((row) => row.trim() || []);
  const isOtherBox = showsClaudeInput(rows) && below.some((row) => CLAUDE_OTHER_BOX_RE.test(row));
  // A narrow pane wraps the last line, and below it tmux has its own.
  return isOtherBox || below.slice(-3).join(' ').includes('· esc to close');
}

/** A box that has scrolled holds a text when it shows its end. */
export function boxHolds({ text, isScrolled }: InputBox, typed: string): boolean {
  const whole = withoutSpace(typed);
  return text !== '' && (isScrolled ? whole.endsWith(text) : whole === text);
}

export function withoutSpace(text: string): string {
  return text.replace(/\s+/g, '');
}

/** The tools show a long paste as "[Pasted text #1 +8 lines]", "[Pasted Content 1234 chars]" or "[paste #1 +40 lines]". */
export function hasPasteNote(composer: string): boolean {
  return /\[paste(?:d(?:text|content))?#?\d+[^\]]*\]/i.test(composer);
}

/** From its first row up to the one behind its last. */
interface BoxRows {
  start: number;
  end: number;
  isScrolled: boolean;
}

function framedInput(rows: readonly string[]): BoxRows | undefined {
  const frame = findInputFrame(rows);
  const isScrolled = rows[frame?.top ?? -1]?.includes('↑') === true;
  return frame && { start: frame.top + 1, end: frame.bottom, isScrolled };
}

/** What Codex says below a menu, whose cursor looks like its prompt glyph, or while it searches in earlier prompts. */
const CODEX_MENU_RE =
  /(?:^| )(?:enter|space) [^·]+ · (?:.* )?esc (?:back|cancel|close|exit)$|reverse-i-search:/;

/**
 * Codex does not always draw a frame: its input begins at the last prompt glyph and ends at a blank row or a rule.
 * What begins with "!" is a command for a shell.
 */
function codexInput(rows: readonly string[]): BoxRows | undefined {
  const lines = rows.map((row) => row.trim());
  const isShellMode = lines.some((line) => /^Shell mode\b/.test(line));
  const isCommand = (line: string, row: number) =>
    /^!(?: |$)/.test(line) && (isShellMode || isBoxRule(lines[row - 1] ?? ''));
  const start = lines.findLastIndex((line, row) => line.startsWith('›') || isCommand(line, row));
  if (start < 0 || CODEX_MENU_RE.test(lines.slice(start).join(' ').trim())) return undefined;
  const end = lines.findIndex((line, row) => row > start && /^[─━═]*$/u.test(line));
  return { start, end: end < 0 ? rows.length : end, isScrolled: lines[start]?.endsWith('↑') === true };
}
