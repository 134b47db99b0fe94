import type { ITerminalAddon, Terminal } from '@xterm/xterm';

const HALF_PERIOD_MS = 500;
/** Each blink has the whole window drawn again. As in other text fields, a cursor that has stood for long just shows. */
const BLINKS = 10;

/** Lets the cursor blink while the terminal has the keyboard: the stylesheet hides it under `cursor-off`. */
export class CursorBlink implements ITerminalAddon {
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly container: HTMLElement) {}

  activate(terminal: Terminal): void {
    const { container } = this;
    container.addEventListener('focusin', () => this.start(terminal));
    container.addEventListener('focusout', () => this.stop());
    // What moves stays in sight.
    terminal.onCursorMove(() => {
      if (document.activeElement === terminal.textarea) this.start(terminal);
    });
  }

  dispose(): void {
    this.stop();
  }

  private start(terminal: Terminal): void {
    this.stop();
    let changes = 2 * BLINKS;
    this.timer = setInterval(() => {
      // An element that is taken out of the page loses the keyboard without an event.
      const hasKeyboard = document.activeElement === terminal.textarea;
      if (hasKeyboard && changes > 0) this.container.classList.toggle('cursor-off');
      else this.stop();
      changes -= 1;
    }, HALF_PERIOD_MS);
  }

  private stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.container.classList.remove('cursor-off');
  }
}
