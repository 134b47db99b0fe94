import type { AgentType } from '../../../shared/terminals/records';
import { isFooterOrRuleLine, type ScreenState } from './screenState';

/** The lowest row with content, when it is an agent's input line. */
export function extractBottomComposerLine(rows: readonly string[]): string | undefined {
  const line = rows.findLast((row) => !isFooterOrRuleLine(row))?.trim();
  return line && /^[❯›>](?:\s|$)/u.test(line) ? line : undefined;
}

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
    const body = framedRows(rows);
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

/** What stands in the agent's input box, its glyph left out, all white space removed. */
export function composerText(agentType: AgentType, rows: readonly string[]): string {
  const lines = agentType === 'codex' ? codexInput(rows) : (framedRows(rows) ?? []);
  return lines
    .join('')
    .replace(/^[❯›>]/u, '')
    .replace(/\s+/g, '');
}

/** The tools show a long paste as "[Pasted text #1 +8 lines]", "[Pasted Content 1234 chars]" or "[paste #1 +40 lines]". */
export function hasPasteNote(composer: string): boolean {
  return /\[paste(?:d(?:text|content))?#?\d+[^\]]*\]/i.test(composer);
}

/** The rows with content between the two lowest rules. */
function framedRows(rows: readonly string[]): string[] | undefined {
  const lines = rows.map((row) => row.trim());
  const isRule = (line: string) => /^[─━═]{3,}$/u.test(line);
  const bottom = lines.findLastIndex(isRule);
  const top = lines.slice(0, Math.max(0, bottom)).findLastIndex(isRule);
  return top < 0 ? undefined : lines.slice(top + 1, bottom).filter((line) => line !== '');
}

/** Codex draws no frame: its input begins at the last prompt glyph and ends at a blank row or a rule. */
function codexInput(rows: readonly string[]): string[] {
  const lines = rows.map((row) => row.trim());
  const start = lines.findLastIndex((line) => line.startsWith('›'));
  if (start < 0) return [];
  const end = lines.findIndex((line, row) => row > start && /^[─━═]*$/u.test(line));
  return lines.slice(start, end < 0 ? undefined : end);
}
