/*
 * Turns a terminal snapshot into indented JSON with snake_case keys, its last rows joined into one
 * numbered text.
 */
import type { TerminalSnapshot } from '../../terminals/monitor/screen/monitorViews';
import { trimRows } from '../screen/excerpts';

/** A terminal as a model is shown it. */
export function formatSnapshotForTool(snapshot: TerminalSnapshot, maxRows = 50): string {
  // The numbers count from the first row kept: of 60 rows left after trimming, the last 50 are
  // shown as 01 to 50.
  const screen = trimRows(snapshot.rows)
    .slice(-maxRows)
    .map((row, index) => `${String(index + 1).padStart(2, '0')}| ${row}`);
  const form = {
    status: snapshot.status,
    work_seq: snapshot.workSeq,
    hook_active: snapshot.hookActive,
    cursor: { x: snapshot.cursorX, y: snapshot.cursorY },
    size: { cols: snapshot.cols, rows: snapshot.rowsCount },
    composer_empty: snapshot.composerEmpty,
    prompt_question: snapshot.promptQuestion,
    screen: screen.join('\n'),
  };
  return JSON.stringify(form, null, 2);
}
