import type { PermissionDecision } from '../../../../shared/terminals/records';
import { rowsBelowInputBox } from '../screen/inputFrame';

/** A question on the screen whose answer keys are known. */
export interface PermissionPrompt {
  /** "cursor" is a menu without numbers: its keys go only one step, see `detectCursorPrompt`. */
  kind: 'menu' | 'cursor' | 'yn';
  question: string;
  /** The exact characters to write into the terminal. */
  approveKeys: string;
  denyKeys: string;
  /** The row on which the cursor of a menu without numbers stands. */
  marked?: string;
}

export function detectPermissionPrompt(rows: readonly string[]): PermissionPrompt | undefined {
  const dialog = rowsBelowInputBox(rows);
  return detectMenuPrompt(dialog) ?? detectCursorPrompt(dialog) ?? detectYesNoPrompt(dialog);
}

export function permissionKeys(prompt: PermissionPrompt, decision: PermissionDecision): string {
  return decision === 'approve' ? prompt.approveKeys : prompt.denyKeys;
}

const ENTER = '\r';
const ESCAPE = '\x1b';
const CURSOR_UP = '\x1b[A';
const CURSOR_DOWN = '\x1b[B';

const MAX_MENU_SPAN = 16;
const MAX_QUESTION_DISTANCE = 12;

const OPTION_RE = /^\s*(?:([❯›>▶→])\s*)?(\d)\.\s+(\S|\S.*\S)\s*$/u;
const AFFIRMATIVE_RE = /^(?:yes|allow|approve|proceed)\b/i;
const NEGATIVE_RE = /^(?:no|deny|reject|cancel)\b/i;
const HOTKEY_HINT_RE = /\((y|n|a|esc|enter)\)\s*$/i;
const SEPARATOR_RE = /^[\s─━╌╍═—–_|│┃-]+$/u;
const YN_RE = /[[(]\s*(?:y|yes)\s*\/\s*(?:n|no)\s*[\])]\s*[:?]?\s*$/i;
/** An agent's input box with nothing typed, or with a placeholder. */
export const IDLE_COMPOSER_RE =
  /^\s*[❯›>](?:\s*$|\s+(?:Ask Codex\b|Try\s+"|Auto mode\b|Type a message\b|Send a message\b))/iu;
const ARROW_HINT_RE = /↑\/↓\s+(?:to\s+)?navigate/iu;
const ESCAPE_HINT_RE = /\besc(?:ape)?\b.*\b(?:cancel|decline)\b/i;
const ELISION_RE = /^\[… \d+ lines\]/u;

interface MenuOption {
  index: number;
  text: string;
  marked: boolean;
}

/** A numbered menu that begins with a Yes. The lowest one on the screen counts. */
export function detectMenuPrompt(rows: readonly string[]): PermissionPrompt | undefined {
  for (let row = rows.length - 1; row >= 0; row--) {
    const prompt = menuPromptAt(rows, row);
    if (prompt) return prompt;
  }
  return undefined;
}

function menuPromptAt(rows: readonly string[], firstRow: number): PermissionPrompt | undefined {
  const first = readOption(rows[firstRow]);
  if (first?.index !== 1 || !AFFIRMATIVE_RE.test(first.text)) return undefined;
  const { options, lastRow } = collectOptions(rows, firstRow, first);
  const below = rows.slice(lastRow + 1);
  const selected = options.find((option) => option.marked);
  if (!selected || below.some((row) => IDLE_COMPOSER_RE.test(row))) return undefined;

  const isArrowMenu = below.some((row) => ARROW_HINT_RE.test(row));
  const keysFor = (option: MenuOption) =>
    isArrowMenu ? moveCursor(option.index - selected.index) + ENTER : keysForOption(option);
  const negative = options.find((option) => NEGATIVE_RE.test(option.text));
  const denyKeys = negative ? keysFor(negative) : keysForHiddenNo(options, below);
  if (!denyKeys) return undefined;
  return { kind: 'menu', question: findQuestion(rows, firstRow), approveKeys: keysFor(first), denyKeys };
}

function readOption(row = ''): MenuOption | undefined {
  const [, mark, index, text] = OPTION_RE.exec(row) ?? [];
  return text === undefined ? undefined : { index: Number(index), text, marked: mark !== undefined };
}

function collectOptions(rows: readonly string[], firstRow: number, first: MenuOption) {
  const options = [first];
  let lastRow = firstRow;
  for (let row = firstRow + 1; row <= firstRow + MAX_MENU_SPAN; row++) {
    const option = readOption(rows[row]);
    if (!option) continue;
    if (option.index !== options.length + 1) break;
    options.push(option);
    lastRow = row;
  }
  return { options, lastRow };
}

/** A low pane cuts the menu off above its No: then every option drawn is a Yes, and Escape still denies. */
function keysForHiddenNo(options: readonly MenuOption[], below: readonly string[]): string | undefined {
  const isCutOff = options.every((option) => AFFIRMATIVE_RE.test(option.text));
  return isCutOff && ESCAPE_HINT_RE.test(below.join(' ')) ? ESCAPE : undefined;
}

function moveCursor(offset: number): string {
  return (offset < 0 ? CURSOR_UP : CURSOR_DOWN).repeat(Math.abs(offset));
}

export function keysForOption(option: MenuOption): string {
  const hint = HOTKEY_HINT_RE.exec(option.text)?.[1];
  return hint ? hotkeyToKeys(hint) : String(option.index);
}

export function hotkeyToKeys(hint: string): string {
  const word = hint.toLowerCase();
  if (word === 'esc') return ESCAPE;
  return word === 'enter' ? ENTER : word;
}

/** The nearest row above the options that asks, else the nearest row that says anything. */
export function findQuestion(rows: readonly string[], firstOptionRow: number): string {
  let nearest: string | undefined;
  let distance = isBelowCommand(rows, firstOptionRow) ? firstOptionRow : MAX_QUESTION_DISTANCE;
  for (let row = firstOptionRow - 1; row >= Math.max(0, firstOptionRow - distance); row--) {
    const text = (rows[row] ?? '').trim();
    if (text === '' || SEPARATOR_RE.test(text)) continue;
    if (ELISION_RE.test(text)) {
      distance = firstOptionRow;
      continue;
    }
    if (text.endsWith('?') && !text.startsWith('Reason: ')) return unwrapped(rows, row);
    nearest ??= text;
  }
  return nearest ?? 'Permission requested';
}

/** Codex asks above the command, however many rows that takes. */
function isBelowCommand(rows: readonly string[], firstOptionRow: number): boolean {
  const above = rows.slice(0, firstOptionRow);
  const command = above.findLastIndex((row) => /^\s+\$ /.test(row));
  return command >= 0 && above.slice(command).every((row) => /^(?:\s|$)/.test(row));
}

/** The sentence that ends in this row: a narrow pane breaks it between words, or before the name of a file. */
function unwrapped(rows: readonly string[], lastRow: number): string {
  const [text, above] = [rows[lastRow]?.trim() ?? '', rows[lastRow - 1]?.trim() ?? ''];
  const goesOn = /^(?:\p{Ll}|\S*[./]\S*$)/u.test(text) && /^\p{L}.*[^.?!:]$/u.test(above);
  return goesOn ? `${unwrapped(rows, lastRow - 1)} ${text}` : text;
}

const CURSOR_ROW_RE = /^(\s*[❯›▶→]\s+)(\S.*)$/u;

/**
 * A menu of Yes and No without numbers. Only its cursor picks an option, and Enter on the wrong one does harm:
 * the keys move the cursor by one, since a row may be the rest of a wrapped option, and are
 * Enter alone once the screen shows it on the option.
 */
export function detectCursorPrompt(rows: readonly string[]): PermissionPrompt | undefined {
  const menu = findCursorMenu(rows);
  if (!menu) return undefined;
  const keysFor = (option: number) => moveCursor(Math.sign(option - menu.marked)) || ENTER;
  return {
    kind: 'cursor',
    question: findQuestion(rows, menu.row),
    approveKeys: keysFor(menu.yes),
    denyKeys: keysFor(menu.no),
    marked: menu.lines[menu.marked],
  };
}

/** `marked`, `yes` and `no` are places in `lines`, which begin in `row`. */
interface CursorMenu {
  row: number;
  lines: string[];
  marked: number;
  yes: number;
  no: number;
}

export function findCursorMenu(rows: readonly string[]): CursorMenu | undefined {
  for (let row = rows.length - 1; row >= 0; row--) {
    const [, margin, marked] = CURSOR_ROW_RE.exec(rows[row] ?? '') ?? [];
    if (margin === undefined || marked === undefined) continue;
    const above = alignedOptions(rows.slice(0, row).reverse(), margin.length).reverse();
    const options = [...above, marked, ...alignedOptions(rows.slice(row + 1), margin.length)];
    const below = rows.slice(row + options.length - above.length);
    const yes = findOption(options, AFFIRMATIVE_RE);
    const no = findOption(options, NEGATIVE_RE);
    if (yes < 0 || no < 0 || !ESCAPE_HINT_RE.test(below.join(' '))) continue;
    if (below.some((text) => IDLE_COMPOSER_RE.test(text))) continue;
    return { row: row - above.length, lines: options, marked: above.length, yes, no };
  }
  return undefined;
}

/** The rest of a wrapped option may begin with such a word too, but not with a capital. */
function findOption(rows: readonly string[], word: RegExp): number {
  const capital = rows.findIndex((text) => word.test(text) && /^\p{Lu}/u.test(text));
  return capital < 0 ? rows.findIndex((text) => word.test(text)) : capital;
}

/** The options that follow directly, their text in the same column as the marked one's. */
function alignedOptions(rows: readonly string[], column: number): string[] {
  const end = rows.findIndex((row) => row.search(/\S/) !== column);
  return rows.slice(0, end < 0 ? rows.length : end).map((row) => row.trim());
}

export function detectYesNoPrompt(rows: readonly string[]): PermissionPrompt | undefined {
  const question = rows.findLast((row) => row.trim() !== '')?.trim();
  if (!question || !YN_RE.test(question)) return undefined;
  return { kind: 'yn', question, approveKeys: `y${ENTER}`, denyKeys: `n${ENTER}` };
}
