import type { WorkbenchPersona } from '../../../shared/persona';
import { formatAgentPrompt } from '../../../shared/terminals/paste';
import type { AgentType, PermissionDecision, PtyStatus } from '../../../shared/terminals/records';
import type { InputBox } from '../monitor/screen/composer';
import type { RecentContentChanges } from '../monitor/screen/contentHistory';
import type { TerminalSnapshot } from '../monitor/screen/monitorViews';
import { withReplyInSight } from '../replies/earlierText';
import { bottomRows } from '../results/screenTarget';
import type { LastCapturedResult, PtySession } from '../session/ptySession';

/** What an adapter may do with its terminal. */
export interface TerminalHandle {
  isLive(session: PtySession): boolean;
  writeInternal(session: PtySession, data: string): void;
  /** Writes what the user typed while the Autopilot did. */
  flushHeldHumanInput(session: PtySession): void;
  /** An old draft still stands in the input box; the Autopilot stays out for as long as it does. */
  draftKept(session: PtySession): void;
  alertUser(session: PtySession, question: string, reason: string): void;
}

const HOLD_MS = 1500;

/**
 * The Autopilot's only way to read a terminal or to type into it. It never types over the user's unsent text,
 * into a question that the agent asks, or between the keys of somebody else. An adapter of a terminal that was
 * restarted does nothing.
 */
export class AutopilotSession {
  readonly id: string;
  readonly title: string;
  readonly agentType: AgentType;
  readonly cwd: string;

  constructor(
    private readonly session: PtySession,
    private readonly terminal: TerminalHandle,
  ) {
    this.id = session.id;
    this.title = session.title;
    this.agentType = session.agentType;
    this.cwd = session.cwd;
  }

  generation(): string {
    return this.session.generation;
  }

  inputRevision(): number {
    return this.session.inputRevision;
  }

  projectId(): string | undefined {
    return this.session.projectId;
  }

  persona(): WorkbenchPersona | undefined {
    return this.session.persona;
  }

  lastResult(): LastCapturedResult | undefined {
    return this.session.lastCapturedResult;
  }

  enabled(): boolean {
    return this.session.autopilotEnabled;
  }

  hasPendingSubmit(): boolean {
    return this.session.pendingSubmit;
  }

  /**
   * Unsent text of the user stands in the input box, or what they have opened in its place. A minute's thought is no
   * reason to lose what can be seen there.
   */
  hasActiveDraft(): boolean {
    const { session } = this;
    if (session.isInUsersMenu()) return true;
    if (session.autopilotDraft || !session.hasDraft()) return false;
    if (!session.inputGate.isDraftExpired()) return true;
    const isShown = session.showsDraft();
    if (isShown) this.terminal.draftKept(session);
    else session.forgetDraft();
    return isShown;
  }

  isInUsersMenu(): boolean {
    return this.session.isInUsersMenu();
  }

  /** The status as it concerns whoever wants to type: a terminal in use is none that waits for input. */
  status(): PtyStatus {
    const { session } = this;
    const status = this.rawStatus();
    if (status === 'exited' || status === 'agent_exited') return status;
    if (session.transferring) return 'needs_attention';
    if (status === 'running' || status === 'waiting_permission') return status;
    const isInUse = this.hasActiveDraft() || session.autopilotDraft || session.pendingSubmit;
    return isInUse ? 'needs_attention' : status;
  }

  rawStatus(): PtyStatus {
    return this.session.status();
  }

  /** What the agent says, also while its user reads earlier text, or has been in its shell. */
  readRows(count: number): string[] {
    return withReplyInSight(bottomRows(this.session, count), this.toldReply(), this.session.wasStopped);
  }

  /** The end of the agent's last turn in the tool's own words; nothing while it works. */
  toldReply(): string | undefined {
    return this.session.toldReply;
  }

  /** What the tool has printed for a command of its own is no turn of the agent. */
  runsOwnCommand(): boolean {
    return this.session.runsOwnCommand;
  }

  /** It has been given nothing to do since it was started: what is asked now comes with its start. */
  isNew(): boolean {
    return !this.session.sawWork && !this.session.hasWorked;
  }

  promptQuestion(): string | null {
    return this.session.monitor.promptQuestion();
  }

  workSeq(): number {
    return this.session.monitor.getWorkSeq();
  }

  snapshot(rows: number): TerminalSnapshot {
    return this.session.monitor.getTerminalSnapshot(rows);
  }

  recentContentChanges(windowMs: number): RecentContentChanges {
    return this.session.monitor.getRecentContentChanges(windowMs);
  }

  /** What is written in the agent's input box, while that can be read. */
  inputBox(): InputBox | undefined {
    return this.session.monitor.inputBox();
  }

  /** The text of the Autopilot that stands in the input box, whole or in part: its Enter has not come through. */
  ownText(): string | undefined {
    const box = this.inputBox();
    return box && this.session.autopilotTexts.find(box, this.inputRevision());
  }

  protocolBlockedKind(): string | undefined {
    return this.session.monitor.getProtocolReport()?.kind;
  }

  /** Its last turn has ended in an error, and nothing stands in place of its input box. */
  hasFailed(): boolean {
    return this.session.monitor.hasFailed() && this.inputBox() !== undefined;
  }

  flush(): Promise<void> {
    return this.session.flush();
  }

  canAnswerPermission(): boolean {
    return !this.session.transferring && !this.hasActiveDraft();
  }

  canOperateTerminal(): boolean {
    return !this.session.transferring && !this.hasActiveDraft() && !this.session.pendingSubmit;
  }

  approve(): boolean {
    return this.answer('approve');
  }

  deny(): boolean {
    return this.answer('deny');
  }

  /**
   * Types a text, or with a lone carriage return submits the text typed before. False when nothing was
   * written. Throws when a question came up in between: whether the text was sent is then uncertain.
   */
  type(data: string): boolean {
    const { session } = this;
    if (!this.isLive() || session.transferring || this.wouldMeetDraft() || session.pendingSubmit)
      return false;
    return data === '\r' ? this.submit() : this.typeText(data);
  }

  /** Raw keys, such as those that move through a menu. */
  sendKeys(bytes: string): boolean {
    const { session } = this;
    if (!this.isLive() || session.transferring || this.wouldMeetDraft()) return false;
    if (bytes.includes('\r')) {
      session.sawWork = true;
      this.clearOwnDraft();
    }
    this.writeKeys(bytes);
    return true;
  }

  clearPendingSubmit(): void {
    if (!this.isLive()) return;
    this.session.pendingSubmit = false;
    if (this.clearOwnDraft()) this.terminal.flushHeldHumanInput(this.session);
  }

  calibrateIdle(reason: string): boolean {
    const { session } = this;
    if (!this.isLive()) return false;
    session.pendingSubmit = false;
    // That the agent is idle says nothing against a text of the user that stands in its box.
    if (!session.showsDraft()) {
      session.autopilotDraft = false;
      session.forgetDraft();
    }
    this.terminal.flushHeldHumanInput(session);
    return session.monitor.calibrateIdle(reason);
  }

  calibrateAttention(reason: string, snippet: string): boolean {
    if (!this.isLive()) return false;
    this.clearPendingSubmit();
    return this.session.monitor.calibrateAttention(reason, snippet);
  }

  calibrateRunning(reason: string): boolean {
    if (!this.isLive()) return false;
    this.clearPendingSubmit();
    return this.session.monitor.calibrateRunning(reason);
  }

  alertUser(question: string, reason: string): void {
    if (this.isLive()) this.terminal.alertUser(this.session, question, reason);
  }

  private isLive(): boolean {
    return this.terminal.isLive(this.session);
  }

  /** Keys may have told that a line was gone which the box still shows. */
  private wouldMeetDraft(): boolean {
    return this.hasActiveDraft() || (!this.session.autopilotDraft && this.session.showsDraft());
  }

  /** A key for a dialog that has just gone ends up in the input box. */
  private writeKeys(bytes: string): void {
    const { session } = this;
    if (/^[^\x00-\x1f\x7f]+/.test(bytes)) session.autopilotTexts.add(bytes, session.inputRevision);
    this.terminal.writeInternal(session, bytes);
  }

  private answer(decision: PermissionDecision): boolean {
    const { session } = this;
    if (!this.isLive() || !this.canAnswerPermission()) return false;
    return session.monitor.answerPrompt(decision, (keys) => {
      if (this.isLive()) this.writeKeys(keys);
    });
  }

  private typeText(data: string): boolean {
    const { session } = this;
    if (this.rawStatus() === 'waiting_permission' || this.promptQuestion() !== null) return false;
    session.autopilotTexts.add(data, session.inputRevision);
    session.autopilotDraft = true;
    session.draftDirty = true;
    session.inputGate.beginAgentSend();
    clearTimeout(session.agentSendReleaseTimer);
    session.agentSendReleaseTimer = setTimeout(() => this.terminal.flushHeldHumanInput(session), HOLD_MS);
    this.terminal.writeInternal(session, formatAgentPrompt(data, session.monitor.acceptsPaste()));
    return true;
  }

  private submit(): boolean {
    const { session } = this;
    // An agent that goes to work by itself takes the mark from the draft, but not the text.
    const hasOwnText = session.autopilotDraft || session.inputGate.isHolding;
    if (this.promptQuestion() !== null) {
      if (!hasOwnText) return false;
      this.terminal.flushHeldHumanInput(session);
      throw new Error('The agent asks a question: the text before it was not submitted');
    }
    session.autopilotTexts.noteSubmitted();
    session.autopilotDraft = false;
    session.draftDirty = false;
    session.pendingSubmit = true;
    session.runsOwnCommand = false;
    session.sawWork = true;
    this.terminal.writeInternal(session, '\r');
    this.terminal.flushHeldHumanInput(session);
    return true;
  }

  /** True when the draft was the Autopilot's own. */
  private clearOwnDraft(): boolean {
    const { session } = this;
    if (!session.autopilotDraft) return false;
    session.autopilotDraft = false;
    session.draftDirty = false;
    return true;
  }
}
