import { randomUUID } from 'node:crypto';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { DashboardArtifact } from '../../../shared/terminals/dashboard';
import { formatTerminalPaste } from '../../../shared/terminals/paste';
import type { AgentType, Displacement, PtyStatus, TerminalProgram } from '../../../shared/terminals/records';
import { AutopilotTexts } from '../input/autopilotTexts';
import { MouseSelection } from '../input/mouseSelection';
import { stopsTurn } from '../input/stopKey';
import { TerminalInputGate } from '../input/terminalInputGate';
import { UsersMenu } from '../input/usersMenu';
import type { AgentOutputMonitor } from '../monitor/agentMonitor';
import type { InputBox } from '../monitor/screen/composer';
import { Osc7501ProbeScanner } from '../monitor/signals/osc7501';
import type { PseudoTerminal, TerminalSize } from '../process/pseudoTerminal';
import { Scrollback } from '../process/scrollback';
import { RESULT_MAX_ROWS } from '../replies/screenReply';
import { bookmarkHandoffTranscript, type TranscriptReader } from '../replies/transcript';
import type { FlowControl } from './flowControl';
import { boundTaskText, DASHBOARD_TASK_MAX_CHARS } from './taskText';

const ALL_ROWS = 3000;

export interface PtySessionParts {
  id: string;
  title: string;
  /** "shell" until an agent is started in the terminal. */
  agentType: AgentType;
  cwd: string;
  displaced?: Displacement;
  projectId?: string;
  persona?: WorkbenchPersona;
  ptyProcess: PseudoTerminal;
  monitor: AgentOutputMonitor;
  exitMarker: string;
  flow: FlowControl;
  autopilotEnabled: boolean;
  autopilotGoal: string;
  launchModel?: string;
}

/** What is done to a terminal for others than its user. */
export interface SessionActions {
  writeInternal(session: PtySession, data: string): void;
  cancelAutopilot(session: PtySession): void;
  /** Sees to it that a submission which sets no agent to work does not count as pending for ever. */
  watchSubmission(session: PtySession, text: string): void;
}

/** The last captured reply, as the Autopilot reads it. */
export interface LastCapturedResult {
  summary: string;
  at: string;
  generation: string;
  workSeq: number;
}

/** The core's record of one terminal. A restart makes a new record: who holds an old one must notice. */
export class PtySession {
  readonly id: string;
  title: string;
  agentType: AgentType;
  readonly cwd: string;
  readonly displaced: Displacement | undefined;
  readonly projectId: string | undefined;
  persona: WorkbenchPersona | undefined;
  readonly ptyProcess: PseudoTerminal;
  readonly monitor: AgentOutputMonitor;
  readonly exitMarker: string;
  readonly flow: FlowControl;
  readonly oscProbeScanner = new Osc7501ProbeScanner();
  readonly inputGate = new TerminalInputGate();
  readonly scrollbackBuffer = new Scrollback();
  hasExited = false;
  /** Set while the terminal has another size, for its agent to see; pages may change it meanwhile. */
  sizeAfterRedraw: TerminalSize | undefined;
  /** The agent has printed over its own input line. */
  isOverprinted = false;

  /** Renewed with every agent that is launched in the terminal, and with every conversation that it begins. */
  generation: string = randomUUID();
  /** Grows with every human input and every launch. */
  inputRevision = 0;
  /** Unsent text stands in the agent's input box, as far as the keys tell; `hasDraft` looks for it, too. */
  draftDirty = false;
  /** It was the Autopilot that typed it. */
  autopilotDraft = false;
  /** The user's draft, as far as the keys tell. */
  userInputBuffer = '';
  readonly autopilotTexts = new AutopilotTexts();
  readonly usersMenu = new UsersMenu();
  readonly mouseSelection = new MouseSelection();
  /** Text was submitted, and the agent has neither begun nor settled. */
  pendingSubmit = false;
  /** Grows with every submission that may set no agent to work. */
  submissionSeq = 0;
  /** The shell's number for what Ctrl+Z has stopped here last. */
  stoppedJob: number | undefined;
  /** It is the agent, and nobody has called it back: what is typed reaches its shell, or what was started there since. */
  isStopped = false;
  /** It was so since the agent began: text of the shell may stand among the agent's. */
  wasStopped = false;
  /** A hand-over is being typed. */
  transferring = false;
  /** The agent has worked since it last settled: its reply is worth capturing. */
  sawWork = false;
  /** It has worked since it was started. Unlike the above, Ctrl+C does not take that back. */
  hasWorked = false;

  autopilotEnabled: boolean;
  autopilotGoal: string;
  launchModel: string | undefined;
  /** The agent tool's own name for its conversation. */
  cliSessionId: string | undefined;
  /** The user has given the tool a command of its own, such as /context: what it prints is no reply of the agent. */
  runsOwnCommand = false;
  /** What the agent said at the end of its last turn, by the tool's own account; nothing while it works. */
  toldReply: string | undefined;
  lastCapturedResult: LastCapturedResult | undefined;

  dashboardStartedAt = Date.now();
  dashboardRunningMs = 0;
  dashboardRunningSince: number | undefined;
  dashboardInstruction: { id: string; text: string } | undefined;
  dashboardArtifacts: { snapshotId: string; items: DashboardArtifact[] } | undefined;

  agentSendReleaseTimer: NodeJS.Timeout | undefined;
  resultTimer: NodeJS.Timeout | undefined;

  constructor(
    parts: PtySessionParts,
    private readonly actions: SessionActions,
  ) {
    this.id = parts.id;
    this.title = parts.title;
    this.agentType = parts.agentType;
    this.cwd = parts.cwd;
    this.displaced = parts.displaced;
    this.projectId = parts.projectId;
    this.persona = parts.persona;
    this.ptyProcess = parts.ptyProcess;
    this.monitor = parts.monitor;
    this.exitMarker = parts.exitMarker;
    this.flow = parts.flow;
    this.autopilotEnabled = parts.autopilotEnabled;
    this.autopilotGoal = parts.autopilotGoal;
    this.launchModel = parts.launchModel;
  }

  status(): PtyStatus {
    return this.monitor.getStatus();
  }

  rows(): string[] {
    return this.monitor.readRows(RESULT_MAX_ROWS);
  }

  allRows(): string[] {
    return this.monitor.readRows(ALL_ROWS);
  }

  /** Reads the answer to this prompt from the agent's own record, where it keeps one. */
  bookmarkTranscript(prompt: string): TranscriptReader | undefined {
    return bookmarkHandoffTranscript(this.agentType, this.cwd, prompt, this.cliSessionId);
  }

  /** Resolves when the monitor has seen all output received so far. */
  flush(): Promise<void> {
    return this.monitor.flush();
  }

  pasteReady(): boolean {
    return this.monitor.acceptsPaste();
  }

  /** Writes past the input gate. */
  write(data: string): void {
    this.actions.writeInternal(this, data);
  }

  /**
   * The screen tells whether text stands unsent in the agent's input box: keys do not say what a dialog, a completion
   * or the tool's history has made of a line. They count only until they can be seen there, and while a dialog hides
   * the box.
   */
  hasDraft(): boolean {
    const box = this.autopilotDraft || this.inputGate.isKeyFresh ? undefined : this.monitor.inputBox();
    if (!box) return this.draftDirty;
    if (this.isUsers(box)) return true;
    this.forgetDraft();
    return false;
  }

  /**
   * What the user has opened has the agent's keys, and is theirs to close, like the shell in front of a stopped agent. A
   * question of the agent is none of that, but may stand in front of it.
   */
  isInUsersMenu(): boolean {
    const { monitor } = this;
    if (this.isStopped || monitor.showsUsersView()) return true;
    return this.usersMenu.look(() => monitor.inputCover() !== undefined) && !monitor.showsOwnQuestion();
  }

  /**
   * Whether this key copies what the user has selected, moves only what they read, or is for the shell in front of a
   * stopped agent. The agent gets nothing of it.
   */
  isForReader(key: string): boolean {
    const { agentType, monitor, mouseSelection } = this;
    if (this.isStopped) return true;
    if (agentType === 'shell' || ['agent_exited', 'exited'].includes(this.status())) return false;
    if (agentType !== 'codex') return key === '\x03' && mouseSelection.exists;
    // Codex says what its keys do now, but not yet after a text that was typed just before.
    return !(this.draftDirty && this.inputGate.isKeyFresh) && monitor.isReadingKey(key);
  }

  /** What a text typed now would meet in place of the agent's empty input box. */
  inputObstacle(): TerminalProgram['obstacle'] {
    return this.monitor.inputCover() ?? (this.hasDraft() ? 'draft' : undefined);
  }

  /** Whether the input box shows text that the Autopilot has not written. */
  showsDraft(): boolean {
    const box = this.monitor.inputBox();
    return box !== undefined && this.isUsers(box);
  }

  /** What the user adds to a text of the Autopilot, or brings back from the tool's history, is theirs. */
  noteUserKey(keys: string, writesText: boolean): void {
    const box = this.autopilotTexts.isEmpty ? undefined : this.monitor.inputBox();
    const mayBringBack = box?.text === '' && stopsTurn(keys);
    if (box && (writesText || !this.isAutopilots(box))) this.autopilotTexts.clear();
    this.inputRevision++;
    this.autopilotDraft = false;
    if (mayBringBack) this.autopilotTexts.expectPrompt(this.inputRevision);
  }

  forgetDraft(): void {
    this.draftDirty = false;
    this.userInputBuffer = '';
    this.inputGate.clearDraft();
  }

  private isUsers(box: InputBox): boolean {
    return box.text !== '' && !this.isAutopilots(box);
  }

  private isAutopilots(box: InputBox): boolean {
    return this.autopilotTexts.find(box, this.inputRevision) !== undefined;
  }

  /** Pastes a text into the agent's input box; it is a draft of the user like one typed by hand. */
  typeDraft(text: string): void {
    this.autopilotTexts.forget();
    this.draftDirty = true;
    this.userInputBuffer = boundTaskText(text, DASHBOARD_TASK_MAX_CHARS);
    this.inputGate.noteDraft();
    this.write(formatTerminalPaste(text, true));
  }

  submitDraft(): void {
    const text = this.userInputBuffer;
    this.pendingSubmit = true;
    this.forgetDraft();
    this.write('\r');
    this.actions.watchSubmission(this, text);
  }

  /** Someone else types here now: what the Autopilot is about to do in this terminal is void. */
  cancelAutopilot(): void {
    this.actions.cancelAutopilot(this);
  }

  /** Forgets the agent that ran before: another one is being launched. */
  beginAgent(agentType: AgentType, launchModel: string | undefined): void {
    this.cliSessionId = undefined;
    this.monitor.startAgent(agentType);
    this.agentType = agentType;
    this.launchModel = launchModel;
    this.dashboardRunningSince = undefined;
    this.dashboardRunningMs = 0;
    this.dashboardStartedAt = Date.now();
    this.inputRevision++;
    this.beginConversation();
    this.autopilotDraft = false;
    this.autopilotTexts.forget();
    this.usersMenu.forget();
    this.forgetStoppedJob();
    this.wasStopped = false;
    this.forgetDraft();
    this.resetInput();
  }

  /** An agent begins. What is still stopped is another program, or another agent. */
  forgetStoppedJob(): void {
    this.stoppedJob = undefined;
    this.isStopped = false;
  }

  /** The agent knows nothing any more of what it was told and has answered. */
  beginConversation(): void {
    this.generation = randomUUID();
    this.pendingSubmit = false;
    this.sawWork = false;
    this.runsOwnCommand = false;
    this.toldReply = undefined;
    this.lastCapturedResult = undefined;
    this.dashboardInstruction = undefined;
    this.dashboardArtifacts = undefined;
  }

  resetInput(): void {
    clearTimeout(this.agentSendReleaseTimer);
    this.inputGate.reset();
    this.oscProbeScanner.reset();
  }
}

/** The live terminals, in the order of their creation. */
export class LiveSessions {
  private readonly sessions = new Map<string, PtySession>();

  get(id: string): PtySession | undefined {
    return this.sessions.get(id);
  }

  all(): PtySession[] {
    return [...this.sessions.values()];
  }

  add(session: PtySession): void {
    this.sessions.set(session.id, session);
  }

  remove(session: PtySession): void {
    if (this.isLive(session)) this.sessions.delete(session.id);
  }

  /** Whether this is still the record of its terminal. Every delayed step asks before it acts. */
  isLive(session: PtySession): boolean {
    return this.sessions.get(session.id) === session;
  }
}
