import type { FitAddon } from '@xterm/addon-fit';
import type { SerializeAddon } from '@xterm/addon-serialize';
import type { Terminal } from '@xterm/xterm';
import { atMostLargestScreen, limitOutputToScreen } from '../../../shared/terminals/screenLimits';
import '@xterm/xterm/css/xterm.css';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import type { AgentType } from '../../../shared/terminals/records';
import { CursorBlink } from './cursorBlink';
import { loadTerminalFont, widgetLineHeight } from './fontMetrics';
import { loadedWidget } from './loadWidget';
import { handleProgramRequests } from './programRequests';
import { harmlessText, modesOff } from './savedText';
import { TerminalClipboard } from './terminalClipboard';
import { TerminalSearch } from './terminalSearch';
import { FIRST_OPTIONS, optionsOfSettings } from './widgetOptions';

export interface TermWrapCallbacks {
  /** Text that goes to the session as if it had been typed. */
  onData(data: string): void;
  onResize(cols: number, rows: number): void;
  onOscCwdChange(folder: string): void;
}

/** Programs draw nothing useful on a smaller screen, so the core refuses one. */
const LEAST_SIZE = { cols: 30, rows: 8 };
/** Smaller panes are on their way in or out. */
const LEAST_ROOM = { width: 120, height: 80 };
const LEAST_FONT_SIZE = 10;
const SAVED_SCROLLBACK = 1500;
/** They follow the user's own. */
const SHIPPED_FONTS = '"Noto Sans TC Variable", "Pelm Signs"';

/** One session's terminal widget, with the workbench's ways of typing, copying, fitting and saving. */
export class TermWrap {
  readonly terminal: Terminal;
  private readonly fitAddon: FitAddon;
  private readonly serializeAddon: SerializeAddon;
  private readonly search: TerminalSearch;
  private readonly clipboard: TerminalClipboard;
  private readonly resizeObserver = new ResizeObserver(() => this.fitAndSync());
  /** Font and lines as set by the user; a narrow pane shows them smaller. */
  private font = { fontFamily: 'monospace', fontSize: LEAST_FONT_SIZE, lineHeight: 1 };
  /** Ends the writes under way. */
  private readonly writing = new Set<() => void>();
  private disposed = false;

  constructor(
    private readonly container: HTMLElement,
    private readonly callbacks: TermWrapCallbacks,
    settings: JsonObject,
    agentType: AgentType,
  ) {
    const widget = loadedWidget();
    this.terminal = new widget.Terminal(FIRST_OPTIONS);
    this.fitAddon = new widget.FitAddon();
    this.serializeAddon = new widget.SerializeAddon();
    this.search = new TerminalSearch(new widget.SearchAddon(), container);
    for (const addon of [this.fitAddon, this.serializeAddon, this.search, new widget.Unicode11Addon()]) {
      this.terminal.loadAddon(addon);
    }
    this.terminal.unicode.activeVersion = '11';
    limitOutputToScreen(this.terminal);
    // The cursor stays unseen until the first focus, or until a program has been on the other screen.
    this.terminal.write('\x1b[?47h\x1b[?47l');
    followLinks(this.terminal, container);
    this.terminal.loadAddon(new CursorBlink(container));
    this.clipboard = new TerminalClipboard(this.terminal, container, agentType, callbacks.onData);
    handleProgramRequests(this.terminal, callbacks.onOscCwdChange);
    this.applyTerminalSettings({ ...DEFAULT_SETTINGS_JSON.terminal, ...settings });
    this.resizeObserver.observe(container);
    document.fonts.addEventListener('loadingdone', this.measureAnew);
  }

  /** Settles once the text is on the screen, so that no more arrives than can be shown. */
  write(data: string): Promise<void> {
    return new Promise((resolve) => {
      if (this.disposed) return resolve();
      const done = () => {
        this.writing.delete(done);
        resolve();
      };
      this.writing.add(done);
      this.terminal.write(data, done);
    });
  }

  get hasFocus(): boolean {
    return document.activeElement === this.terminal.textarea;
  }

  focus(): void {
    this.terminal.focus();
  }

  /** Fits the terminal into its pane and tells the session its size. */
  fitAndSync(): void {
    const { clientWidth: width, clientHeight: height } = this.container;
    if (this.disposed || width < LEAST_ROOM.width || height < LEAST_ROOM.height) return;
    // A terminal out of sight draws nothing: dozens of them would hold the window up at its start.
    if (!this.terminal.element) this.terminal.open(this.container);
    this.showFont(this.font.fontSize);
    let size = this.fitAddon.proposeDimensions();
    if (!size) return;
    const scale = Math.min(size.cols / LEAST_SIZE.cols, size.rows / LEAST_SIZE.rows);
    if (scale < 1) {
      this.showFont(Math.max(LEAST_FONT_SIZE, this.font.fontSize * scale));
      size = this.fitAddon.proposeDimensions() ?? size;
    }
    const { cols, rows } = atMostLargestScreen({
      cols: Math.max(size.cols, LEAST_SIZE.cols),
      rows: Math.max(size.rows, LEAST_SIZE.rows),
    });
    this.terminal.resize(cols, rows);
    // What was drawn out of sight was measured there, where every character has no width.
    this.terminal.refresh(0, rows - 1);
    this.search.selectKept();
    this.callbacks.onResize(cols, rows);
  }

  findNext(query: string): void {
    this.search.findNext(query);
  }

  /** The search is over, and the user may want to copy what was found. */
  keepMatch(query: string): void {
    this.search.keepMatch(query);
  }

  setAgentType(agentType: AgentType): void {
    this.clipboard.agentType = agentType;
  }

  applyTerminalSettings(settings: JsonObject): void {
    this.clipboard.applyKeyOptions(settings);
    const { fontFamily, fontSize, lineHeight, ...options } = optionsOfSettings(settings);
    Object.assign(this.terminal.options, options);
    if (fontSize) this.font.fontSize = fontSize;
    if (lineHeight) this.font.lineHeight = lineHeight;
    if (fontFamily) void this.adoptFont(fontFamily);
    this.fitAndSync();
  }

  /** The screen and the last lines before it, with their colours; empty when they cannot be read. */
  serializeState(): string {
    const scope = { scrollback: SAVED_SCROLLBACK, excludeModes: true, excludeAltBuffer: true };
    try {
      return this.serializeAddon.serialize(scope);
    } catch {
      return '';
    }
  }

  /**
   * Shows the text of an earlier life of the session; the new program begins on a line of its own. Below the cursor stand
   * only the remains of what one has drawn that had no time to clear them.
   */
  async restoreSerializedState(saved: string): Promise<void> {
    const text = harmlessText(saved);
    if (!text) return;
    await this.write(text);
    await this.resetModes();
    await this.write(this.terminal.buffer.active.cursorX > 0 ? '\r\n\x1b[J' : '\x1b[J');
  }

  /** Switches off what the program that ran here had switched on. */
  async resetModes(): Promise<void> {
    await this.write('');
    await this.write(modesOff(this.terminal.buffer.active.type === 'alternate'));
  }

  dispose(): void {
    this.disposed = true;
    this.resizeObserver.disconnect();
    document.fonts.removeEventListener('loadingdone', this.measureAnew);
    this.terminal.dispose();
    for (const done of this.writing) done();
  }

  /** The widget measures a font only once, so it gets the name when the font has been loaded. */
  private async adoptFont(fontFamily: string): Promise<void> {
    this.font.fontFamily = fontFamily;
    await loadTerminalFont(fontFamily);
    if (this.disposed || this.font.fontFamily !== fontFamily) return;
    this.terminal.options.fontFamily = `${fontFamily}, ${SHIPPED_FONTS}`;
    this.fitAndSync();
  }

  /**
   * The Chinese font comes in parts, each when one of its characters first shows. By then the widget has measured a
   * box in its place, and it forgets a width only when the list of fonts reads differently.
   */
  private readonly measureAnew = (): void => {
    const { fontFamily = '' } = this.terminal.options;
    this.terminal.options.fontFamily = fontFamily.endsWith(' ') ? fontFamily.trimEnd() : `${fontFamily} `;
  };

  private showFont(fontSize: number): void {
    const { fontFamily, lineHeight } = this.font;
    this.terminal.options.fontSize = fontSize;
    this.terminal.options.lineHeight = widgetLineHeight(fontFamily, fontSize, lineHeight);
  }
}

/** Addresses in the output, and words that programs have tied to one, open with a click. */
function followLinks(terminal: Terminal, container: HTMLElement): void {
  const open = (_event: MouseEvent, address: string) => void window.open(address, '_blank', 'noopener');
  terminal.loadAddon(new (loadedWidget().WebLinksAddon)(open));
  terminal.options.linkHandler = {
    activate: open,
    // Such a word can say anything.
    hover: (_event, address) => container.setAttribute('title', address),
    leave: () => container.removeAttribute('title'),
  };
}
