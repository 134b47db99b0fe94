import type { SearchAddon } from '@xterm/addon-search';
import type { ITerminalAddon, Terminal } from '@xterm/xterm';

/** When the size has changed, agents draw their screen anew, on a busy machine seconds later. */
const REDRAW_MS = 3000;
const LOOK_AGAIN_MS = 50;

interface Match {
  query: string;
  /** Where it ended. */
  x: number;
  y: number;
}

/** Finds text in a terminal. The match stays selected when the search is over, until the user presses anything. */
export class TerminalSearch implements ITerminalAddon {
  private terminal: Terminal | undefined;
  private kept: Match | undefined;
  private resizedAt = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly addon: SearchAddon,
    private readonly container: HTMLElement,
  ) {}

  activate(terminal: Terminal): void {
    this.terminal = terminal;
    terminal.loadAddon(this.addon);
    terminal.onWriteParsed(() => {
      if (this.kept && performance.now() - this.resizedAt < REDRAW_MS) {
        this.timer ??= setTimeout(() => this.selectKept(), LOOK_AGAIN_MS);
      }
    });
    for (const press of ['keydown', 'mousedown']) this.container.addEventListener(press, this.forget, true);
  }

  dispose(): void {
    this.forget();
  }

  findNext(query: string): void {
    if (query) this.addon.findNext(query);
  }

  keepMatch(query: string): void {
    const end = this.terminal?.getSelectionPosition()?.end;
    this.kept = query && end ? { query, ...end } : undefined;
  }

  /** The widget drops its selection when it has more or fewer rows. */
  noteResized(): void {
    this.resizedAt = performance.now();
    this.selectKept();
  }

  private selectKept(): void {
    this.timer = undefined;
    const { terminal, kept } = this;
    if (!terminal || !kept || isSame(terminal.getSelection(), kept.query)) return;
    // The search goes up from what is selected, and begins anew at the bottom.
    terminal.select(kept.x, kept.y, 1);
    this.addon.findPrevious(kept.query);
  }

  private readonly forget = (): void => {
    this.kept = undefined;
  };
}

const isSame = (found: string, query: string) => found.toLowerCase() === query.toLowerCase();
