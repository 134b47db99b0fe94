import type { Terminal } from '@xterm/xterm';
import { SHIFTED_KEY_BASE } from '../../../shared/keymap/keyNames';

declare global {
  interface Navigator {
    readonly keyboard?: { getLayoutMap(): Promise<KeyboardLayout> };
  }
}

/** What each key types alone, by its place. */
type KeyboardLayout = ReadonlyMap<string, string>;

type PressedKey = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>;

/** What macOS' own terminal sends for Option with an arrow, or with the key that deletes forwards. */
const WORD_KEYS: Readonly<Record<string, string>> = {
  ArrowLeft: '\x1bb',
  ArrowRight: '\x1bf',
  Delete: '\x1bd',
};

/** On a Mac, Option is Meta in a terminal, but not for what cannot be typed or done without it. */
export class OptionKeys {
  private layout: KeyboardLayout = new Map();

  constructor(private readonly terminal: Terminal) {}

  /** Undefined for all keys that mean the same as anywhere else. */
  textOf(event: KeyboardEvent): string | undefined {
    // The user may have chosen another keyboard layout since the last time.
    if (event.key === 'Alt' && event.type === 'keydown') void this.learnLayout();
    if (!isWithOptionOnly(event)) return undefined;
    // A program that fills the screen has its own use for the arrows.
    const word = event.shiftKey || this.fillsScreen() ? undefined : WORD_KEYS[event.key];
    return word ?? (this.isMeta() && isBehindOption(event, this.layout) ? event.key : undefined);
  }

  /** Whether the browser is to make one letter of this key and the next. */
  composes(event: KeyboardEvent): boolean {
    return isWithOptionOnly(event) && this.isMeta() && isOnlyTilde(event, this.layout);
  }

  private async learnLayout(): Promise<void> {
    this.layout = (await navigator.keyboard?.getLayoutMap().catch(() => undefined)) ?? this.layout;
  }

  private isMeta(): boolean {
    return this.terminal.options.macOptionIsMeta === true;
  }

  private fillsScreen(): boolean {
    return this.terminal.buffer.active.type === 'alternate';
  }
}

function isWithOptionOnly({ altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return altKey && !ctrlKey && !metaKey;
}

/** Each behind its key. */
const POLISH_LETTERS = 'aą cć eę lł nń oó sś xź zż';

/**
 * Whether the key types something that it has only behind Option. American keyboards have nothing but ornaments there,
 * and some have nothing at all, so that "." stays ".".
 */
export function isBehindOption({ key, code, shiftKey }: PressedKey, layout: KeyboardLayout): boolean {
  // A Korean keyboard has its "`" there, and describes itself as an American one.
  if (key === '€' || key === '`') return true;
  const alone = layout.get(code) ?? '';
  if (/^[!-/:-@[-_{-~]$/.test(key)) return alone !== (shiftKey ? SHIFTED_KEY_BASE.get(key) : key);
  return /^[a-z]$/.test(alone) && POLISH_LETTERS.includes(alone + key.toLowerCase());
}

/** Whether this is the dead "~" of a keyboard that has no other. It is on N, or on a key without a letter. */
export function isOnlyTilde({ key, code }: PressedKey, layout: KeyboardLayout): boolean {
  const alone = layout.get(code);
  if (key !== 'Dead' || alone === undefined || /^[a-mo-z]$/.test(alone)) return false;
  const isAboveGrave = ['Backquote', 'IntlBackslash'].some((place) => layout.get(place) === '`');
  return !isAboveGrave && ![...layout.values()].includes('~');
}
