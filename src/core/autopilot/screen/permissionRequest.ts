import { collapseSpace } from '../../models/answers/text';
import { FOLD_NOTE_RE } from '../../terminals/monitor/screen/screenState';
import { contentRows, PERMISSION_MAX_CHARS, PERMISSION_MAX_ROWS, type Rows, trimRows } from './excerpts';
import { hardStop, RULES_FOR_NAMES } from './hardStop';
import { allowsForGood, DIALOG_RULE_RE, findMenu, type Menu } from './menu';
import { readAsShell, withBlanks } from './shellReadings';
import { steadyLines } from './signature';

/** As the terminal's monitor has read it. */
type Question = string | null | undefined;

export interface PermissionRequest {
  /** For the reviewer and the user. Hard stops are looked for with `requestHardStop`. */
  text: string;
  /** Nothing of the request is out of sight. */
  complete: boolean;
}

const MAX_QUESTION_ROWS = 4;
const DASHED_RULE_RE = /^╌{10,}$/u;
/** Codex's, below its question. */
const COMMAND_RE = /^\s+\$ /;
const CURSOR_RE = /^\s*[❯›>▶→](?=\s)/u;

/** `maxRows` is how many rows were asked for: fewer are all that the terminal has. */
export function permissionRequest(
  rows: Rows,
  question: Question,
  maxRows = PERMISSION_MAX_ROWS,
): PermissionRequest {
  const { screen, start } = readDialog(rows, question);
  const dialog = screen.slice(start);
  const complete =
    (start !== undefined || rows.length < maxRows) &&
    dialog.join('\n').length <= PERMISSION_MAX_CHARS &&
    !dialog.some((row) => FOLD_NOTE_RE.test(row));
  return { text: contentRows(dialog).join('\n'), complete };
}

/** Neither the cursor on the options nor hints and spinners below them change it. */
export function requestSignature(rows: Rows, question: Question): string {
  const { screen, start, menu } = readDialog(rows, question);
  const options = menu ? screen.slice(menu.row, menu.end).map((row) => row.replace(CURSOR_RE, '')) : [];
  return steadyLines([...screen.slice(start, menu?.row), ...options])
    .map(collapseSpace)
    .join('\n');
}

/**
 * Why the request on the screen must not be approved at this level. Footers, and options that only repeat the
 * command, are not judged. The tools wrap a command behind a margin, between words or inside one: it is also read
 * joined in both ways, and in the way that its rows suggest; and all this as a shell reads it. `folder` is the agent's.
 */
export function requestHardStop(
  rows: Rows,
  question: Question,
  level: number,
  folder = '',
): string | undefined {
  const { screen, start, menu } = readDialog(rows, question);
  const whole = contentRows(screen.slice(start, menu?.row));
  const names = start === undefined ? undefined : namesOfFiles(whole);
  const request = names ?? whole;
  const options = (menu?.options ?? []).filter((option) => !allowsForGood(option));
  const text = [...request, ...options.flatMap(({ row, end }) => screen.slice(row, end))].join('\n');
  const pieces = menu || question ? request.map(withoutMargin) : [];
  const likely = pieces.map((piece, row) => (isFull(request, row) ? piece : `${piece} `)).join('');
  const asDrawn = [text, pieces.join(' '), pieces.join(''), likely].map((read) => fromFolder(read, folder));
  const isCodex = screen.slice(menu?.row, menu?.end).some((row) => row.startsWith('›'));
  const asShell = asDrawn.map(readAsShell);
  const readings = [...asDrawn, ...asShell, ...(isCodex ? asShell.map(withBlanks) : [])];
  return hardStop(readings, level, names && RULES_FOR_NAMES);
}

/**
 * Of the files that Claude Code or Codex asks to write, if it asks for no command: what is written into them does
 * nothing yet.
 */
function namesOfFiles(request: Rows): Rows | undefined {
  const content = request.findIndex((row) => DASHED_RULE_RE.test(row));
  if (content > 0 && /^ (?:Create|Overwrite|Edit) file$/.test(request[0] ?? ''))
    return request.slice(1, content);
  const isEdit = collapseSpace(request.join(' ')).startsWith('Would you like to make the following edits?');
  return isEdit && !request.some((row) => COMMAND_RE.test(row)) ? request : undefined;
}

/** With the names that things in the folder have there: agents like to write whole paths. A ".." may lead out of it. */
function fromFolder(text: string, folder: string): string {
  if (folder.length <= 1 || text.includes('/..')) return text;
  const [before = '', ...parts] = text.split(`${folder}/`);
  return (
    before + parts.map((part) => (/^\.?[\p{L}\p{N}_]/u.test(part) ? part : `${folder}/${part}`)).join('')
  );
}

/** A word is broken only where it has filled its row, so none that begins no further left reaches further. */
function isFull(rows: Rows, index: number): boolean {
  const row = rows[index] ?? '';
  const margin = row.search(/\S/);
  return rows.every((other) => other.length <= row.length || other.search(/\S/) < margin);
}

/** Claude Code draws a dashed line below the command. What follows, such as "Runs in ~/shop", is no argument of it. */
function withoutMargin(row: string): string {
  return DASHED_RULE_RE.test(row) ? ';' : row.replace(/^[\s│]+/u, '');
}

/** Whether `approve` would pick an option after which the agent stops asking. */
export function approvalIsPermanent(rows: Rows): boolean {
  const yes = findMenu(trimRows(rows))?.yes;
  return yes !== undefined && allowsForGood(yes);
}

function readDialog(rows: Rows, question: Question): { screen: Rows; start?: number; menu?: Menu } {
  const screen = trimRows(rows);
  const menu = findMenu(screen);
  return { screen, menu, start: menu && findStart(screen.slice(0, menu.row), question?.trim() ?? '') };
}

function findStart(above: Rows, question: string): number | undefined {
  const rule = above.findLastIndex((row) => DIALOG_RULE_RE.test(row));
  if (rule >= 0) return startAboveCommand(above, rule) ?? rule + 1;
  const asked = question === '' ? undefined : findQuestionRows(above, question);
  if (!asked || contentRows(above.slice(asked.end)).length === 0) return undefined;
  return startAboveCommand(above, asked.row) ?? asked.row;
}

function findQuestionRows(rows: Rows, question: string): { row: number; end: number } | undefined {
  for (let row = rows.length - 1; row >= 0; row--) {
    for (let end = row + 1; end <= row + MAX_QUESTION_ROWS; end++) {
      const lines = rows.slice(row, end).map((line) => line.trim());
      if (lines.join(' ').includes(question)) return { row, end };
    }
  }
  return undefined;
}

/**
 * A line of the command itself can look like a rule or a question, and would hide the lines above it. Commands are
 * indented: the request then begins where the indented block shows a "$", or at the rule above that block.
 */
function startAboveCommand(rows: Rows, mark: number): number | undefined {
  const top = rows.slice(0, mark + 1).findLastIndex((row) => /^[^\s╌]/u.test(row));
  if (DIALOG_RULE_RE.test(rows[top] ?? '')) return top + 1;
  const command = rows.findIndex((row, index) => index > top && index <= mark && COMMAND_RE.test(row));
  return command < 0 ? undefined : command;
}
