import { findInputBox } from '../monitor/screen/inputFrame';

/** What Claude Code, Codex and pi show near their input box while the user reads earlier text: the way back. */
const WAY_BACK_RE = /\) ↓\s*$|↓ (?:Back to bottom|Bottom|Jump to latest)\b/u;
const ROWS_ABOVE_BOX = 6;

/**
 * The rows with the agent's last reply in the place of the earlier text that its user has scrolled to, or of all text
 * where that of a shell may stand among it.
 */
export function withReplyInSight(rows: string[], reply: string | undefined, showsShell = false): string[] {
  const box = findInputBox(rows)?.start ?? 0;
  const wayBack = rows.slice(0, box).findLastIndex((row) => WAY_BACK_RE.test(row));
  const isFarBack = wayBack < 0 || wayBack < box - ROWS_ABOVE_BOX;
  if (!reply || box === 0 || (isFarBack && !showsShell)) return rows;
  const [first, ...more] = reply.trim().split('\n');
  const below = rows.slice(showsShell ? box : wayBack + 1);
  return [`● ${first}`, ...more.map((line) => `  ${line}`), ...below];
}
