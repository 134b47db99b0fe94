import { isWholePaste } from '../../../shared/terminals/paste';
import type { AgentType, PtyStatus } from '../../../shared/terminals/records';
import type { AttentionAdvisor } from './attention/attentionAdvisor';
import { AttentionGate } from './attention/attentionGate';
import type { DetectedStatus, StatusListener } from './detectedStatus';
import { EvaluationSchedule } from './evaluationSchedule';
import { OneShot } from './oneShot';
import { PlainProgram, type ProgramStatus } from './plainProgram';
import { PromptWatch } from './prompts/promptWatch';
import { detectPermissionPrompt, type PermissionPrompt } from './prompts/screenPrompts';
import { isCodexInputFaint, isCodexReadingKey } from './screen/codexReading';
import {
  extractBottomComposerLine,
  hasFaintSuggestions,
  type InputBox,
  isInputReady,
  readInputBox,
  withoutSpace,
} from './screen/composer';
import { ContentHistory } from './screen/contentHistory';
import type { HeadlessTerminal } from './screen/headlessTerminal';
import {
  agentScreenState,
  hasInteractiveProfile,
  isPiFrameWorking,
  looksLikeDialog,
  type ScreenState,
  showsClaudeInput,
  showsUsersWorkInPi,
  tailSignature,
} from './screen/screenState';
import type { AgentHookEvent } from './signals/hookEvent';
import { AgentLifecycle } from './signals/lifecycle';
import { isOsc7501Probe, parseOsc7501Report } from './signals/osc7501';
import { holdsCommand, typedInput } from './signals/userInput';
import { decideStatus, reportedStatus } from './statusDecision';

const PERMISSION_HOOK_DELEGATE_MS = 250;
const SESSION_END_MS = 250;
/** The exit marker follows the event and knows the exit code. */
const SESSION_END_BEFORE_MARKER_MS = 1500;
/** How long a tool may take from its start, or from a question at its start, until it is ready. */
const START_UP_MS = 15_000;

/** Shorter rows may stand in a question by chance. */
const MIN_QUESTION_LETTERS = 5;

const NORMAL_EXIT_CODES: readonly (number | undefined)[] = [undefined, 0, 130, 143];

/** The user has started the agent again by hand. */
export const RESTARTED: DetectedStatus = {
  status: 'starting',
  reason: 'Agent restarted in the shell',
  snippet: '',
};

export interface MachineOptions {
  agentType: AgentType;
  onStatusDetected: StatusListener;
  onFarewell?: () => void;
  onUnclearQuiet?: () => void;
  advisor?: AttentionAdvisor;
  /** Whether the shell will report how the agent ended. */
  hasExitMarker: boolean;
}

/** The status of one terminal, and every signal that moves it. */
export class StatusMachine implements ProgramStatus {
  readonly lifecycle = new AgentLifecycle();
  readonly prompts = new PromptWatch();
  history = new ContentHistory();
  agentType: AgentType;
  status: PtyStatus = 'starting';
  startedAt = Date.now();
  /** The input line as the idle agent shows it, with its placeholder, if that has no look of its own. */
  private idleComposerBaseline: string | undefined;
  private inputBox: InputBox | undefined;
  /** Text was typed and not submitted since: the input line may be no placeholder. */
  private holdsTypedText = false;

  private readonly attention: AttentionGate | undefined;
  private statusSince = this.startedAt;
  /** The agent has worked or waited for a prompt since it was started. */
  private wasReady = false;
  private isStopped = false;
  /** Changes that reports ask for; they wait until the screen shows what the report came with. */
  private pendingOscTransitions: DetectedStatus[] = [];
  /** The tail of the screen that was flagged for attention. */
  private attentionSignature: string | undefined;

  private readonly schedule = new EvaluationSchedule((isEarly) => this.evaluate(isEarly));
  private readonly plainProgram = new PlainProgram(this);
  private readonly sessionEnd = new OneShot();
  private readonly startUp = new OneShot();

  constructor(
    private readonly terminal: HeadlessTerminal,
    private readonly options: MachineOptions,
  ) {
    this.agentType = options.agentType;
    this.attention = options.advisor && new AttentionGate(options.advisor);
  }

  /** Whether there is a program to watch. */
  get isActive(): boolean {
    return !this.isStopped && !this.isOneOf('exited', 'agent_exited');
  }

  /** Whether the terminal's process lives. */
  private get isAlive(): boolean {
    return !this.isStopped && this.status !== 'exited';
  }

  /** Whether the program neither tells about itself nor has a screen that can be read. */
  get isPlain(): boolean {
    return this.isActive && !hasInteractiveProfile(this.agentType) && !this.lifecycle.hookActive;
  }

  private isOneOf(...statuses: PtyStatus[]): boolean {
    return statuses.includes(this.status);
  }

  readScreen(): string[] {
    return this.terminal.readProgramScreen();
  }

  /** Nothing while a dialog stands in its place. What is faint as a whole holds what it held before. */
  readInputBox(): InputBox | undefined {
    const rows = this.readScreen();
    const isFaint = this.agentType === 'codex' && isCodexInputFaint(rows);
    if (!isFaint) this.inputBox = this.findInputBox(rows);
    return this.inputBox;
  }

  private findInputBox(rows: string[]): InputBox | undefined {
    if (this.showsDialog(rows)) return undefined;
    const top = this.terminal.rows - rows.length;
    const box = readInputBox(this.agentType, rows, (start, end) =>
      this.terminal.readWithoutFaint(top + start, top + end),
    );
    const { idleComposerBaseline } = this;
    const isSuggestion = idleComposerBaseline && extractBottomComposerLine(rows) === idleComposerBaseline;
    return box && isSuggestion ? { ...box, text: '' } : box;
  }

  /** Whether the user only reads, and the agent gets nothing of this key. */
  isReadingKey(key: string): boolean {
    return this.agentType === 'codex' && isCodexReadingKey(this.readScreen(), key);
  }

  /** What has the agent's keys in place of its input box. How others than these tools draw theirs is not known. */
  findCover(): 'dialog' | 'other' | undefined {
    if (this.showsDialog(this.readScreen())) return 'dialog';
    return hasFaintSuggestions(this.agentType) && !this.readInputBox() ? 'other' : undefined;
  }

  /** The agent itself asks, as the tool tells. In Claude Code something that the user has opened may hide the question. */
  showsToldQuestion(): boolean {
    const { protocolReport } = this.lifecycle;
    if (protocolReport?.rawState !== 'blocked') return false;
    // Codex does not say what it asks, and shows it in front of all else.
    if (!protocolReport.message) return true;
    const told = withoutSpace(protocolReport.message);
    const rows = this.readScreen().map(withoutSpace);
    return rows.some((row) => row.length >= MIN_QUESTION_LETTERS && told.includes(row));
  }

  private showsDialog(rows: readonly string[]): boolean {
    return (
      detectPermissionPrompt(rows) !== undefined ||
      agentScreenState(this.agentType, rows) === 'needs_attention'
    );
  }

  stop(): void {
    this.isStopped = true;
    this.stopTimers();
  }

  private stopTimers(): void {
    this.pendingOscTransitions = [];
    for (const timer of [this.schedule, this.plainProgram, this.sessionEnd, this.startUp]) timer.stop();
  }

  // Start and end of the agent

  startAgent(agentType: AgentType): void {
    this.stopTimers();
    this.terminal.beginProgram();
    this.lifecycle.startAgent();
    this.prompts.markAnswered();
    this.history = new ContentHistory();
    this.idleComposerBaseline = undefined;
    this.holdsTypedText = false;
    this.wasReady = false;
    this.startedAt = Date.now();
    this.agentType = agentType;
    this.setStatus('starting', 'Launching agent');
  }

  returnToShell(reason: string): boolean {
    if (!this.isActive) return false;
    this.stopTimers();
    this.lifecycle.leaveAgent();
    this.announce({ status: 'agent_exited', reason, snippet: '' });
    return true;
  }

  /** The shell reports that the agent command has ended. */
  noteAgentExit(exitCode: number | undefined): void {
    if (!this.isAlive) return;
    const isError = !NORMAL_EXIT_CODES.includes(exitCode);
    const reason = isError ? `Agent exited with error (code ${exitCode})` : 'Agent returned to shell';
    const snippet = isError ? `Agent process exited with code ${exitCode}` : '';
    this.stopTimers();
    this.announce({ status: 'agent_exited', reason, snippet, exitCode }, isError);
  }

  noteProcessExit(exitCode: number | undefined): void {
    const isError = !NORMAL_EXIT_CODES.includes(exitCode);
    const code = exitCode ?? 0;
    const reason = isError ? `Process exited with error (code ${code})` : `Process exited (${code})`;
    this.stopTimers();
    this.announce(
      { status: 'exited', reason, snippet: `Process exited with code ${code}`, exitCode },
      isError,
    );
  }

  // The Autopilot's judgement where the status seems stale

  calibrateIdle(reason: string): boolean {
    return this.isOneOf('running', 'unknown', 'starting') && this.calibrate('waiting_input', reason);
  }

  calibrateRunning(reason: string): boolean {
    return this.isOneOf('unknown', 'starting') && this.calibrate('running', reason);
  }

  calibrateAttention(reason: string, snippet: string): boolean {
    if (!this.isActive || this.isOneOf('waiting_permission', 'needs_attention')) return false;
    this.attentionSignature = tailSignature(this.readScreen());
    return this.calibrate('needs_attention', reason, snippet);
  }

  private calibrate(status: PtyStatus, reason: string, snippet = ''): boolean {
    if (this.isStopped) return false;
    this.lifecycle.calibrate(status);
    this.plainProgram.stop();
    this.setStatus(status, reason, snippet);
    return true;
  }

  // Hook events

  takeHookEvent(event: AgentHookEvent): void {
    if (!this.isAlive) return;
    // The end of the last turn may be told only after the agent itself has ended.
    if (this.status === 'agent_exited' && event.event === 'Stop') return;
    this.lifecycle.hookActive = true;
    if (event.event !== 'SessionEnd') {
      this.sessionEnd.stop();
      if (this.status === 'agent_exited') this.setStatus(RESTARTED.status, RESTARTED.reason);
    }
    this.lifecycle.lifecycleSeq++;
    switch (event.event) {
      case 'SessionStart':
        this.lifecycle.takeSessionStart();
        this.evaluateOnceRendered();
        break;
      case 'Stop':
        this.lifecycle.takeStop(event, Date.now());
        this.evaluateOnceRendered();
        break;
      case 'UserPromptSubmit':
      case 'PreToolUse':
      case 'PostToolUse':
        this.takeWorkHook(event);
        break;
      case 'PermissionRequest':
      case 'Notification':
        this.takePermissionHook(event);
        break;
      case 'SessionEnd':
        if (!event.beginsAnother) this.takeSessionEnd();
        break;
    }
  }

  private evaluateOnceRendered(): void {
    const { lifecycleSeq } = this.lifecycle;
    this.plainProgram.stop();
    void this.terminal.flush().then(() => {
      if (this.lifecycle.lifecycleSeq === lifecycleSeq) this.evaluate();
    });
  }

  private takeWorkHook(event: AgentHookEvent): void {
    const now = Date.now();
    if (this.lifecycle.isLateWorkHook(event, now)) return;
    this.lifecycle.noteWork();
    const mayBelongToPrompt = event.event !== 'UserPromptSubmit' && this.status === 'waiting_permission';
    if (mayBelongToPrompt && (this.showsPrompt() || this.lifecycle.wasPermissionRequested(now))) return;
    this.lifecycle.takeWorkHook();
    this.prompts.markAnswered();
    this.plainProgram.stop();
    this.setStatus('running', `Agent hook (${event.event})`);
  }

  private showsPrompt(): boolean {
    return detectPermissionPrompt(this.readScreen()) !== undefined;
  }

  /** The question may be drawn a little later than it is announced. */
  private takePermissionHook({ event }: AgentHookEvent): void {
    const { lifecycleSeq } = this.lifecycle;
    if (event === 'PermissionRequest') this.lifecycle.takePermissionRequest(Date.now());
    this.evaluate();
    new OneShot().start(PERMISSION_HOOK_DELEGATE_MS, () => {
      this.evaluate();
      const isNewest = this.isActive && this.lifecycle.lifecycleSeq === lifecycleSeq;
      if (event !== 'PermissionRequest' || !isNewest || this.isOneOf('waiting_permission', 'needs_attention'))
        return;
      // A quick answer overtakes the request: by now the tool reports that it works on, or has stopped.
      const { protocolState } = this.lifecycle;
      if (protocolState === 'running' || protocolState === 'waiting_input') return;
      this.lifecycle.takeUnansweredRequest();
      this.attentionSignature = tailSignature(this.readScreen());
      this.plainProgram.stop();
      const reason = 'Agent hook (PermissionRequest)';
      this.setStatus('needs_attention', reason, 'Permission dialog requires inspection', true);
    });
  }

  private takeSessionEnd(): void {
    this.sessionEnd.start(this.options.hasExitMarker ? SESSION_END_BEFORE_MARKER_MS : SESSION_END_MS, () => {
      if (!this.isActive) return;
      this.stopTimers();
      this.announce({ status: 'agent_exited', reason: 'Agent hook (SessionEnd)', snippet: '' });
    });
  }

  // Status reports

  takeReport(payload: string): void {
    if (!this.isAlive || isOsc7501Probe(payload)) return;
    const report = parseOsc7501Report(this.agentType, payload);
    if (report?.state === 'clear') this.options.onFarewell?.();
    if (!report || !this.lifecycle.takeReport(report, this.status, Date.now())) return;
    if (!hasInteractiveProfile(this.agentType)) {
      this.lifecycle.hookActive = true;
      this.plainProgram.stop();
    }
    if (this.status === 'agent_exited') this.pendingOscTransitions.push(RESTARTED);
    else if (report.state !== 'clear' && report.state !== 'unknown')
      this.pendingOscTransitions.push(reportedStatus(report.state, report));
  }

  private applyReports(): void {
    for (const change of this.pendingOscTransitions.splice(0)) {
      if (!this.isAlive) return;
      if (this.status === 'agent_exited' && change !== RESTARTED) continue;
      this.schedule.noteSignal();
      // Prompts and working lines leave the screen a moment after the report.
      if (this.status === 'waiting_permission' || (isIdle(change.status) && this.showsWork())) continue;
      this.setStatus(change.status, change.reason, change.snippet);
    }
  }

  private showsWork(): boolean {
    return this.readScreenState(this.readScreen()) === 'running';
  }

  /**
   * A pi that reports tells itself when it works: a row that looks like it stands in a reply or in what a command printed.
   * But pi 1.10 draws the end of a turn, and all of a short reply, only after it has reported it.
   */
  private readScreenState(rows: readonly string[]): ScreenState | undefined {
    const { agentType, lifecycle } = this;
    const state = agentScreenState(agentType, rows);
    const tellsRest = agentType === 'pi' && lifecycle.isReporting && lifecycle.toldState !== 'running';
    if (!tellsRest || state !== 'running') return state;
    return showsUsersWorkInPi(rows) || isPiFrameWorking(rows) ? state : undefined;
  }

  // Signals of programs that tell nothing about themselves

  noteCommandFinished(): void {
    if (this.isPlain) this.plainProgram.noteCommandFinished();
  }

  noteNotification(text: string): void {
    if (this.isPlain) this.plainProgram.noteNotification(text);
  }

  noteBell(): void {
    if (this.isPlain) this.plainProgram.noteBell();
  }

  noteUnclearQuiet(): void {
    this.options.onUnclearQuiet?.();
  }

  // Output and input

  noteOutput(chunk: string): void {
    this.history.noteOutput(chunk.length, Date.now());
    this.plainProgram.noteOutput(chunk);
  }

  noteRendered(): void {
    this.applyReports();
    if (!this.isActive) return;
    const now = Date.now();
    if (this.history.isSampleDue(now)) this.history.sample(this.readScreen(), this.status, now);
    this.schedule.noteOutput();
    if (this.isPlain) this.plainProgram.noteRendered();
  }

  noteUserInput(data: string): void {
    const typed = this.isActive ? typedInput(data) : '';
    if (typed || isWholePaste(data)) this.holdsTypedText = !holdsCommand(typed);
    if (typed === '') return;
    if (this.isOneOf('waiting_permission', 'needs_attention') || holdsCommand(typed))
      this.schedule.noteSignal();
    if (this.status === 'waiting_permission') {
      this.prompts.markTypedInto(Date.now());
      this.schedule.scheduleEvaluate();
    } else if (this.isPlain) {
      this.plainProgram.noteTyped(typed);
    }
  }

  // What the screen says

  /**
   * An early evaluation leaves an answered prompt alone that the tool has not taken off the screen yet, and says
   * nothing of a screen that may be half drawn.
   */
  private evaluate(isEarly = false): void {
    if (!this.isActive) return;
    const rows = this.readScreen();
    // It may become faint next.
    if (this.agentType === 'codex') this.readInputBox();
    const prompt = detectPermissionPrompt(rows);
    if (prompt) {
      if (!isEarly || this.status !== 'waiting_permission') this.showPrompt(prompt, rows);
    } else if (this.status === 'waiting_permission' && !this.prompts.noteMissing(Date.now())) {
      this.schedule.scheduleEvaluate();
    } else if (!this.isPlain) {
      this.evaluateAgent(rows, isEarly);
    } else if (this.status === 'waiting_permission' || this.isFlaggedDialogGone(rows)) {
      this.plainProgram.noteDialogGone();
    }
  }

  private showPrompt({ question }: PermissionPrompt, rows: string[]): void {
    const isNew = this.prompts.noteShown(question, withoutMarks(tailSignature(rows)), Date.now());
    this.plainProgram.stop();
    if (this.prompts.isAnswered) this.schedule.scheduleEvaluate();
    if (this.status === 'waiting_permission' && !isNew) return;
    const promptId = this.prompts.id;
    const reason = 'Agent is asking for permission';
    this.announce({ status: 'waiting_permission', reason, snippet: question, promptId }, isNew);
  }

  private evaluateAgent(rows: string[], isEarly: boolean): void {
    const { agentType, lifecycle } = this;
    const screenState = this.readScreenState(rows);
    const isDialogGone = tailSignature(rows) !== this.attentionSignature;
    const isReady = isInputReady(agentType, rows, screenState);
    lifecycle.noteScreen({ agentType, screenState, isReady, isDialogGone }, Date.now());
    const { protocolState, hookState, protocolReport } = lifecycle;
    const change = decideStatus({ agentType, protocolState, hookState, protocolReport, screenState, rows });
    if (change) {
      this.prompts.markAnswered();
      this.setStatus(change.status, change.reason, change.snippet);
      if (isIdle(this.status)) this.idleComposerBaseline ??= this.findIdleLine(rows);
    } else if (this.isStartingUp(rows)) {
      this.setStatus('starting', 'Agent is starting');
    } else if (!isEarly && !this.isStatusHeld(rows)) {
      this.setStatus('unknown', 'Waiting for recognizable terminal controls');
      this.maybeAskAdvisor(rows);
    }
  }

  /** Nothing is asked yet, and the input box may stand there before the tool takes a prompt. */
  private isStartingUp(rows: string[]): boolean {
    const showsInput = extractBottomComposerLine(rows) !== undefined || this.hidesState(rows);
    const mayAsk = looksLikeDialog(rows) && !showsInput;
    if (this.wasReady || this.status === 'unknown' || mayAsk) return false;
    if (this.status !== 'starting') return true;
    const timeLeft = this.statusSince + START_UP_MS - Date.now();
    if (timeLeft > 0) this.startUp.start(timeLeft, () => this.evaluate());
    return timeLeft > 0;
  }

  /** Whether the status stands although neither the tool nor the screen gives one. */
  private isStatusHeld(rows: string[]): boolean {
    if (this.sessionEnd.isArmed) return true;
    if (this.status === 'needs_attention') return tailSignature(rows) === this.attentionSignature;
    const isKnown = this.status === 'running' || (isIdle(this.status) && this.lifecycle.osc7501Active);
    if (isKnown && (this.lifecycle.hasCleared || !looksLikeDialog(rows))) return true;
    return this.wasReady && this.status !== 'unknown' && this.hidesState(rows);
  }

  /** Claude Code's input box does not always say what the agent does: not at first, and not while a draft stands. */
  private hidesState(rows: string[]): boolean {
    return this.agentType === 'claude' && showsClaudeInput(rows);
  }

  private isFlaggedDialogGone(rows: string[]): boolean {
    return this.status === 'needs_attention' && tailSignature(rows) !== this.attentionSignature;
  }

  maybeAskAdvisor(rows: string[]): void {
    if (!this.attention || this.agentType === 'shell' || this.status === 'needs_attention') return;
    void this.attention.ask(rows, Date.now()).then((flagged) => {
      if (!flagged || !this.isActive || this.status === 'waiting_permission') return;
      if (tailSignature(this.readScreen()) !== flagged.signature) return;
      this.attentionSignature = flagged.signature;
      this.plainProgram.stop();
      const snippet = flagged.summary || 'The agent is waiting for an answer';
      this.setStatus('needs_attention', 'Terminal looks blocked on a dialog (model check)', snippet);
    });
  }

  // Status changes

  setStatus(status: PtyStatus, reason: string, snippet = '', notify = false): void {
    const previous = this.status;
    if (status === 'running' && previous !== 'running') this.lifecycle.workSeq++;
    if (status === previous && !notify) return;
    const screen = this.readScreen();
    if (isIdle(status) && !isIdle(previous))
      this.idleComposerBaseline = this.findIdleLine(screen) ?? this.idleComposerBaseline;
    this.history.sample(screen, status, Date.now());
    this.announce({ status, reason, snippet }, notify);
  }

  /** Tells also when the status stays, as for a prompt that is announced again. */
  private announce(change: DetectedStatus, notify = false): void {
    this.status = change.status;
    this.statusSince = Date.now();
    if (this.status === 'agent_exited') this.terminal.beginProgram();
    if (this.status === 'running' || isIdle(this.status)) this.wasReady = true;
    this.options.onStatusDetected(change, notify);
  }

  private findIdleLine(rows: readonly string[]): string | undefined {
    const isNoHelp = hasFaintSuggestions(this.agentType) || this.holdsTypedText;
    return isNoHelp ? undefined : extractBottomComposerLine(rows);
  }
}

/** The cursor moves, and the bullets of what is under way blink. */
function withoutMarks(text: string): string {
  return text.replace(/^[^\p{L}\p{N}\n]+/gmu, '');
}

function isIdle(status: PtyStatus): boolean {
  return status === 'waiting_input' || status === 'completed';
}
