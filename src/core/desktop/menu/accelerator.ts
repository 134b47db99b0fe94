import type { KeyStroke } from '../page/types';

/** The stroke that an accelerator such as "Control+Shift+N" means. */
export function parseAccelerator(text: string): KeyStroke | undefined {
  const parts = text.split('+').filter(Boolean);
  const name = parts.pop();
  if (!name) return;
  const has = (...modifiers: string[]) => parts.some((part) => modifiers.includes(part));
  return {
    key: (KEY_NAMES[name] ?? name).toLowerCase(),
    ctrl: has('Control', 'Ctrl'),
    alt: has('Alt', 'Option'),
    shift: has('Shift'),
    meta: has('Command', 'Cmd', 'Super', 'Meta'),
  };
}

export function showAccelerator(text: string): string {
  return text.replace('Control', 'Ctrl').replace('Command', 'Cmd');
}

/** Names of accelerators that differ from those of the page's key events. */
const KEY_NAMES: Record<string, string> = {
  Space: ' ',
  Return: 'Enter',
  Esc: 'Escape',
  Up: 'ArrowUp',
  Down: 'ArrowDown',
  Left: 'ArrowLeft',
  Right: 'ArrowRight',
  Plus: '+',
};
