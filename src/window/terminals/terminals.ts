/*
 * Keeps one PersistentTermSession per session id, created when a pane first shows it and kept
 * until it is disposed or pruned. Output from the core is routed by id to its terminal, which
 * writes it when its turn comes. All terminals share one OutputTurns and one Turns for starts, and
 * new ones begin with the settings gathered so far. Calls for an unknown id do nothing or return
 * an empty result.
 */
import type { JsonObject } from '../../shared/settings/records';
import { Turns } from '../../shared/turns';
import type { WorkspaceSession } from '../../shared/workspace';
import type { TerminalWidgets } from '../state/context';
import { focusUnlessTyping } from './focusUnlessTyping';
import { OutputTurns } from './outputTurns';
import { PersistentTermSession, type TerminalCore } from './persistentTermSession';
import { plainTextTail } from './widget/savedText';
import type { TermWrap } from './widget/termWrap';

export const createTerminalWidgets = (core: TerminalCore) => new Terminals(core);

/** Every live terminal of the window, by session id. */
export class Terminals implements TerminalWidgets {
  private readonly persistentTermSessions = new Map<string, PersistentTermSession>();
  private readonly output = new OutputTurns<TermWrap>();
  private readonly starts = new Turns();
  private lastTerminalSettings: JsonObject = {};

  constructor(private readonly core: TerminalCore) {
    // Output for a session without a terminal is dropped here, not kept for later.
    core.onPtyData(({ sessionId, data }) => this.getPersistentTermSession(sessionId)?.take(data));
  }

  getPersistentTermSession(sessionId: string): PersistentTermSession | undefined {
    return this.persistentTermSessions.get(sessionId);
  }

  /** The session's terminal, shown in this viewport from now on. */
  showIn(viewport: HTMLElement, session: WorkspaceSession): PersistentTermSession {
    // Appending an element that is already in the page moves it, so a known terminal leaves its
    // former pane with screen and history intact.
    const known = this.getPersistentTermSession(session.id);
    if (known) {
      viewport.append(known.hostEl);
      return known;
    }
    const { core, output, starts, lastTerminalSettings: settings } = this;
    const created = new PersistentTermSession({ core, output, starts, settings }, viewport, session);
    this.persistentTermSessions.set(session.id, created);
    return created;
  }

  serializeAllTermWraps(): Record<string, string> {
    const texts = [...this.persistentTermSessions].map(
      ([id, { wrap }]) => [id, wrap.serializeState()] as const,
    );
    // Terminals with an empty text are left out of the result.
    return Object.fromEntries(texts.filter(([, text]) => text));
  }

  applyTerminalSettingsToAllTermWraps(settings: JsonObject): void {
    // Merged key by key at the top level: { a: 1, b: 2 } followed by { b: 3 } is kept as { a: 1,
    // b: 3 } for terminals to come, while live ones receive just { b: 3 }.
    this.lastTerminalSettings = { ...this.lastTerminalSettings, ...settings };
    for (const { wrap } of this.persistentTermSessions.values()) wrap.applyTerminalSettings(settings);
  }

  disposePersistentTermSession(sessionId: string): void {
    this.getPersistentTermSession(sessionId)?.dispose();
    this.persistentTermSessions.delete(sessionId);
  }

  prunePersistentTermSessions(sessionIds: ReadonlySet<string>): void {
    // A Map allows entries to be deleted while its keys are walked; no remaining id is skipped.
    for (const id of this.persistentTermSessions.keys())
      if (!sessionIds.has(id)) this.disposePersistentTermSession(id);
  }

  size(sessionId: string): { cols: number; rows: number } | undefined {
    const terminal = this.getPersistentTermSession(sessionId)?.wrap.terminal;
    // Copied into a plain object, so the caller holds the size of this moment.
    return terminal && { cols: terminal.cols, rows: terminal.rows };
  }

  resetModes(sessionId: string): void {
    void this.getPersistentTermSession(sessionId)?.wrap.resetModes();
  }

  showFailure(sessionId: string, error: string): void {
    this.getPersistentTermSession(sessionId)?.showFailure(error);
  }

  focus(sessionId: string): void {
    const before = document.activeElement;
    // By then its view has been drawn. A second press may have opened a field, which keeps the keyboard.
    setTimeout(() => {
      // Looked up only now, so a terminal created since the call is found and one closed meanwhile
      // is not.
      const terminal = this.getPersistentTermSession(sessionId);
      // If the focus has not moved since the call, the terminal takes it outright; if it has, only
      // when the user is not typing elsewhere.
      if (document.activeElement === before) terminal?.wrap.focus();
      else if (terminal) focusUnlessTyping(terminal);
    });
  }

  /** Empties screen and history; the program there knows nothing of it. */
  clear(sessionId: string): void {
    this.getPersistentTermSession(sessionId)?.wrap.terminal.clear();
  }

  /** The last lines of a terminal, for people and models to read. */
  getRecentPlainTextTail(sessionId: string, maxLines = 80): string {
    const wrap = this.getPersistentTermSession(sessionId)?.wrap;
    return wrap ? plainTextTail(wrap.serializeState(), maxLines) : '';
  }
}
