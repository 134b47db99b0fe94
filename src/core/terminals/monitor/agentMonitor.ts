import type { AgentType, PermissionDecision, PtyStatus } from '../../../shared/terminals/records';
import type { AttentionAdvisor } from './attention/attentionAdvisor';
import type { StatusListener } from './detectedStatus';
import { type KeyWriter, PromptAnswer } from './prompts/promptAnswer';
import { detectPermissionPrompt, type PermissionPrompt, permissionKeys } from './prompts/screenPrompts';
import { type InputBox, showsUsersView } from './screen/composer';
import type { RecentContentChanges } from './screen/contentHistory';
import { HeadlessTerminal } from './screen/headlessTerminal';
import { cleanUpSequence, modeRestoreSequence, type TerminalSnapshot } from './screen/monitorViews';
import type { AgentHookEvent } from './signals/hookEvent';
import type { Osc7501Report } from './signals/osc7501';
import { StatusMachine } from './statusMachine';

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
  /** A program takes pasted texts from now on. */
  onPasteMode?: () => void;
  /** The tool has taken its status reports back: mostly it is about to end. */
  onFarewell?: () => void;
  /** Nothing on the screen tells whether a program that has gone quiet still works. */
  onUnclearQuiet?: () => void;
}

/** Knows at every moment what the program in one terminal is doing, and what its screen shows. */
export class AgentOutputMonitor {
  private readonly terminal: HeadlessTerminal;
  private readonly machine: StatusMachine;
  private readonly answer = new PromptAnswer();
  private disposed = false;

  constructor(private readonly options: MonitorOptions) {
    const { agentType, onStatusDetected, onFarewell, onUnclearQuiet, advisor, exitMarker } = options;
    this.terminal = new HeadlessTerminal(options.cols ?? 100, options.rows ?? 30);
    const hasExitMarker = exitMarker !== undefined;
    this.machine = new StatusMachine(this.terminal, {
      agentType,
      onStatusDetected,
      onFarewell,
      onUnclearQuiet,
      advisor,
      hasExitMarker,
    });
    this.listen(exitMarker);
  }

  private listen(exitMarker: string | undefined): void {
    const { terminal, machine } = this;
    terminal.onBell(() => machine.noteBell());
    terminal.onPasteMode(() => this.options.onPasteMode?.());
    terminal.onOsc(7501, (payload) => machine.takeReport(payload));
    terminal.onOsc(133, (payload) => {
      if (payload.split(';')[0] === 'D') machine.noteCommandFinished();
    });
    terminal.onOsc(9, (payload) => machine.noteNotification(payload));
    terminal.onOsc(777, (payload) => {
      if (payload.startsWith('notify;')) machine.noteNotification(payload.slice(7).replace(';', ': '));
    });
    if (exitMarker === undefined) return;
    terminal.onOsc(633, (payload) => {
      const isExit = payload === exitMarker || payload.startsWith(`${exitMarker}:`);
      if (isExit) machine.noteAgentExit(readExitCode(payload.slice(exitMarker.length)));
    });
  }

  // What the session passes on

  /** Every chunk of the terminal's output, in order. */
  onData(chunk: string): void {
    if (this.disposed) return;
    this.machine.noteOutput(chunk);
    this.terminal.write(chunk, () => {
      this.options.onRendered?.();
      if (this.answer.isPending) this.answer.goOn(this.visiblePrompt());
      this.machine.noteRendered();
    });
  }

  /** Everything that is written into the terminal for the user or the Autopilot, just before it is written. */
  onUserInput(data: string): void {
    this.machine.noteUserInput(data);
  }

  /**
   * Every hook event of the session. False for one that belongs to another conversation of the tool than the
   * terminal's own: its reply is not the agent's.
   */
  onHookEvent(event: AgentHookEvent): boolean {
    if (this.machine.lifecycle.isOtherConversation(event)) return false;
    this.machine.takeHookEvent(event);
    return true;
  }

  /** An agent command was typed into the session's shell. */
  startAgent(agentType: AgentType): void {
    this.answer.drop();
    this.machine.startAgent(agentType);
  }

  /** The shell is back at its prompt; false when the monitor knows that already. */
  markAgentReturnedToShell(reason = 'Foreground returned to bare shell'): boolean {
    return this.machine.returnToShell(reason);
  }

  markExited(exitCode?: number): void {
    this.machine.noteProcessExit(exitCode);
  }

  resize(cols: number, rows: number): void {
    this.machine.prompts.noteResized(Date.now());
    try {
      this.terminal.resize(cols, rows);
    } catch {
      // The emulator refuses some sizes, and stays as it was.
    }
  }

  dispose(): void {
    this.disposed = true;
    this.answer.drop();
    this.machine.stop();
    this.terminal.dispose();
  }

  // The Autopilot's judgement where the status seems stale; each answers whether it applied

  calibrateIdle(reason = 'Autopilot watchdog verified terminal is idle'): boolean {
    return this.machine.calibrateIdle(reason);
  }

  calibrateAttention(reason = 'Autopilot watchdog detected an interactive prompt', snippet = ''): boolean {
    return this.machine.calibrateAttention(reason, snippet);
  }

  calibrateRunning(reason = 'Autopilot watchdog verified terminal is working'): boolean {
    return this.machine.calibrateRunning(reason);
  }

  // Status

  getStatus(): PtyStatus {
    return this.machine.status;
  }

  /** Whether the program tells nothing about itself: whatever it prints makes it "running". */
  isPlain(): boolean {
    return this.machine.isPlain;
  }

  getWorkSeq(): number {
    return this.machine.lifecycle.workSeq;
  }

  getStartedAt(): number {
    return this.machine.startedAt;
  }

  getLastOutputAt(): number | undefined {
    return this.machine.history.getLastOutputAt();
  }

  /** The last status report of the tool, while it counts. */
  getProtocolReport(): Osc7501Report | undefined {
    const { protocolReport } = this.machine.lifecycle;
    return protocolReport && { ...protocolReport };
  }

  /** Its last turn has ended in an error, such as one of its service, and it has asked for nothing. */
  hasFailed(): boolean {
    const { rawState, kind } = this.getProtocolReport() ?? {};
    return rawState === 'error' && kind === undefined;
  }

  // Permission prompts

  /** A permission prompt is answered with the keys that its screen shows at this moment. */
  private visiblePrompt(): PermissionPrompt | undefined {
    return this.machine.isActive ? detectPermissionPrompt(this.machine.readScreen()) : undefined;
  }

  /** The question of the permission prompt on screen now. */
  promptQuestion(): string | null {
    return this.visiblePrompt()?.question ?? null;
  }

  /** Number of the announced permission prompt, while one shows. */
  getPromptId(): number | undefined {
    return this.machine.status === 'waiting_permission' ? this.machine.prompts.id : undefined;
  }

  /** Whether this announced prompt is still the one that waits for an answer. */
  isPromptOpen(promptId: number): boolean {
    return this.machine.prompts.isOpen(promptId);
  }

  /**
   * The keys to type next for this decision, or null when no prompt shows. In a menu without numbers they only
   * move the cursor; `answerPrompt` follows them up.
   */
  keysForDecision(decision: PermissionDecision): string | null {
    const prompt = this.visiblePrompt();
    return prompt ? permissionKeys(prompt, decision) : null;
  }

  /**
   * Types the answer with `write`, at once; a menu without numbers gets its Enter when the screen shows the
   * cursor on the option. False, with nothing written, when no prompt shows.
   */
  answerPrompt(decision: PermissionDecision, write: KeyWriter): boolean {
    const prompt = this.visiblePrompt();
    if (prompt) this.answer.begin(prompt, decision, write);
    return prompt !== undefined;
  }

  // Screen and input box

  readRows(maxRows: number): string[] {
    return this.terminal.readRows(maxRows);
  }

  /** The visible rows, those of earlier programs too. */
  readScreen(): string[] {
    return this.terminal.readScreen();
  }

  getTerminalSnapshot(maxRows = 60): TerminalSnapshot {
    const { status, lifecycle } = this.machine;
    return {
      status,
      rows: this.readRows(maxRows),
      cursorX: this.terminal.cursor.x,
      cursorY: this.terminal.cursor.y,
      cols: this.terminal.cols,
      rowsCount: this.terminal.rows,
      composerEmpty: this.composerIsEmpty(),
      promptQuestion: this.promptQuestion(),
      workSeq: lifecycle.workSeq,
      hookActive: lifecycle.hookActive,
    };
  }

  getRecentContentChanges(windowMs = 60_000): RecentContentChanges {
    const { history, status } = this.machine;
    const now = Date.now();
    if (!this.disposed) history.sample(this.machine.readScreen(), status, now);
    return history.recent(windowMs, now);
  }

  composerIsEmpty(): boolean {
    return this.inputBox()?.text === '';
  }

  /** What is written in the agent's input box, without what the tool suggests there. */
  inputBox(): InputBox | undefined {
    return this.machine.readInputBox();
  }

  /**
   * What stands in place of the agent's input box: a dialog that is known as such, or something else, such as a viewer.
   * In a very low pane a long text hides its own box.
   */
  inputCover(): 'dialog' | 'other' | undefined {
    return this.machine.isActive ? this.machine.findCover() : undefined;
  }

  /** Whether only the user can have opened what stands in place of the agent's input box. */
  showsUsersView(): boolean {
    const { machine } = this;
    return machine.isActive && showsUsersView(machine.agentType, machine.readScreen());
  }

  /** Whether the user only reads in the agent's terminal, and the agent gets nothing of this key. */
  isReadingKey(key: string): boolean {
    return this.machine.isReadingKey(key);
  }

  /** Whether the agent itself has asked what stands in place of its input box. */
  showsOwnQuestion(): boolean {
    return this.promptQuestion() !== null || this.machine.showsToldQuestion();
  }

  /** Whether a bracketed paste can be typed now. */
  acceptsPaste(): boolean {
    return this.machine.isActive && this.isPasteMode() && !this.visiblePrompt();
  }

  /** Whether the program that has the keys takes pasted texts, as shells do only at their prompt. */
  isPasteMode(): boolean {
    return this.terminal.modes.bracketedPasteMode;
  }

  /** As editors and pagers do. */
  isScreenFilled(): boolean {
    return this.terminal.modes.isAlternateScreen;
  }

  /**
   * For a program that was killed: takes the mouse back, whose movements the shell would get as text, and clears what the
   * program has drawn below the shell's prompt.
   */
  cleanUpSequence(): string {
    return this.disposed ? '' : cleanUpSequence(this.terminal.modes);
  }

  /** Puts a fresh terminal widget into the modes that the running program has set. */
  modeRestoreSequence({ drawsAnew }: { drawsAnew: boolean }): string {
    return this.disposed ? '' : modeRestoreSequence(this.terminal.modes, drawsAnew);
  }

  /** Resolves once every chunk given so far is rendered. */
  flush(): Promise<void> {
    return this.terminal.flush();
  }

  /** Characters of output that wait for the emulator; the session pauses its terminal when they pile up. */
  getWaitingCharacters(): number {
    return this.terminal.waitingCharacters;
  }
}

/** ":2" is 2, ":" alone 0; the bare marker and anything else say no code. */
function readExitCode(text: string): number | undefined {
  const code = text === '' ? Number.NaN : Number(text.slice(1));
  return Number.isInteger(code) ? code : undefined;
}
