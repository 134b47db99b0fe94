import unicode11 from '@xterm/addon-unicode11';
import xterm, { type IBufferLine, type IMarker } from '@xterm/headless';
import { limitOutputToScreen } from '../../../../shared/terminals/screenLimits';
import { WholePictures } from './wholePictures';

const SCROLLBACK_ROWS = 200;
/** The emulator lets others have their turn only between two pieces, and some short sequences keep it busy for long. */
const PIECE = 1024;

export type MouseEncoding = 'default' | 'sgr' | 'sgrPixels';

const MOUSE_ENCODINGS = new Map<number, MouseEncoding>([
  [1006, 'sgr'],
  [1016, 'sgrPixels'],
]);
const CURSOR = 25;
const BRACKETED_PASTE = 2004;

/** A terminal without a picture: it takes a program's output and knows what a screen would show. */
export class HeadlessTerminal {
  private readonly terminal: InstanceType<typeof xterm.Terminal>;
  private mouseEncoding: MouseEncoding = 'default';
  private isCursorHidden = false;
  private waiting = 0;
  private disposed = false;
  private flushing: (() => void)[] = [];
  private readonly pictures = new WholePictures();
  /** Where the program began; it moves with its row and goes when the row is cleared. */
  private beginning: IMarker | undefined;

  constructor(cols: number, rows: number) {
    const options = { scrollback: SCROLLBACK_ROWS, allowProposedApi: true, logLevel: 'off' } as const;
    this.terminal = new xterm.Terminal({ cols, rows, ...options });
    this.terminal.loadAddon(new unicode11.Unicode11Addon());
    this.terminal.unicode.activeVersion = '11';
    limitOutputToScreen(this.terminal);
    this.watchModes();
  }

  get cols(): number {
    return this.terminal.cols;
  }

  get rows(): number {
    return this.terminal.rows;
  }

  get cursor(): { x: number; y: number } {
    const buffer = this.terminal.buffer.active;
    return { x: buffer.cursorX, y: buffer.cursorY };
  }

  get modes() {
    const isAlternateScreen = this.terminal.buffer.active.type === 'alternate';
    const { mouseEncoding, isCursorHidden } = this;
    return { ...this.terminal.modes, mouseEncoding, isCursorHidden, isAlternateScreen };
  }

  /** Characters that were written and are not rendered yet. */
  get waitingCharacters(): number {
    return this.waiting;
  }

  /** The output is parsed later, in whole pictures; `rendered` follows each part, in the order of writing. */
  write(data: string, rendered: () => void): void {
    this.pictures.take(data, (output) => this.parse(output, rendered));
  }

  private parse(data: string, rendered: () => void): void {
    this.waiting += data.length;
    const last = data.length - (data.length % PIECE || PIECE);
    for (let at = 0; at < last; at += PIECE) this.terminal.write(data.slice(at, at + PIECE));
    this.terminal.write(data.slice(last), () => {
      this.waiting -= data.length;
      try {
        if (!this.disposed) rendered();
      } catch (error) {
        // The emulator would give nothing more to this terminal.
        console.error('[Terminal]', error);
      }
    });
  }

  /** Resolves once everything written so far is rendered. */
  flush(): Promise<void> {
    if (this.disposed) return Promise.resolve();
    return new Promise((resolve) => {
      this.flushing.push(resolve);
      this.pictures.afterwards(() =>
        this.terminal.write('', () => {
          this.flushing = this.flushing.filter((waiter) => waiter !== resolve);
          resolve();
        }),
      );
    });
  }

  /** Hands over the payload of an operating system command; the terminal does nothing else with it. */
  onOsc(code: number, handle: (payload: string) => void): void {
    this.terminal.parser.registerOscHandler(code, (payload) => {
      handle(payload);
      return true;
    });
  }

  onBell(handle: () => void): void {
    this.terminal.onBell(handle);
  }

  onPasteMode(handle: () => void): void {
    this.terminal.parser.registerCsiHandler({ prefix: '?', final: 'h' }, (params) => {
      if (params.includes(BRACKETED_PASTE)) handle();
      return false;
    });
  }

  /** The visible rows, without trailing blanks. */
  readScreen(): string[] {
    return this.readRows(this.terminal.rows);
  }

  /** Another program begins at the cursor: what stands above it is that of the one before. */
  beginProgram(): void {
    this.beginning?.dispose();
    this.beginning = this.disposed ? undefined : this.terminal.registerMarker();
  }

  /** The visible rows that are the running program's own. */
  readProgramScreen(): string[] {
    const { active, alternate } = this.terminal.buffer;
    const rows = this.readScreen();
    if (!this.beginning || this.beginning.isDisposed || active.type === alternate.type) return rows;
    return rows.slice(Math.max(0, this.beginning.line - active.baseY));
  }

  /** The last rows of screen and scrollback, without trailing blanks and without a list beside the conversation. */
  readRows(maxRows: number): string[] {
    if (this.disposed) return [];
    // In a full screen that has become narrower the lines keep what stood beyond its edge.
    const { cols } = this;
    const buffer = this.terminal.buffer.active;
    const end = buffer.baseY + this.terminal.rows;
    const border = buffer.type === 'alternate' ? borderOfList(buffer.getLine(0), cols) : -1;
    const rows: string[] = [];
    for (let row = Math.max(0, end - maxRows); row < end; row++) {
      const line = buffer.getLine(row);
      const width = line?.getCell(border)?.getChars() === '│' ? border : cols;
      rows.push((line?.translateToString(true, 0, width) ?? '').trimEnd());
    }
    return rows;
  }

  /** Some of the visible rows without the faint text in which the tools suggest something. */
  readWithoutFaint(start: number, end: number): string[] {
    const { active } = this.terminal.buffer;
    const lines = Array.from({ length: end - start }, (_, row) => active.getLine(active.baseY + start + row));
    return lines.map((line) => (line ? withoutFaint(line, this.cols) : ''));
  }

  resize(cols: number, rows: number): void {
    if (!this.disposed) this.terminal.resize(cols, rows);
  }

  dispose(): void {
    this.disposed = true;
    this.pictures.stop();
    this.terminal.dispose();
    for (const resolve of this.flushing.splice(0)) resolve();
  }

  /** Those that the emulator keeps to itself. */
  private watchModes(): void {
    const { parser } = this.terminal;
    const watch = (final: 'h' | 'l') =>
      parser.registerCsiHandler({ prefix: '?', final }, (params) => {
        for (const param of params) {
          const encoding = typeof param === 'number' ? MOUSE_ENCODINGS.get(param) : undefined;
          if (encoding) this.mouseEncoding = final === 'h' ? encoding : 'default';
          if (param === CURSOR) this.isCursorHidden = final === 'l';
        }
        return false;
      });
    watch('h');
    watch('l');
    parser.registerCsiHandler({ intermediates: '!', final: 'p' }, () => {
      this.isCursorHidden = false;
      return false;
    });
    // The whole terminal is reset.
    parser.registerEscHandler({ final: 'c' }, () => {
      this.mouseEncoding = 'default';
      this.isCursorHidden = false;
      return false;
    });
  }
}

/**
 * In a wide terminal Claude Code opens a list of changed files at the right, over the whole height. Its first row holds
 * only the "✕" in the corner that closes it. The column is counted from there, since letters may be two cells wide.
 */
function borderOfList(firstRow: IBufferLine | undefined, cols: number): number {
  const list = /│ +✕ ?$/u.exec(firstRow?.translateToString(false, 0, cols) ?? '');
  return list ? cols - list[0].length : -1;
}

/** The first character of a suggestion may stand under a drawn cursor. */
function withoutFaint(line: IBufferLine, cols: number): string {
  let text = '';
  for (let x = 0; x < cols; x++) {
    const cell = line.getCell(x);
    const isFaint = cell?.isDim() || (cell?.isInverse() && line.getCell(x + 1)?.isDim());
    if (cell?.getWidth()) text += isFaint ? ' ' : cell.getChars() || ' ';
  }
  return text;
}
