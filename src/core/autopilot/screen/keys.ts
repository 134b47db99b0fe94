import { rowsBelowInputBox } from '../../terminals/monitor/screen/inputFrame';
import { type Rows, trimRows } from './excerpts';
import { allowsForGood, findMenu, type MenuOption, numberedOption } from './menu';

const NAMED_KEYS = new Map([
  ['Enter', '\r'],
  ['Escape', '\x1b'],
  ['Tab', '\t'],
  ['Shift+Tab', '\x1b[Z'],
  ['ArrowUp', '\x1b[A'],
  ['ArrowDown', '\x1b[B'],
  ['ArrowLeft', '\x1b[D'],
  ['ArrowRight', '\x1b[C'],
  ['Space', ' '],
  ['Backspace', '\x7f'],
  ['Home', '\x1b[H'],
  ['End', '\x1b[F'],
  ['PageUp', '\x1b[5~'],
  ['PageDown', '\x1b[6~'],
  ['Alt+Enter', '\x1b\r'],
  ['Ctrl+J', '\n'],
  ...[...'yn123456789'].map((key) => [key, key] as const),
]);

/** The names that a model is offered. */
export const ALLOWED_TERMINAL_KEYS: readonly string[] = [...NAMED_KEYS.keys()];

/** With the short names that models use all the same. */
export const KEY_TOKEN_MAP: ReadonlyMap<string, string> = new Map([
  ...NAMED_KEYS,
  ['Esc', '\x1b'],
  ['Up', '\x1b[A'],
  ['Down', '\x1b[B'],
  ['Right', '\x1b[C'],
  ['Left', '\x1b[D'],
]);

const MAX_KEYS = 12;
const MENU_ROWS = 25;

const ONE_TIME_YES_RE = /^(?:yes\b|allow\b(?!.*always)|proceed\b|trust\b)/i;
const YES_RE = /^(?:yes|allow|always|proceed|trust)\b/i;
const DENY_OPTION_RE =
  /\b(?:no|deny|reject|decline|cancel|abort|don['’]?t\s+allow|do\s+not\s+allow|skip|exit|quit)\b|拒絕|取消|不要|不同意/i;
const PROMPT_CUE_RE = /\b(?:do you want to proceed|allow|approve|esc to cancel)\b|\[y\/n\]|\(y\/n\)/i;

export type ResolvedKeys = { ok: true; tokens: string[]; seqs: string[] } | { ok: false; error: string };

export function resolveKeyTokens(keys: unknown): ResolvedKeys {
  if (!Array.isArray(keys) || keys.length < 1 || keys.length > MAX_KEYS) {
    return { ok: false, error: `keys must be an array of 1 to ${MAX_KEYS} key names.` };
  }
  const tokens = keys.map((key) => (typeof key === 'string' ? key.trim() : ''));
  const unknown = tokens.find((token) => !KEY_TOKEN_MAP.has(token));
  if (unknown !== undefined) {
    return {
      ok: false,
      error: `Unsupported key "${unknown}". Allowed keys: ${ALLOWED_TERMINAL_KEYS.join(', ')}`,
    };
  }
  return { ok: true, tokens, seqs: tokens.flatMap((token) => KEY_TOKEN_MAP.get(token) ?? []) };
}

/** Whether one of the keys can say yes to a request. */
export function hasAffirmativeKey(tokens: readonly string[]): boolean {
  return tokens.some((token) => isEnter(token) || /^(?:Shift\+Tab|y|[1-9])$/.test(token));
}

/** A menu may take a line break for Enter. */
export function isEnter(token: string): boolean {
  return ['Enter', 'Alt+Enter', 'Ctrl+J'].includes(token);
}

/** A yes for good, also where the menu offers no other. */
export function wouldSelectPermanentAllow(rows: Rows, tokens: readonly string[]): boolean {
  const options = optionsOf(rows);
  const offersOnce = options.some((option) => ONE_TIME_YES_RE.test(option.label) && !allowsForGood(option));
  const picked = entersBlindly(tokens, options) ? options : pickedBy(tokens, options);
  const yes = tokens.includes('y') ? options.slice(0, 1) : [];
  return [...picked, ...yes].some(
    (option) => allowsForGood(option) && (offersOnce || YES_RE.test(option.label)),
  );
}

/** Enter after keys whose effect differs from tool to tool: jumps, and arrows past the end, where some menus wrap. */
function entersBlindly(tokens: readonly string[], options: readonly MenuOption[]): boolean {
  let cursor = markedIndex(options);
  return tokens.slice(0, Math.max(0, tokens.findLastIndex(isEnter))).some((token) => {
    if (/^(?:Arrow)?Down$/.test(token)) cursor += 1;
    if (/^(?:Arrow)?Up$/.test(token)) cursor -= 1;
    return !options[cursor] || /^(?:Tab|Home|End|Page\w+|(?:Arrow)?(?:Left|Right))$/.test(token);
  });
}

export function wouldSelectDeny(rows: Rows, tokens: readonly string[]): boolean {
  const options = optionsOf(rows);
  const bottom = trimRows(rowsBelowInputBox(rows)).slice(-MENU_ROWS);
  if (options.length === 0 && !PROMPT_CUE_RE.test(bottom.join('\n'))) return false;
  const escapes = (tokens.includes('Escape') || tokens.includes('Esc')) && !tokens.includes('Enter');
  // Only the label: what describes an option may well say "no server".
  const picksNo = pickedBy(tokens, options).some(({ label }) => DENY_OPTION_RE.test(label));
  return tokens.includes('n') || escapes || picksNo;
}

/** Where no cursor tells the menu, every numbered row near the bottom may be an option. */
function optionsOf(rows: Rows): MenuOption[] {
  const screen = trimRows(rowsBelowInputBox(rows));
  const bottom = screen.slice(-MENU_ROWS);
  return findMenu(screen)?.options ?? bottom.flatMap((_, row) => numberedOption(bottom, row) ?? []);
}

function pickedBy(tokens: readonly string[], options: readonly MenuOption[]): MenuOption[] {
  let cursor = markedIndex(options);
  return tokens.flatMap((token) => {
    if (token === 'ArrowDown' || token === 'Down') cursor = Math.min(options.length - 1, cursor + 1);
    if (token === 'ArrowUp' || token === 'Up') cursor = Math.max(0, cursor - 1);
    if (isEnter(token)) return options[cursor] ?? [];
    if (token === 'Shift+Tab') return options.filter(({ text }) => /shift\s*\+\s*tab/i.test(text));
    return options.find(({ number }) => String(number) === token) ?? [];
  });
}

function markedIndex(options: readonly MenuOption[]): number {
  return Math.max(
    0,
    options.findIndex((option) => option.marked),
  );
}
