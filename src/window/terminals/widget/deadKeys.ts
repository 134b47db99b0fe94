import type { Terminal } from '@xterm/xterm';

/**
 * After a dead key or AltGr the widget leaves the next key to the browser, which makes a letter of the two. It would go
 * on waiting when an input method has made the letter, when two characters came of them, or when AltGr was only
 * touched, and the next key would be lost.
 */
export function waitForNoKey(terminal: Terminal, container: HTMLElement): void {
  let pressed = '';
  const stopWaiting = () => Reflect.set(Reflect.get(terminal, '_core'), '_unprocessedDeadKey', false);
  container.addEventListener('input', stopWaiting);
  container.addEventListener('keydown', ({ key }) => (pressed = key), { capture: true });
  container.addEventListener('keyup', ({ key }) => key === 'AltGraph' && pressed === key && stopWaiting());
}
