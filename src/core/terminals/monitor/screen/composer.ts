import type { AgentType } from '../../../../shared/terminals/records';
import { isFooterOrRuleLine, type ScreenState } from './screenState';

/** The lowest row with content, when it is an agent's input line. */
export function extractBottomComposerLine(rows: readonly string[]): string | undefined {
  const line = rows.findLast((row) => !isFooterOrRuleLine(row))?.trim();
  return line && /^[❯›>](?:\s|$)/u.test(line) ? line : undefined;
}

const GLYPH_RE = /^[❯›>]/u;
const EMPTY_COMPOSER: Partial<Record<AgentType, string>> = { claude: '❯', agy: '>' };

/**
 * Whether the agent's input box shows no typed text. `idleComposerBaseline` is the input line as the idle agent
 * showed it: placeholder text does not count as typed.
 */
export function isComposerEmpty(
  agentType: AgentType,
  rows: readonly string[],
  idleComposerBaseline?: string,
): boolean {
  if (agentType === 'codex') {
    if (rows.some((row) => row.trim() === '›')) return true;
  } else {
    const body = framedInput(rows)?.lines;
    if (agentType === 'pi') return body?.length === 0;
    if (body?.length === 1 && body[0] === EMPTY_COMPOSER[agentType]) return true;
  }
  return idleComposerBaseline !== undefined && extractBottomComposerLine(rows) === idleComposerBaseline;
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
  return agentType === 'pi' && screenState === undefined && isComposerEmpty('pi', rows);
}

export interface InputBox {
  /** Its glyph left out, all white space removed: the tools wrap as they like. */
  text: string;
  /** The pane is too low for it, and its beginning is out of sight. */
  isScrolled: boolean;
}

export function readInputBox(agentType: AgentType, rows: readonly string[]): InputBox | undefined {
  const box = agentType === 'codex' ? codexInput(rows) : framedInput(rows);
  if (!box) return undefined;
  const shown = box.lines.join('');
  if (agentType === 'pi') return { text: withoutSpace(shown), isScrolled: box.isScrolled };
  // A tool that is not known to draw a frame may have two rules in its text.
  const isKnown = agentType === 'claude' || agentType === 'codex';
  if (!isKnown && !box.isScrolled && !GLYPH_RE.test(shown)) return undefined;
  return { text: withoutSpace(shown.replace(GLYPH_RE, '')), isScrolled: box.isScrolled };
}

/** A box that has scrolled holds a text when it shows its end. */
export function boxHolds({ text, isScrolled }: InputBox, typed: string): boolean {
  const whole = withoutSpace(typed);
  return text !== '' && (isScrolled ? whole.endsWith(text) : whole === text);
}

export function withoutSpace(text: string): string {
  return text.replace(/\s+/g, '');
}

/** The rule of a box that has scrolled tells how many rows are hidden. */
export function isBoxRule(row: string): boolean {
  return /^[─━═]{3,}(?: [↑↓] \d+ more(?: [─━═]*)?)?$/u.test(row.trim());
}

/** The tools show a long paste as "[Pasted text #1 +8 lines]", "[Pasted Content 1234 chars]" or "[paste #1 +40 lines]". */
export function hasPasteNote(composer: string): boolean {
  return /\[paste(?:d(?:text|content))?#?\d+[^\]]*\]/i.test(composer);
}

interface BoxLines {
  lines: string[];
  isScrolled: boolean;
}

/** The rows with content between the two lowest rules. */
function framedInput(rows: readonly string[]): BoxLines | undefined {
  const lines = rows.map((row) => row.trim());
  const bottom = lines.findLastIndex(isBoxRule);
  const top = lines.slice(0, Math.max(0, bottom)).findLastIndex(isBoxRule);
  if (top < 0) return undefined;
  const isScrolled = lines[top]?.includes('↑') === true;
  return { lines: lines.slice(top + 1, bottom).filter((line) => line !== ''), isScrolled };
}

/**
 * Codex does not always draw a frame: its input begins at the last prompt glyph and ends at a blank row or a rule.
 * What begins with "!" is a command for a shell.
 */
function codexInput(rows: readonly string[]): BoxLines | undefined {
  const lines = rows.map((row) => row.trim());
  const isCommand = (line: string, row: number) => /^!(?: |$)/.test(line) && isBoxRule(lines[row - 1] ?? '');
  const start = lines.findLastIndex((line, row) => line.startsWith('›') || isCommand(line, row));
  if (start < 0) return undefined;
  const end = lines.findIndex((line, row) => row > start && /^[─━═]*$/u.test(line));
  const [first = '', ...rest] = lines.slice(start, end < 0 ? undefined : end);
  const isScrolled = first.endsWith('↑');
  return { lines: [isScrolled ? first.slice(0, -1) : first, ...rest], isScrolled };
}
