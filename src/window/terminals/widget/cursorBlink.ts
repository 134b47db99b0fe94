import type { ITerminalAddon, Terminal } from '@xterm/xterm';

const HALF_PERIOD_MS = 500;
/** Each blink has the whole window drawn again. As in other text fields, a cursor that has stood for long just shows. */
const BLINKS = 10;

/** Lets the cursor blink while the terminal has the keyboard: the stylesheet hides it under `cursor-off`. */
export class CursorBlink implements ITerminalAddon {
  private timer: ReturnType<typeof setInterval> | undefined;
  /** Since the last change of the blinking; only while the timer runs. */
  private hasMoved = false;

  constructor(private readonly container: HTMLElement) {}

  activate(terminal: Terminal): void {
    const { container } = this;
    container.addEventListener('focusin', () => this.start(terminal));
    container.addEventListener('focusout', () => this.stop());
    // What moves stays in sight. A flood of output moves it thousands of times a second.
    terminal.onCursorMove(() => {
      if (this.hasMoved || document.activeElement !== terminal.textarea) return;
      if (this.timer === undefined) this.start(terminal);
      container.classList.remove('cursor-off');
      this.hasMoved = true;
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
      if (hasKeyboard && this.hasMoved) {
        this.hasMoved = false;
        changes = 2 * BLINKS;
      } else if (hasKeyboard && changes > 0) {
        this.container.classList.toggle('cursor-off');
        changes -= 1;
      } else {
        this.stop();
      }
    }, HALF_PERIOD_MS);
  }

  private stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.hasMoved = false;
    this.container.classList.remove('cursor-off');
  }
}
