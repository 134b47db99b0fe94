/*
 * Describes what can be told about a terminal: its state at one moment, and how its content
 * changed of late. These are types only, so nothing here runs or holds state.
 */
import type { PtyStatus } from '../../../shared/terminals/records';

export interface TerminalSnapshot {
  status: PtyStatus;
  rows: string[];
  cursorX: number;
  cursorY: number;
  cols: number;
  rowsCount: number;
  composerEmpty: boolean;
  promptQuestion: string | null;
  workSeq: number;
  hookActive: boolean;
}

export interface ContentChange {
  at: number;
  status: PtyStatus;
  addedLines: string[];
}

export interface RecentContentChanges {
  windowMs: number;
  lastOutputAt: number | null;
  /** Characters received within the window. */
  recentBytes: number;
  /** Oldest first. */
  changes: ContentChange[];
}
