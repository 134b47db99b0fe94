import { withoutSpace } from '../../terminals/monitor/screen/composer';
import type { Rows } from './excerpts';

/** How every question of one agent to another begins. */
export const CLARIFICATION_MARKER = '[Autopilot clarification request';

export function isPromptRow(row: string): boolean {
  return /^\s*[❯›>]\s+\S/u.test(row) || row.includes(CLARIFICATION_MARKER);
}

/** Of the prompt that begins in the first of these rows. */
export function promptHeight(rows: Rows): number {
  const [prompt = '', ...below] = rows;
  const isPrompt = /^[❯›>]\s/u.test(prompt) || prompt.includes(CLARIFICATION_MARKER);
  if (!isPrompt || (prompt.startsWith('›') && !isFull(rows))) return 1;
  const end = below.findIndex((row) => !continuesPrompt(row));
  return 1 + (end < 0 ? below.length : end);
}

/** Codex keeps the first row of a prompt at the top while the reply scrolls below it. */
function isFull([first = '', second = '', ...rest]: Rows): boolean {
  const nextWord = second.trim().split(' ')[0] ?? '';
  const width = Math.max(...[first, second, ...rest].map((row) => row.length));
  return first.length + 1 + nextWord.length > width - 3;
}

/** Of the rows directly below a prompt. What Claude Code says about it begins with "⎿". */
export function continuesPrompt(row: string): boolean {
  return /^\s+[^\s⎿●•⏺▸○❯›>]/u.test(row);
}

/** What follows a prompt that takes up whole rows; all when it does not show. */
export function afterPrompt(output: string, prompt: string): string {
  const [rows, whole] = [output.split('\n'), withoutSpace(prompt)];
  for (let start = rows.length - 1; start >= 0 && whole !== ''; start--) {
    let echo = '';
    const end = rows.findIndex((row, index) => {
      if (index >= start) echo += withoutSpace(row);
      return echo.length >= whole.length;
    });
    if (echo === whole) return rows.slice(end + 1).join('\n');
  }
  return output;
}
