import type { WorkbenchPersona } from '../../../shared/persona';
import type { PersonaWindows } from '../../app/windows/personaWindows';
import type { AppWindow, PageStream } from '../../desktop/types';

/** What terminals do with the windows. */
export type TerminalWindows = Pick<
  PersonaWindows,
  'getPersonaWindow' | 'getLiveWindows' | 'toPersona' | 'broadcastToAllWindows'
>;

/**
 * Brings the output of terminals into the windows, as fast as each page takes it. A page that was loaded anew
 * gets nothing of a terminal until it has attached to it: the core then gives it what it needs to begin with.
 */
export class TerminalOutput {
  private readonly whenTaken = new Map<string, () => void>();
  private readonly pages = new Map<AppWindow, Map<string, PageStream | 'detached'>>();

  constructor(
    private readonly windows: TerminalWindows,
    /** Called when less of this terminal's output may be waiting. */
    private readonly onLessWaiting: (sessionId: string) => void,
  ) {}

  write(sessionId: string, persona: WorkbenchPersona | undefined, text: string): void {
    for (const window of this.windowsOf(persona)) this.streamTo(window, sessionId)?.write(text);
  }

  attach(sessionId: string, persona: WorkbenchPersona | undefined): void {
    for (const window of this.windowsOf(persona)) {
      const streams = this.pages.get(window);
      if (streams?.get(sessionId) === 'detached') streams.delete(sessionId);
    }
  }

  /** Characters that the slowest window has yet to take. */
  waiting(sessionId: string): number {
    let most = 0;
    for (const streams of this.pages.values()) {
      const stream = streams.get(sessionId);
      if (stream && stream !== 'detached') most = Math.max(most, stream.waiting);
    }
    return most;
  }

  /** Runs once the windows have taken all output of the terminal. */
  afterwards(sessionId: string, run: () => void): void {
    if (this.waiting(sessionId) === 0) run();
    else this.whenTaken.set(sessionId, run);
  }

  forget(sessionId: string): void {
    this.whenTaken.delete(sessionId);
    for (const streams of this.pages.values()) {
      const stream = streams.get(sessionId);
      if (stream && stream !== 'detached') stream.close();
      streams.delete(sessionId);
    }
  }

  private taken(sessionId: string): void {
    this.onLessWaiting(sessionId);
    const run = this.whenTaken.get(sessionId);
    if (!run || this.waiting(sessionId) > 0) return;
    this.whenTaken.delete(sessionId);
    run();
  }

  private windowsOf(persona: WorkbenchPersona | undefined): AppWindow[] {
    if (!persona) return this.windows.getLiveWindows();
    const window = this.windows.getPersonaWindow(persona);
    return window ? [window] : [];
  }

  private streamTo(window: AppWindow, sessionId: string): PageStream | undefined {
    const streams = this.pages.get(window) ?? this.watch(window);
    const known = streams.get(sessionId);
    if (known) return known === 'detached' ? undefined : known;
    const stream = window.stream('onPtyData', sessionId);
    stream.onDrain(() => this.taken(sessionId));
    streams.set(sessionId, stream);
    return stream;
  }

  private watch(window: AppWindow): Map<string, PageStream | 'detached'> {
    const streams = new Map<string, PageStream | 'detached'>();
    const detachAll = () => {
      for (const [sessionId, stream] of streams) {
        if (stream !== 'detached') stream.close();
        streams.set(sessionId, 'detached');
        this.taken(sessionId);
      }
    };
    this.pages.set(window, streams);
    window.on('navigated', detachAll);
    window.on('crashed', detachAll);
    window.on('closed', () => {
      detachAll();
      this.pages.delete(window);
    });
    return streams;
  }
}
