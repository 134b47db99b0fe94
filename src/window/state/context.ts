import type { createStore } from 'jotai';
import type { CodingArea } from '../../shared/contract/codingArea';
import type { HubDialog } from '../../shared/hubMessages';
import type { WorkbenchPersona } from '../../shared/persona';
import type { JsonObject } from '../../shared/settings/records';
import type { BackendClient } from './projects/backendClient';

/** The live terminal widgets of the window; they outlive every change of layout. */
export interface TerminalWidgets {
  /** The text of every live terminal, by session id; empty ones are left out. */
  serializeAllTermWraps(): Record<string, string>;
  applyTerminalSettingsToAllTermWraps(settings: JsonObject): void;
  /** Gives the terminal the keyboard, once the view that holds it has been drawn. */
  focus(sessionId: string): void;
  /** Empties the terminal, the lines that have scrolled out of sight included. */
  clear(sessionId: string): void;
  /** Its last lines that are not blank, as plain text; empty without a live terminal. */
  getRecentPlainTextTail(sessionId: string, lines: number): string;
  disposePersistentTermSession(sessionId: string): void;
  /** Disposes every terminal whose session is not in the set. */
  prunePersistentTermSessions(sessionIds: ReadonlySet<string>): void;
  size(sessionId: string): { cols: number; rows: number } | undefined;
  /** Switches off what the program that ran there had switched on: alternate screen, mouse reports and the like. */
  resetModes(sessionId: string): void;
  /** Writes into the pane that its terminal could not be started. */
  showFailure(sessionId: string, error: string): void;
}

/** What the rest of the window asks of the embedded project hub. */
export interface ProjectHub {
  reloadProjects(): void;
  handleOpenProjectHub(dialog?: HubDialog): void;
}

/** What the operations of a window work with. */
export interface WindowContext {
  persona: WorkbenchPersona;
  store: ReturnType<typeof createStore>;
  core: CodingArea;
  backend: BackendClient;
  widgets: TerminalWidgets;
  hub: ProjectHub;
}
