import type { SearchAddon } from '@xterm/addon-search';
import type { ITerminalAddon, Terminal } from '@xterm/xterm';

/** When the bar goes the terminal grows, and agents draw their screen anew, on a busy machine seconds later. */
const REDRAW_MS = 3000;
const LOOK_AGAIN_MS = 50;

interface Match {
  query: string;
  /** Where it ended. */
  x: number;
  y: number;
}

/** Finds text in a terminal. The match stays selected when the search is over. */
export class TerminalSearch implements ITerminalAddon {
  private terminal: Terminal | undefined;
  private kept: Match | undefined;
  private keeping: ReturnType<typeof setTimeout> | undefined;
  private nextLook: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly addon: SearchAddon,
    private readonly container: HTMLElement,
  ) {}

  activate(terminal: Terminal): void {
    this.terminal = terminal;
    terminal.loadAddon(this.addon);
    terminal.onWriteParsed(() => {
      if (this.kept) this.nextLook ??= setTimeout(() => this.selectKept(), LOOK_AGAIN_MS);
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
    this.forget();
    const end = this.terminal?.getSelectionPosition()?.end;
    if (!query || !end) return;
    this.kept = { query, ...end };
    this.keeping = setTimeout(this.forget, REDRAW_MS);
  }

  /** Selects the match again: the widget drops its selection when it has more or fewer rows. */
  selectKept(): void {
    this.nextLook = undefined;
    const { terminal, kept } = this;
    if (!terminal || !kept || isSame(terminal.getSelection(), kept.query)) return;
    // The search goes up from what is selected, and begins anew at the bottom.
    terminal.select(kept.x, kept.y, 1);
    this.addon.findPrevious(kept.query);
  }

  private readonly forget = (): void => {
    this.kept = undefined;
    clearTimeout(this.keeping);
  };
}

const isSame = (found: string, query: string) => found.toLowerCase() === query.toLowerCase();
