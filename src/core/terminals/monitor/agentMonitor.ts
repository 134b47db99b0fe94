import type { AgentType, PermissionDecision, PtyStatus } from '../../../shared/terminals/records';
import type { AttentionAdvisor } from './attentionAdvisor';
import { AttentionGate } from './attentionGate';
import { composerText, extractBottomComposerLine, isComposerEmpty, isInputReady } from './composer';
import { ContentHistory, type RecentContentChanges } from './contentHistory';
import type { DetectedStatus, StatusListener } from './detectedStatus';
import { HeadlessTerminal } from './headlessTerminal';
import type { AgentHookEvent } from './hookEvent';
import { AgentLifecycle } from './lifecycle';
import { modeRestoreSequence, type TerminalSnapshot } from './monitorViews';
import { OneShot } from './oneShot';
import { isOsc7501Probe, type Osc7501Report, parseOsc7501Report } from './osc7501';
import { PromptWatch } from './promptWatch';
import { judgeQuietProgram } from './quietScreen';
import { detectPermissionPrompt, type PermissionPrompt, permissionKeys } from './screenPrompts';
import { agentScreenState, hidesClaudeState, looksLikeDialog, tailSignature } from './screenState';
import { decideStatus, reportedStatus } from './statusDecision';
import { submitsLine, typedInput } from './userInput';

const EVALUATE_DELAY_MS = 120;
const EVALUATE_MAX_WAIT_MS = 400;
/** For a moment after a signal, the frames that the tool draws are read soon: they show what it meant. */
const ALERT_MS = 300;
const ALERT_EVALUATE_MS = 40;
const IDLE_CHECK_MS = 2500;
const PERMISSION_HOOK_DELEGATE_MS = 250;
const SESSION_END_MS = 250;
/** The exit marker follows the event and knows the exit code. */
const SESSION_END_BEFORE_MARKER_MS = 1500;
/** How long a tool may take from its start, or from a question at its start, until it is ready. */
const START_UP_MS = 5000;
const ANSWER_STEP_MS = 1000;

const INTERACTIVE_TYPES: readonly AgentType[] = ['codex', 'claude', 'agy'];
const NORMAL_EXIT_CODES: readonly (number | undefined)[] = [undefined, 0, 130, 143];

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
  private readonly lifecycle = new AgentLifecycle();
  private readonly prompts = new PromptWatch();
  private readonly attention: AttentionGate | undefined;
  private history = new ContentHistory();

  private agentType: AgentType;
  private status: PtyStatus = 'starting';
  private startedAt = Date.now();
  private statusSince = this.startedAt;
  /** The agent has worked or waited for a prompt since it was started. */
  private wasReady = false;
  private disposed = false;

  /** Changes that reports ask for; they wait until the screen shows what the report came with. */
  private reported: { change: DetectedStatus; restartsAgent: boolean }[] = [];
  private answer:
    | { decision: PermissionDecision; question: string; until: number; write: KeyWriter }
    | undefined;
  /** The tail of the screen that was flagged for attention. */
  private attentionSignature: string | undefined;
  /** The input line as the idle agent shows it, placeholder included. */
  private idleLine: string | undefined;
  private hadSignificantOutput = false;
  private lastCompletedLine = '';

  private readonly evaluation = new OneShot();
  private readonly earlyEvaluation = new OneShot();
  private readonly idleCheck = new OneShot();
  private readonly sessionEnd = new OneShot();
  private readonly startUp = new OneShot();
  private readonly timers = [
    this.evaluation,
    this.earlyEvaluation,
    this.idleCheck,
    this.sessionEnd,
    this.startUp,
  ];
  private burstStartedAt: number | undefined;
  private alertUntil = 0;

  constructor(private readonly options: MonitorOptions) {
    this.agentType = options.agentType;
    this.attention = options.advisor && new AttentionGate(options.advisor);
    this.terminal = new HeadlessTerminal(options.cols ?? 100, options.rows ?? 30);
    this.terminal.onOsc(7501, (payload) => this.onReport(payload));
    this.terminal.onOsc(133, (payload) => this.onShellIntegration(payload));
    this.terminal.onOsc(9, (payload) => this.onNotification(payload));
    this.terminal.onOsc(777, (payload) => {
      if (payload.startsWith('notify;')) this.onNotification(payload.slice(7).replace(';', ': '));
    });
    this.terminal.onBell(() => this.onBell());
    const { exitMarker } = options;
    if (exitMarker) this.terminal.onOsc(633, (payload) => this.onShellReport(payload, exitMarker));
  }

  // What the session passes on

  /** Every chunk of the terminal's output, in order. */
  onData(chunk: string): void {
    if (this.disposed) return;
    this.history.noteOutput(chunk.length, Date.now());
    if (chunk.length > 4) this.hadSignificantOutput = true;
    this.terminal.write(chunk, () => this.onRendered());
  }

  /** Everything that is written into the terminal for the user or the Autopilot, just before it is written. */
  onUserInput(data: string): void {
    const typed = this.isActive() ? typedInput(data) : '';
    if (typed === '') return;
    if (this.isOneOf('waiting_permission', 'needs_attention')) this.beAlert();
    if (this.status === 'waiting_permission') {
      this.prompts.markTypedInto();
      this.scheduleEvaluation();
    } else if (this.isStructured()) {
      return;
    } else if (this.status === 'needs_attention') {
      this.setStatus('running', 'User responded in the terminal');
    } else if (submitsLine(typed)) {
      this.hadSignificantOutput = false;
      this.setStatus('running', 'User submitted input');
    }
  }

  /**
   * Every hook event of the session. False for one that belongs to another conversation of the tool than the
   * terminal's own: its reply is not the agent's.
   */
  onHookEvent(event: AgentHookEvent): boolean {
    if (this.disposed || this.status === 'exited') return true;
    if (this.lifecycle.isOtherConversation(event)) return false;
    this.lifecycle.hookActive = true;
    if (event.event !== 'SessionEnd') {
      this.sessionEnd.stop();
      if (this.status === 'agent_exited') this.setStatus('starting', RESTARTED);
    }
    this.lifecycle.seq++;
    this.takeHookEvent(event);
    return true;
  }

  /** An agent command was typed into the session's shell. */
  startAgent(agentType: AgentType): void {
    this.stopTimers();
    this.lifecycle.startAgent();
    this.prompts.markAnswered();
    this.history = new ContentHistory();
    this.idleLine = undefined;
    this.wasReady = false;
    this.startedAt = Date.now();
    this.agentType = agentType;
    this.setStatus('starting', 'Launching agent');
  }

  /** The shell is back at its prompt; false when the monitor knows that already. */
  markAgentReturnedToShell(reason = 'Foreground returned to bare shell'): boolean {
    if (!this.isActive()) return false;
    this.leaveAgent({ status: 'agent_exited', reason, snippet: '' });
    return true;
  }

  markExited(exitCode?: number): void {
    this.stopTimers();
    const isError = !NORMAL_EXIT_CODES.includes(exitCode);
    const reason = isError
      ? `Process exited with error (code ${exitCode})`
      : `Process exited (${exitCode ?? 0})`;
    const snippet = `Process exited with code ${exitCode ?? 0}`;
    this.announce({ status: 'exited', reason, snippet, exitCode }, isError);
  }

  /** A size that the emulator refuses leaves it as it was. */
  resize(cols: number, rows: number): void {
    try {
      this.terminal.resize(cols, rows);
    } catch {
      return;
    }
  }

  dispose(): void {
    this.disposed = true;
    this.stopTimers();
    this.terminal.dispose();
  }

  // The Autopilot's judgement where the status seems stale; each answers whether it applied

  calibrateIdle(reason = 'Autopilot watchdog verified terminal is idle'): boolean {
    if (!this.isOneOf('running', 'unknown', 'starting')) return false;
    return this.calibrate('waiting_input', reason);
  }

  calibrateRunning(reason = 'Autopilot watchdog verified terminal is working'): boolean {
    if (!this.isOneOf('unknown', 'starting')) return false;
    return this.calibrate('running', reason);
  }

  calibrateAttention(reason = 'Autopilot watchdog detected an interactive prompt', snippet = ''): boolean {
    if (!this.isActive() || this.isOneOf('waiting_permission', 'needs_attention')) return false;
    this.attentionSignature = tailSignature(this.readScreen());
    return this.calibrate('needs_attention', reason, snippet);
  }

  private calibrate(status: PtyStatus, reason: string, snippet = ''): boolean {
    this.lifecycle.calibrate(status);
    this.idleCheck.stop();
    this.setStatus(status, reason, snippet);
    return true;
  }

  // Questions

  getStatus(): PtyStatus {
    return this.status;
  }

  getWorkSeq(): number {
    return this.lifecycle.workSeq;
  }

  getStartedAt(): number {
    return this.startedAt;
  }

  getLastOutputAt(): number | undefined {
    return this.history.getLastOutputAt();
  }

  /** The last status report of the tool, while it counts. */
  getProtocolReport(): Osc7501Report | undefined {
    return this.lifecycle.report && { ...this.lifecycle.report };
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

  getTerminalSnapshot(maxRows = 60): TerminalSnapshot {
    return {
      status: this.status,
      rows: this.readRows(maxRows),
      cursorX: this.terminal.cursor.x,
      cursorY: this.terminal.cursor.y,
      cols: this.terminal.cols,
      rowsCount: this.terminal.rows,
      composerEmpty: this.composerIsEmpty(),
      promptQuestion: this.promptQuestion(),
      workSeq: this.lifecycle.workSeq,
      hookActive: this.lifecycle.hookActive,
    };
  }

  getRecentContentChanges(windowMs = 60_000): RecentContentChanges {
    const now = Date.now();
    if (!this.disposed) this.history.sample(this.readScreen(), this.status, now);
    return this.history.recent(windowMs, now);
  }

  /** The question of the permission prompt on screen now. */
  promptQuestion(): string | null {
    return this.visiblePrompt()?.question ?? null;
  }

  /** Number of the announced permission prompt, while one shows. */
  getPromptId(): number | undefined {
    return this.status === 'waiting_permission' ? this.prompts.id : undefined;
  }

  /** Whether this announced prompt is still the one that waits for an answer. */
  isPromptOpen(promptId: number): boolean {
    return this.prompts.isOpen(promptId);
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
    if (!prompt) return false;
    const keys = permissionKeys(prompt, decision);
    const isFirstStep = prompt.kind === 'cursor' && keys !== '\r';
    const { question } = prompt;
    this.answer = isFirstStep ? { decision, question, until: Date.now() + ANSWER_STEP_MS, write } : undefined;
    write(keys);
    return true;
  }

  composerIsEmpty(): boolean {
    return isComposerEmpty(this.agentType, this.readScreen(), this.idleLine);
  }

  /** Whether the agent's input box still shows this text; white space does not count. */
  composerShows(text: string): boolean {
    const typed = text.replace(/\s+/g, '');
    return typed !== '' && composerText(this.agentType, this.readScreen()) === typed;
  }

  /** Whether a bracketed paste can be typed now. */
  acceptsPaste(): boolean {
    return this.isActive() && this.terminal.modes.bracketedPasteMode && !this.visiblePrompt();
  }

  /** Resolves once every chunk given so far is rendered. */
  flush(): Promise<void> {
    return this.terminal.flush();
  }

  /** Puts a fresh terminal widget into the modes that the running program has set. */
  modeRestoreSequence(): string {
    return this.disposed ? '' : modeRestoreSequence(this.terminal.modes);
  }

  // Signals of the agent tool

  private takeHookEvent(event: AgentHookEvent): void {
    const { lifecycle } = this;
    const seq = lifecycle.seq;
    switch (event.event) {
      case 'SessionStart':
        lifecycle.takeSessionStart();
        this.idleCheck.stop();
        this.evaluateOnceRendered(seq);
        break;
      case 'UserPromptSubmit':
      case 'PreToolUse':
      case 'PostToolUse':
        this.takeWorkHook(event);
        break;
      case 'PermissionRequest':
      case 'Notification':
        this.takePermissionHook(event, seq);
        break;
      case 'Stop':
        lifecycle.takeStop(event, Date.now());
        this.idleCheck.stop();
        this.evaluateOnceRendered(seq);
        break;
      case 'SessionEnd':
        this.sessionEnd.start(this.options.exitMarker ? SESSION_END_BEFORE_MARKER_MS : SESSION_END_MS, () => {
          if (!this.isActive()) return;
          this.stopTimers();
          this.announce({ status: 'agent_exited', reason: 'Agent hook (SessionEnd)', snippet: '' });
        });
        break;
    }
  }

  private takeWorkHook(event: AgentHookEvent): void {
    const now = Date.now();
    if (this.lifecycle.isLateWorkHook(event, now)) return;
    this.lifecycle.noteWork();
    const mayBelongToPrompt = event.event !== 'UserPromptSubmit' && this.status === 'waiting_permission';
    if (mayBelongToPrompt && (this.visiblePrompt() || this.lifecycle.wasPermissionRequested(now))) return;
    this.lifecycle.takeWorkHook(event);
    this.prompts.markAnswered();
    this.idleCheck.stop();
    this.setStatus('running', `Agent hook (${event.event})`);
  }

  /** The question may be drawn a little later than it is announced. */
  private takePermissionHook(event: AgentHookEvent, seq: number): void {
    if (event.event === 'PermissionRequest') this.lifecycle.takePermissionRequest(Date.now());
    this.evaluate();
    new OneShot().start(PERMISSION_HOOK_DELEGATE_MS, () => {
      this.evaluate();
      const isAnswered =
        event.event !== 'PermissionRequest' || this.lifecycle.seq !== seq || !this.isActive();
      if (isAnswered || this.isOneOf('waiting_permission', 'needs_attention')) return;
      this.lifecycle.takeUnansweredRequest();
      this.attentionSignature = tailSignature(this.readScreen());
      this.idleCheck.stop();
      const reason = 'Agent hook (PermissionRequest)';
      this.setStatus('needs_attention', reason, 'Permission dialog requires inspection', true);
    });
  }

  private evaluateOnceRendered(seq: number): void {
    void this.flush().then(() => {
      if (this.lifecycle.seq === seq) this.evaluate();
    });
  }

  private onReport(payload: string): void {
    if (this.disposed || this.status === 'exited' || isOsc7501Probe(payload)) return;
    const report = parseOsc7501Report(this.agentType, payload);
    if (!report || !this.lifecycle.takeReport(report, this.status, Date.now())) return;
    if (!INTERACTIVE_TYPES.includes(this.agentType)) {
      this.lifecycle.hookActive = true;
      this.idleCheck.stop();
    }
    if (this.status === 'agent_exited') {
      this.reported.push({
        change: { status: 'starting', reason: RESTARTED, snippet: '' },
        restartsAgent: true,
      });
    } else if (report.state !== 'clear' && report.state !== 'unknown') {
      this.reported.push({ change: reportedStatus(report.state, report), restartsAgent: false });
    }
  }

  private onShellReport(payload: string, exitMarker: string): void {
    const isExit = payload === exitMarker || payload.startsWith(`${exitMarker}:`);
    if (!isExit || this.disposed || this.status === 'exited') return;
    const exitCode = readExitCode(payload.slice(exitMarker.length));
    const isError = !NORMAL_EXIT_CODES.includes(exitCode);
    const reason = isError ? `Agent exited with error (code ${exitCode})` : 'Agent returned to shell';
    const snippet = isError ? `Agent process exited with code ${exitCode}` : '';
    this.stopTimers();
    this.announce({ status: 'agent_exited', reason, snippet, exitCode }, isError);
  }

  // Signals of plain programs

  private onShellIntegration(payload: string): void {
    if (this.isStructured() || !this.isActive() || payload.split(';')[0] !== 'D') return;
    this.setStatus('completed', 'Shell command finished');
  }

  private onNotification(text: string): void {
    const message = text.trim();
    const isProgressOrQuestion = /^4;|permission|approve|allow|confirm/i.test(message);
    if (this.isStructured() || !this.isActive() || message === '' || isProgressOrQuestion) return;
    this.setStatus('completed', message, message);
  }

  private onBell(): void {
    if (this.isStructured() || this.status !== 'running') return;
    this.idleCheck.stop();
    this.setStatus('waiting_input', 'Agent ready for input');
  }

  // What the screen says

  private onRendered(): void {
    this.options.onRendered?.();
    this.applyReports();
    if (!this.isActive()) return;
    const now = Date.now();
    if (this.history.isSampleDue(now)) this.history.sample(this.readScreen(), this.status, now);
    this.followAnswerUp();
    const isStructured = this.isStructured();
    if (!isStructured && this.status === 'starting' && !isBlank(this.readScreen()))
      this.setStatus('running', 'Agent initialized');
    if (now < this.alertUntil) this.evaluateEarly();
    this.scheduleEvaluation();
    if (!isStructured) this.scheduleIdleCheck();
  }

  private applyReports(): void {
    for (const { change, restartsAgent } of this.reported.splice(0)) {
      if (this.disposed || this.status === 'exited') return;
      if (this.status === 'agent_exited' && !restartsAgent) continue;
      this.beAlert();
      // Prompts and working lines leave the screen a moment after the report.
      if (this.status === 'waiting_permission' || (isIdle(change.status) && this.showsWork())) continue;
      this.setStatus(change.status, change.reason, change.snippet);
    }
  }

  private showsWork(): boolean {
    return agentScreenState(this.agentType, this.readScreen()) === 'running';
  }

  private scheduleEvaluation(): void {
    const now = Date.now();
    this.burstStartedAt ??= now;
    if (this.evaluation.isArmed && now - this.burstStartedAt >= EVALUATE_MAX_WAIT_MS) return;
    this.evaluation.start(EVALUATE_DELAY_MS, () => {
      this.burstStartedAt = undefined;
      this.evaluate();
    });
  }

  private beAlert(): void {
    this.alertUntil = Date.now() + ALERT_MS;
    this.evaluateEarly();
  }

  private evaluateEarly(): void {
    if (!this.earlyEvaluation.isArmed)
      this.earlyEvaluation.start(ALERT_EVALUATE_MS, () => this.evaluate(true));
  }

  /** An early evaluation leaves an answered prompt alone that the tool has not taken off the screen yet. */
  private evaluate(isEarly = false): void {
    if (!this.isActive()) return;
    const rows = this.readScreen();
    const prompt = detectPermissionPrompt(rows);
    if (prompt) {
      if (!isEarly || this.status !== 'waiting_permission') this.showPrompt(prompt);
      return;
    }
    if (this.status === 'waiting_permission' && !this.prompts.noteMissing(Date.now())) {
      this.scheduleEvaluation();
      return;
    }
    if (this.isStructured()) this.evaluateStructured(rows);
    else this.evaluateUnstructured(rows);
  }

  private showPrompt({ question }: PermissionPrompt): void {
    this.prompts.noteShown();
    this.idleCheck.stop();
    const isNew = this.prompts.isNew(question);
    if (this.status === 'waiting_permission' && !isNew) return;
    if (isNew) this.prompts.announce(question);
    const reason = 'Agent is asking for permission';
    this.announce(
      { status: 'waiting_permission', reason, snippet: question, promptId: this.prompts.id },
      isNew,
    );
  }

  private evaluateStructured(rows: string[]): void {
    const { agentType, lifecycle } = this;
    const screenState = agentScreenState(agentType, rows);
    const signs = {
      agentType,
      isWorking: screenState === 'running',
      isReady: isInputReady(agentType, rows),
      isDialogGone: tailSignature(rows) !== this.attentionSignature,
    };
    lifecycle.noteScreen(signs, Date.now());
    const { protocolState, hookState, report } = lifecycle;
    const change = decideStatus({ agentType, protocolState, hookState, report, screenState, rows });
    if (change) {
      this.prompts.markAnswered();
      this.setStatus(change.status, change.reason, change.snippet);
      if (isIdle(this.status)) this.idleLine ??= this.findIdleLine(rows);
    } else if (this.isStartingUp(rows)) {
      this.setStatus('starting', 'Agent is starting');
    } else if (!this.isStatusHeld(rows)) {
      this.setStatus('unknown', 'Waiting for recognizable terminal controls');
      this.askAdvisor(rows);
    }
  }

  /** Whether the status stands although neither the tool nor the screen gives one. */
  private isStatusHeld(rows: string[]): boolean {
    if (this.sessionEnd.isArmed) return true;
    const isDialog = looksLikeDialog(rows);
    const isClaude = this.agentType === 'claude';
    switch (this.status) {
      case 'running':
        return !isDialog || (isClaude && hidesClaudeState(rows));
      case 'needs_attention':
        return tailSignature(rows) === this.attentionSignature;
      case 'waiting_input':
      case 'completed':
        return (this.lifecycle.reportsActive && !isDialog) || (isClaude && hidesClaudeState(rows));
      default:
        return false;
    }
  }

  /** Nothing is drawn yet, or only the input box of a tool that may not take a prompt so early. */
  private isStartingUp(rows: string[]): boolean {
    if (this.wasReady || this.status === 'unknown' || !(isBlank(rows) || extractBottomComposerLine(rows)))
      return false;
    if (this.status !== 'starting') return true;
    const timeLeft = this.statusSince + START_UP_MS - Date.now();
    if (timeLeft > 0) this.startUp.start(timeLeft, () => this.evaluate());
    return timeLeft > 0;
  }

  private evaluateUnstructured(rows: string[]): void {
    if (this.status === 'needs_attention') {
      if (tailSignature(rows) === this.attentionSignature) return;
      this.setStatus('running', 'Flagged dialog is gone');
    } else if (this.status === 'waiting_permission') {
      this.hadSignificantOutput = false;
      this.setStatus('running', 'Permission prompt resolved');
    } else {
      return;
    }
    this.scheduleIdleCheck();
  }

  private scheduleIdleCheck(): void {
    this.idleCheck.stop();
    if (this.status !== 'waiting_permission') this.idleCheck.start(IDLE_CHECK_MS, () => this.checkIdle());
  }

  private checkIdle(): void {
    if (!this.isActive() || this.status === 'waiting_permission') return;
    const { agentType, status, hadSignificantOutput, lastCompletedLine } = this;
    const rows = this.readScreen();
    this.askAdvisor(rows);
    const verdict = judgeQuietProgram({ agentType, status, rows, hadSignificantOutput, lastCompletedLine });
    if (!verdict) return;
    if (verdict.completedLine === undefined) this.hadSignificantOutput = false;
    else this.lastCompletedLine = verdict.completedLine;
    this.setStatus(verdict.status, verdict.reason, verdict.snippet);
  }

  private askAdvisor(rows: string[]): void {
    if (!this.attention || this.agentType === 'shell' || this.status === 'needs_attention') return;
    void this.attention.ask(rows, Date.now()).then((flagged) => {
      if (!flagged || !this.isActive() || this.status === 'waiting_permission') return;
      if (tailSignature(this.readScreen()) !== flagged.signature) return;
      this.attentionSignature = flagged.signature;
      this.idleCheck.stop();
      const snippet = flagged.summary || 'The agent is waiting for an answer';
      this.setStatus('needs_attention', 'Terminal looks blocked on a dialog (model check)', snippet);
    });
  }

  /** A permission prompt is answered with the keys that its screen shows at this moment. */
  private visiblePrompt(): PermissionPrompt | undefined {
    return this.isActive() ? detectPermissionPrompt(this.readScreen()) : undefined;
  }

  private followAnswerUp(): void {
    if (!this.answer) return;
    const { decision, question, until, write } = this.answer;
    const prompt = this.visiblePrompt();
    const isReady = prompt?.question === question && permissionKeys(prompt, decision) === '\r';
    if (prompt?.question !== question || isReady || Date.now() > until) this.answer = undefined;
    if (isReady) write('\r');
  }

  // Status changes

  private setStatus(status: PtyStatus, reason: string, snippet = '', notify = false): void {
    const previous = this.status;
    if (status === 'running' && previous !== 'running') this.lifecycle.workSeq++;
    if (status === previous && !notify) return;
    this.status = status;
    this.statusSince = Date.now();
    if (status === 'running' || isIdle(status)) this.wasReady = true;
    const screen = this.readScreen();
    if (isIdle(status) && !isIdle(previous)) this.idleLine = this.findIdleLine(screen) ?? this.idleLine;
    this.history.sample(screen, status, Date.now());
    this.options.onStatusDetected({ status, reason, snippet }, notify);
  }

  /** Tells also when the status stays, as for a prompt that is announced again. */
  private announce(change: DetectedStatus, notify = false): void {
    this.status = change.status;
    this.options.onStatusDetected(change, notify);
  }

  private leaveAgent(change: DetectedStatus): void {
    this.stopTimers();
    this.lifecycle.leaveAgent();
    this.announce(change);
  }

  private findIdleLine(rows: readonly string[]): string | undefined {
    return this.agentType === 'pi' ? undefined : extractBottomComposerLine(rows);
  }

  private isActive(): boolean {
    return !this.disposed && !this.isOneOf('exited', 'agent_exited');
  }

  private isOneOf(...statuses: PtyStatus[]): boolean {
    return !this.disposed && statuses.includes(this.status);
  }

  /** Whether the program tells about itself, or its screen can be read; otherwise its quiet is judged. */
  private isStructured(): boolean {
    return INTERACTIVE_TYPES.includes(this.agentType) || this.lifecycle.hookActive;
  }

  private stopTimers(): void {
    this.reported = [];
    this.answer = undefined;
    this.burstStartedAt = undefined;
    for (const timer of this.timers) timer.stop();
  }
}

export type KeyWriter = (keys: string) => void;

const RESTARTED = 'Agent restarted in the shell';

/** ":2" is 2, ":" alone 0; the bare marker and anything else say no code. */
function readExitCode(text: string): number | undefined {
  const code = text === '' ? Number.NaN : Number(text.slice(1));
  return Number.isInteger(code) ? code : undefined;
}

function isIdle(status: PtyStatus): boolean {
  return status === 'waiting_input' || status === 'completed';
}

function isBlank(rows: readonly string[]): boolean {
  return rows.every((row) => row === '');
}
