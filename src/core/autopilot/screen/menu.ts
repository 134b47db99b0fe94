import { detectYesNoPrompt, findCursorMenu } from '../../terminals/monitor/prompts/screenPrompts';
import { endOfInputBox } from '../../terminals/monitor/screen/inputFrame';
import { contentRows, type Rows } from './excerpts';

export interface MenuOption {
  /** Nothing in a menu without numbers. */
  number?: number;
  /** Whether the cursor stands on it. */
  marked: boolean;
  /** Its first row without cursor and number. */
  label: string;
  /** With the rows that go on with it or describe it. */
  text: string;
  row: number;
  /** The first row that is no longer its own. */
  end: number;
}

export interface Menu {
  options: MenuOption[];
  row: number;
  end: number;
  /** What an approval picks. */
  yes: MenuOption | undefined;
}

export const DIALOG_RULE_RE = /^\s*[─━═]{10,}\s*$/u;

const OPTION_RE = /^(\s*(?:([❯›>▶→])\s*)?(\d+)\.\s+)(\S.*)$/u;
const PERMANENT_ALLOW_RE =
  /\b(?:always\s+allow|allow\b.*\balways|don['’]?t\s+ask\s+again|allow\s+all\s+edits|for\s+this\s+session|remember\s+for|auto\s+mode|accept\s+edits)\b/i;
const MAX_OPTION_ROWS = 16;
const MAX_FOOTER_ROWS = 3;

/**
 * Where Claude Code 2.1.358 changes what it asks about. "/status" and "/usage" lead there, too. Unless it fills the screen,
 * its input box stands below them while it works, and settings that were closed stay in sight above what came next.
 */
export function showsSettings(rows: Rows): boolean {
  const isHead = (row: string, at: number) =>
    /^\s*(?:Settings|Permissions) {2}\S/.test(row) && /^[▔─]/u.test(rows[at - 1] ?? '');
  const head = rows.findLastIndex(isHead);
  const atLeftEdge = rows.slice(head).map((row) => row.charAt(0).trim());
  return head >= 0 && /^(?:─❯|$)/u.test(atLeftEdge.join(''));
}

/** The lowest menu that holds the cursor. A numbered list in the agent's text is none. */
export function findMenu(rows: Rows): Menu | undefined {
  const [numbered, plain] = [numberedMenu(rows), plainMenu(rows)];
  const menu = plain && plain.row > (numbered?.row ?? -1) ? plain : numbered;
  const isOpen = menu && menu.row >= endOfInputBox(rows) && !isLeftBehind(rows.slice(menu.end));
  return isOpen ? menu : undefined;
}

/** Whether the agent would stop asking after this choice. */
export function allowsForGood({ text }: MenuOption): boolean {
  return PERMANENT_ALLOW_RE.test(text);
}

/** The option that begins in this row, if it has a number; with the rows indented below its label. */
export function numberedOption(rows: Rows, row: number): MenuOption | undefined {
  const [, margin, mark, number, label] = OPTION_RE.exec(rows[row] ?? '') ?? [];
  if (margin === undefined || label === undefined) return undefined;
  let end = row + 1;
  while ((rows[end] ?? '').search(/\S/) >= margin.length) end++;
  const text = [label, ...rows.slice(row + 1, end).map((rest) => rest.trim())].join(' ');
  return { number: Number(number), marked: mark !== undefined, label, text, row, end };
}

function numberedMenu(rows: Rows): Menu | undefined {
  for (let row = rows.length - 1; row >= 0; row--) {
    const first = numberedOption(rows, row);
    if (first?.number !== 1) continue;
    const options = runFrom(rows, first);
    if (options.some((option) => option.marked)) {
      return { options, row, end: (options.at(-1) ?? first).end, yes: first };
    }
  }
  return undefined;
}

function runFrom(rows: Rows, first: MenuOption): MenuOption[] {
  const options = [first];
  let last = first;
  for (let row = first.end; row < last.end + MAX_OPTION_ROWS; row++) {
    const option = numberedOption(rows, row);
    if (!option) continue;
    if (option.number !== options.length + 1) break;
    options.push(option);
    last = option;
    row = option.end - 1;
  }
  return options;
}

/** Without numbers only its small first letter tells the rest of a wrapped option from the next one. */
function plainMenu(rows: Rows): Menu | undefined {
  const menu = findCursorMenu(rows);
  if (!menu) return undefined;
  const options: MenuOption[] = [];
  for (const [index, label] of menu.lines.entries()) {
    const [last, row] = [options.at(-1), menu.row + index];
    const beginsOne = [menu.marked, menu.yes, menu.no].includes(index) || /^\p{Lu}/u.test(label);
    if (last && !beginsOne) Object.assign(last, { text: `${last.text} ${label}`, end: row + 1 });
    else options.push({ marked: index === menu.marked, label, text: label, row, end: row + 1 });
  }
  const yes = options.find((option) => option.row === menu.row + menu.yes);
  return { options, row: menu.row, end: menu.row + menu.lines.length, yes };
}

/** A prompt that began with "1." looks like a menu, and must not hide a request that came after it. */
function isLeftBehind(below: Rows): boolean {
  const rows = contentRows(below);
  return (
    detectYesNoPrompt(rows) !== undefined ||
    rows.some((row) => /^[●•⏺]\s/u.test(row)) ||
    rows.slice(0, -MAX_FOOTER_ROWS - 1).some((row) => DIALOG_RULE_RE.test(row))
  );
}
