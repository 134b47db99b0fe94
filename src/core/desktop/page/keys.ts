import { overlayTakesKey } from './overlay';
import type { KeyRule, KeyStroke, LayerCommands, Post } from './types';

/**
 * The page sees each key first. What it does not take may be a menu item's; what is left of the browser's own
 * shortcuts (tabs, history, printing …) is swallowed, since an application window has no use for them.
 */
export function guardKeys(post: Post): Pick<LayerCommands, 'setKeys' | 'letNextKeyThrough'> {
  let rules: KeyRule[] = [];
  let letThrough = false;
  let altAlone = false;

  const afterPage = (event: KeyboardEvent) => {
    if (event.defaultPrevented) return;
    const rule = rules.find((candidate) => isStroke(event, candidate));
    if (rule) post({ command: rule.command });
    if (rule || isBrowserShortcut(event)) event.preventDefault();
  };
  const beforePage = (event: KeyboardEvent) => {
    altAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey;
    if (letThrough || overlayTakesKey(event)) {
      letThrough = false;
      event.stopImmediatePropagation();
      return;
    }
    // Added anew for each key, it is the last of all listeners.
    window.removeEventListener('keydown', afterPage);
    window.addEventListener('keydown', afterPage, { once: true });
  };
  const onKeyUp = (event: KeyboardEvent) => {
    if (event.key !== 'Alt' || !altAlone) return;
    altAlone = false;
    event.preventDefault();
    post({ menuAsked: true });
  };
  const forgetAlt = () => {
    altAlone = false;
  };
  const listen = () => {
    window.addEventListener('keydown', beforePage, true);
    window.addEventListener('keyup', onKeyUp, true);
    window.addEventListener('mousedown', forgetAlt, true);
    window.addEventListener('blur', forgetAlt);
  };
  listen();
  // A page that is written anew by `document.open()` loses all listeners.
  new MutationObserver(listen).observe(document, { childList: true });

  return {
    setKeys(keys) {
      rules = keys;
    },
    letNextKeyThrough() {
      letThrough = true;
    },
  };
}

export function isStroke(event: PressedKey, stroke: KeyStroke): boolean {
  // On American keyboards "+" is above "="; on others it has a key of its own, or is above a digit.
  const isPlus = event.key === '+' && stroke.key === '=';
  return (
    event.ctrlKey === stroke.ctrl &&
    event.altKey === stroke.alt &&
    event.metaKey === stroke.meta &&
    (isPlus || event.shiftKey === stroke.shift) &&
    (isPlus || event.key.toLowerCase() === stroke.key || latinKey(event) === stroke.key)
  );
}

/** With Shift, or on a keyboard of another script, the key's place tells which letter or digit is meant. */
function latinKey({ key, code }: PressedKey): string | undefined {
  if (/^[a-z\d]$/i.test(key)) return;
  return /^(?:Key|Digit)(.)$/.exec(code)?.[1]?.toLowerCase();
}

type PressedKey = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'getModifierState'
>;

export function isBrowserShortcut(event: PressedKey, isMac = isOnMac()): boolean {
  const { key, ctrlKey, altKey, shiftKey, metaKey } = event;
  if (/^F\d+$/.test(key) || key.startsWith('Browser') || key === 'Alt') return true;
  if (key === 'Escape') return shiftKey;
  if (event.getModifierState('AltGraph')) return false;
  if (isMac && !metaKey) {
    // Control and Option type and edit there.
    return ctrlKey && key === 'Tab';
  }
  if (isMac && !ctrlKey && !altKey && !shiftKey && WINDOW_KEYS.has(key.toLowerCase())) return false;
  // Alone, Alt opens the browser's menu or walks through its history.
  if (altKey && !ctrlKey && !metaKey) return true;
  if (!ctrlKey && !metaKey) return false;
  const letter = latinKey(event) ?? key.toLowerCase();
  // With Shift, "c" copies in terminals. Where nothing is selected, the browser would open its inspector.
  return (letter === 'c' && shiftKey) || !EDITING_KEYS.has(letter);
}

export const isOnMac = () => navigator.platform.startsWith('Mac');

/** With Command: quit, close, minimise and hide, which the browser does well. */
const WINDOW_KEYS = new Set(['q', 'w', 'm', 'h']);

const EDITING_KEYS = new Set([
  ...['a', 'c', 'v', 'x', 'y', 'z', 'b', 'i', 'u'],
  ...['arrowleft', 'arrowright', 'arrowup', 'arrowdown', 'home', 'end', 'pageup', 'pagedown'],
  ...['backspace', 'delete', 'insert', 'enter', 'control', 'shift', 'meta', 'alt', 'dead', 'process'],
]);
