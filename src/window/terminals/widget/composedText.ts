import type { Terminal } from '@xterm/xterm';

/**
 * The widget takes a character from its key. What the browser or an input method makes of several keys comes later, and
 * the widget, which looks for it after a pause, would miss it, send it twice, or lose the next key.
 */
export function takeComposedText(terminal: Terminal, container: HTMLElement): void {
  const core = Reflect.get(terminal, '_core');
  const isOnLinux = navigator.platform.startsWith('Linux');
  let pressed = '';
  /** While it waits, the widget leaves the next key to the browser. */
  const wait = (isWaiting: boolean) => Reflect.set(core, '_unprocessedDeadKey', isWaiting);

  const onKeyDown = (event: KeyboardEvent) => {
    pressed = event.key;
    // Nothing is seen of a compose key there: the next key is an "e", of which the browser makes "é".
    if (isOnLinux) wait(isCharacter(event));
  };
  const onKeyPress = (event: KeyboardEvent) => {
    // The widget has sent the character.
    event.preventDefault();
    // Right after a dead key, Enter types the accent and nothing else.
    if (pressed === 'Process' && event.code.endsWith('Enter') && event.key !== 'Enter') terminal.input('\r');
  };
  const onCompositionStart = () => {
    // Text that was selected with the mouse stands in the field, and the word takes its place.
    core._compositionHelper._compositionPosition.start = terminal.textarea?.selectionStart;
  };
  const onBeforeInput = (event: InputEvent) => {
    const { inputType, isComposing, data } = event;
    // The widget sends what follows a composed word together with it.
    if (inputType !== 'insertText' || isComposing || !data || core._compositionHelper._isSendingComposition)
      return;
    event.preventDefault();
    wait(false);
    terminal.input(data);
  };
  const onInput = () => {
    wait(false);
    // An Enter may come before the pause is over.
    core._compositionHelper._compositionPosition.end = terminal.textarea?.value.length;
  };
  const onKeyUp = ({ key }: KeyboardEvent) => {
    if (key === 'AltGraph' && pressed === key) wait(false);
  };
  container.addEventListener('keydown', onKeyDown, { capture: true });
  container.addEventListener('keypress', onKeyPress);
  container.addEventListener('compositionstart', onCompositionStart);
  container.addEventListener('beforeinput', onBeforeInput);
  container.addEventListener('input', onInput);
  container.addEventListener('keyup', onKeyUp);
}

function isCharacter({ key, ctrlKey, altKey, metaKey, isComposing }: KeyboardEvent): boolean {
  return key.length === 1 && !ctrlKey && !altKey && !metaKey && !isComposing;
}
