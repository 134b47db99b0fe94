import type { ITerminalAddon, Terminal } from '@xterm/xterm';

const HALF_PERIOD_MS = 500;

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
      if (this.timer !== undefined) this.start(terminal);
    });
  }

  dispose(): void {
    this.stop();
  }

  private start(terminal: Terminal): void {
    this.stop();
    this.timer = setInterval(() => {
      // An element that is taken out of the page loses the keyboard without an event.
      if (document.activeElement === terminal.textarea) this.container.classList.toggle('cursor-off');
      else this.stop();
    }, HALF_PERIOD_MS);
  }

  private stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.container.classList.remove('cursor-off');
  }
}
