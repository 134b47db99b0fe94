/*
 * Keeps the window's terminals by session id, apart from the panes that show them. One listener on
 * the core passes output to the session it belongs to, and the terminals share one OutputTurns, so
 * that their writing is put in order across the window. showIn is what creates an entry and
 * dispose what removes it; the calls by id do nothing, or return nothing, for a session without
 * one.
 */
import type { JsonObject } from '../../shared/settings/records';
import type { WorkspaceSession } from '../../shared/workspace';
import type { TerminalWidgets } from '../state/context';
import { OutputTurns } from './OutputTurns';
import { PersistentTermSession, type TerminalCore } from './PersistentTermSession';
import { plainTextTail } from './savedText';
import type { TermWrap } from './TermWrap';

export const createTerminalWidgets = (core: TerminalCore) => new Terminals(core);

/** Every live terminal of the window, by session id. */
export class Terminals implements TerminalWidgets {
  private readonly live = new Map<string, PersistentTermSession>();
  private readonly output = new OutputTurns<TermWrap>();
  private settings: JsonObject = {};

  constructor(private readonly core: TerminalCore) {
    // Output for an id that is not in the map is dropped, not kept for later.
    core.onPtyData(({ sessionId, data }) => this.live.get(sessionId)?.take(data));
  }

  /** The session's terminal, shown in this viewport from now on. */
  showIn(viewport: HTMLElement, session: WorkspaceSession): PersistentTermSession {
    // Appending an element that is already in the page moves it, so a terminal changes panes with
    // its screen and history intact.
    const known = this.live.get(session.id);
    if (known) {
      viewport.append(known.hostEl);
      return known;
    }
    const { core, output, settings } = this;
    const created = new PersistentTermSession({ core, output, settings }, viewport, session);
    this.live.set(session.id, created);
    return created;
  }

  serializeAll(): Record<string, string> {
    const texts = [...this.live].map(([id, { wrap }]) => [id, wrap.serializeState()] as const);
    // Terminals without text are left out, so callers must expect ids to be missing.
    return Object.fromEntries(texts.filter(([, text]) => text));
  }

  applySettings(settings: JsonObject): void {
    // The merged settings are kept for terminals created later; those that live get just the
    // change.
    this.settings = { ...this.settings, ...settings };
    for (const { wrap } of this.live.values()) wrap.applyTerminalSettings(settings);
  }

  dispose(sessionId: string): void {
    this.live.get(sessionId)?.dispose();
    this.live.delete(sessionId);
  }

  prune(sessionIds: ReadonlySet<string>): void {
    // dispose deletes from the map during this loop, which a Map's iterator allows: the remaining
    // keys are still visited.
    for (const id of this.live.keys()) if (!sessionIds.has(id)) this.dispose(id);
  }

  size(sessionId: string): { cols: number; rows: number } | undefined {
    const terminal = this.live.get(sessionId)?.wrap.terminal;
    return terminal && { cols: terminal.cols, rows: terminal.rows };
  }

  resetModes(sessionId: string): void {
    void this.live.get(sessionId)?.wrap.resetModes();
  }

  showFailure(sessionId: string, error: string): void {
    this.live.get(sessionId)?.showFailure(error);
  }

  focus(sessionId: string): void {
    this.live.get(sessionId)?.wrap.focus();
  }

  /** Empties screen and history; the program there knows nothing of it. */
  clear(sessionId: string): void {
    this.live.get(sessionId)?.wrap.terminal.clear();
  }

  /** The last lines of a terminal, for people and models to read. */
  recentText(sessionId: string, mostLines = 80): string {
    const wrap = this.live.get(sessionId)?.wrap;
    return wrap ? plainTextTail(wrap.serializeState(), mostLines) : '';
  }
}
