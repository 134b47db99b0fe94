import type { AgentType, PermissionDecision, PtyStatus } from '../../../shared/terminals/records';
import type { AttentionAdvisor } from './attentionAdvisor';
import type { RecentContentChanges } from './contentHistory';
import type { DetectedStatus, StatusListener } from './detectedStatus';
import { HeadlessTerminal } from './headlessTerminal';
import type { AgentHookEvent } from './hookEvent';
import type { TerminalSnapshot } from './monitorViews';
import type { Osc7501Report } from './osc7501';

export interface MonitorOptions {
  agentType: AgentType;
  onStatusDetected: StatusListener;
  cols?: number;
  rows?: number;
  advisor?: AttentionAdvisor;
  /** What the shell reports with OSC 633 when the agent command has ended. */
  exitMarker?: string;
  /** After every chunk that the emulator has taken in: less output waits now. */
  onRendered?: () => void;
}

/** Knows at every moment what the program in one terminal is doing. */
export class AgentOutputMonitor {
  private readonly terminal: HeadlessTerminal;
  private status: PtyStatus = 'starting';
  private disposed = false;

  constructor(private readonly options: MonitorOptions) {
    this.terminal = new HeadlessTerminal(options.cols ?? 100, options.rows ?? 30);
  }

  /** Every chunk of the terminal's output, in order. */
  onData(chunk: string): void {
    if (!this.disposed) this.terminal.write(chunk, () => this.options.onRendered?.());
  }

  /** Everything that is written into the terminal for the user or the Autopilot, just before it is written. */
  onUserInput(_data: string): void {}

  /**
   * Every hook event of the session. False for one that belongs to another conversation of the tool than the
   * terminal's own: its reply is not the agent's.
   */
  onHookEvent(_event: AgentHookEvent): boolean {
    return true;
  }

  /** An agent command was typed into the session's shell. */
  startAgent(_agentType: AgentType): void {}

  /** The shell is back at its prompt; false when the monitor knows that already. */
  markAgentReturnedToShell(_reason = 'Foreground returned to bare shell'): boolean {
    return false;
  }

  markExited(exitCode?: number): void {
    this.status = 'exited';
    this.options.onStatusDetected({ status: 'exited', reason: '', snippet: '', exitCode }, false);
  }

  resize(cols: number, rows: number): void {
    this.terminal.resize(cols, rows);
  }

  dispose(): void {
    this.disposed = true;
    this.terminal.dispose();
  }

  calibrateIdle(_reason?: string): boolean {
    return false;
  }

  calibrateAttention(_reason?: string, _snippet?: string): boolean {
    return false;
  }

  calibrateRunning(_reason?: string): boolean {
    return false;
  }

  getStatus(): PtyStatus {
    return this.status;
  }

  getWorkSeq(): number {
    return 0;
  }

  getStartedAt(): number {
    return 0;
  }

  getLastOutputAt(): number | undefined {
    return undefined;
  }

  getProtocolReport(): Osc7501Report | undefined {
    return undefined;
  }

  /** Characters of output that wait for the emulator; the session pauses its terminal when they pile up. */
  getWaitingCharacters(): number {
    return this.terminal.waitingCharacters;
  }

  readRows(maxRows: number): string[] {
    return this.terminal.readRows(maxRows);
  }

  readScreen(): string[] {
    return this.terminal.readScreen();
  }

  getTerminalSnapshot(_maxRows = 60): TerminalSnapshot {
    throw new Error('The monitor is being built');
  }

  getRecentContentChanges(_windowMs = 60000): RecentContentChanges {
    throw new Error('The monitor is being built');
  }

  /** The question of the permission prompt on screen now. */
  promptQuestion(): string | null {
    return null;
  }

  /** Number of the announced permission prompt; undefined when none shows. */
  getPromptId(): number | undefined {
    return undefined;
  }

  /** Whether this announced prompt is still the one that waits for an answer. */
  isPromptOpen(_promptId: number): boolean {
    return false;
  }

  /**
   * The keys to type next for this decision, or null when no prompt shows. In a menu without numbers they only
   * move the cursor; `answerPrompt` follows them up.
   */
  keysForDecision(_decision: PermissionDecision): string | null {
    return null;
  }

  /**
   * Types the answer with `write`, at once; a menu without numbers gets its Enter when the screen shows the
   * cursor on the option. False, with nothing written, when no prompt shows.
   */
  answerPrompt(_decision: PermissionDecision, _write: (keys: string) => void): boolean {
    return false;
  }

  composerIsEmpty(): boolean {
    return false;
  }

  /** Whether the agent's input box still shows this text; white space does not count. */
  composerShows(_text: string): boolean {
    return false;
  }

  /** Whether a bracketed paste can be typed now. */
  acceptsPaste(): boolean {
    return false;
  }

  /** Resolves once every chunk given so far is rendered. */
  flush(): Promise<void> {
    return this.terminal.flush();
  }

  /** Puts a fresh terminal widget into the modes that the running program has set. */
  modeRestoreSequence(): string {
    return '';
  }
}

export type { AgentHookEvent, DetectedStatus };
