import type { AgentType, PtyStatus } from '../../../../shared/terminals/records';
import type { ScreenState } from '../screen/screenState';
import type { AgentHookEvent } from './hookEvent';
import type { Osc7501Report } from './osc7501';

const STOP_HOOK_OSC_GRACE_MS = 600;
const LATE_HOOK_TOOL_GRACE_MS = 1200;
const LATE_HOOK_EVENT_GRACE_MS = 200;
const BLOCKED_REPORT_HOLD_MS = 300;
const PERMISSION_HOOK_HOLD_MS = 1500;

/** A working line may stand this long after the turn's end. */
const LAST_FRAME_MS = 500;

const HIDDEN_TITLE_PROMPT = /^Generate a concise, single-line task title\b/;

export interface ScreenSigns {
  agentType: AgentType;
  screenState: ScreenState | undefined;
  /** The tool waits for a prompt. */
  isReady: boolean;
  /** The screen is another one than that which was flagged for attention. */
  isDialogGone: boolean;
}

/**
 * What an agent tool says about itself: hook events and status reports. The later one decides; signals that
 * come late or out of order are dropped.
 */
export class AgentLifecycle {
  /** A hook event arrived, or a report of a tool whose screen is not read. */
  hookActive = false;
  /** A report was read since the agent started. */
  osc7501Active = false;
  hookState: PtyStatus | undefined;
  protocolState: PtyStatus | undefined;
  protocolReport: Osc7501Report | undefined;
  /** The tool has taken its last report back, and told nothing since: mostly it is about to end. */
  hasCleared = false;
  /** It reports, has not taken its last report back, and nobody has judged by the screen since. */
  isReporting = false;
  /** Steps with every event, so that a deferred step can tell that something newer has come. */
  lifecycleSeq = 0;
  /** Steps whenever work starts or ends; only compared with an earlier value. */
  workSeq = 0;

  private lastOscIdleAt = 0;
  private lastReportedBlockedAt = 0;
  private lastHookStopAt = 0;
  private lastStopHookEventAt = 0;
  private pendingPermissionHookAt = 0;
  private sawWorkingScreen = false;

  /** What the tool said last. */
  get toldState(): PtyStatus | undefined {
    return this.protocolState ?? this.hookState;
  }

  startAgent(): void {
    this.forgetStates();
    this.lifecycleSeq++;
    this.hookActive = false;
    this.osc7501Active = false;
    this.isReporting = false;
    this.lastOscIdleAt = 0;
    this.lastReportedBlockedAt = 0;
    this.lastHookStopAt = 0;
    this.lastStopHookEventAt = 0;
  }

  leaveAgent(): void {
    this.forgetStates();
    this.lifecycleSeq++;
  }

  /** The Autopilot judged what the agent does. The kept report stays. */
  calibrate(state: PtyStatus): void {
    this.lifecycleSeq++;
    this.protocolState = undefined;
    this.isReporting = false;
    this.hookState = state;
    this.sawWorkingScreen = false;
    if (state === 'waiting_input') this.pendingPermissionHookAt = 0;
  }

  /** Takes a status report; false when it changes no status. */
  takeReport(report: Osc7501Report, status: PtyStatus, now: number): boolean {
    this.osc7501Active = true;
    this.isReporting = report.state !== 'clear';
    if (report.state === 'clear') {
      const wasWorking = this.protocolState === 'running' || status === 'running';
      this.setProtocol(undefined);
      this.hasCleared = true;
      if (wasWorking) this.lastOscIdleAt = now;
      return false;
    }
    if (report.state === 'running' && now - this.lastHookStopAt < STOP_HOOK_OSC_GRACE_MS) return false;

    this.lifecycleSeq++;
    if (this.toldState !== 'running') this.sawWorkingScreen = false;
    this.setProtocol(report);
    this.hookState = undefined;
    if (report.state === 'running') {
      this.lastHookStopAt = 0;
      this.lastOscIdleAt = 0;
    }
    if (report.state === 'waiting_input' || report.state === 'completed') this.lastOscIdleAt = now;
    if (report.state !== 'needs_attention') this.pendingPermissionHookAt = 0;
    if (report.state === 'needs_attention') this.lastReportedBlockedAt = now;
    if (report.state === 'running' || report.state === 'completed') this.workSeq++;
    return true;
  }

  /** Also comes while a turn goes on: late, or after the tool has shortened the conversation. */
  takeSessionStart(): void {
    if (this.protocolState === 'running') return;
    this.setProtocol(undefined);
    this.hookState = 'waiting_input';
    this.pendingPermissionHookAt = 0;
  }

  /** Whether a UserPromptSubmit, PreToolUse or PostToolUse comes too late to say anything about now. */
  isLateWorkHook(event: AgentHookEvent, now: number): boolean {
    if (event.at > 0 && event.at < this.lastStopHookEventAt) return true;
    if (this.precedesBlock(event)) return true;
    if (event.event === 'UserPromptSubmit') return false;
    const followsStop = now - this.lastHookStopAt < LATE_HOOK_TOOL_GRACE_MS;
    return followsStop || this.comesWithQuestion(event, now) || this.followsIdleReport(event, now);
  }

  /** Events travel apart from the output. One that a question or a failure has overtaken would hide it for good. */
  private precedesBlock({ at }: AgentHookEvent): boolean {
    return this.protocolState === 'needs_attention' && at > 0 && at <= this.lastReportedBlockedAt;
  }

  /** The tool announces the command and asks for permission at once; the two arrive in any order. */
  private comesWithQuestion({ event }: AgentHookEvent, now: number): boolean {
    const isBlocked = this.protocolState === 'needs_attention';
    return isBlocked && event === 'PreToolUse' && now - this.lastReportedBlockedAt <= BLOCKED_REPORT_HOLD_MS;
  }

  private followsIdleReport({ at }: AgentHookEvent, now: number): boolean {
    if (this.protocolState !== 'waiting_input' && this.protocolState !== 'completed') return false;
    const wasPostedBefore = at > 0 && at <= this.lastOscIdleAt + LATE_HOOK_EVENT_GRACE_MS;
    return wasPostedBefore || now - this.lastOscIdleAt < LATE_HOOK_TOOL_GRACE_MS;
  }

  /** Work goes on after the last Stop and the last idle report. */
  noteWork(): void {
    this.lastHookStopAt = 0;
    this.lastOscIdleAt = 0;
  }

  takeWorkHook(): void {
    if (this.toldState !== 'running') this.sawWorkingScreen = false;
    this.setProtocol(undefined);
    this.hookState = 'running';
    this.pendingPermissionHookAt = 0;
    this.workSeq++;
  }

  takePermissionRequest(now: number): void {
    this.pendingPermissionHookAt = now;
  }

  wasPermissionRequested(now: number): boolean {
    return now - this.pendingPermissionHookAt < PERMISSION_HOOK_HOLD_MS;
  }

  takeUnansweredRequest(): void {
    this.setProtocol(undefined);
    this.hookState = 'needs_attention';
  }

  /**
   * Beside the terminal's conversation Codex holds others, one to find a title, and tells when they end. While
   * its own reports say that it works or waits for an answer, the end is not that of the terminal's turn.
   */
  isOtherConversation(event: AgentHookEvent): boolean {
    if (event.agentType !== 'codex' || event.event !== 'Stop') return false;
    if (HIDDEN_TITLE_PROMPT.test(event.codexReply?.prompt ?? '')) return true;
    const isBlocked = this.protocolState === 'needs_attention' && this.protocolReport?.rawState === 'blocked';
    return this.protocolState === 'running' || isBlocked;
  }

  takeStop(event: AgentHookEvent, now: number): void {
    this.workSeq++;
    this.lastStopHookEventAt = Math.max(this.lastStopHookEventAt, event.at);
    this.pendingPermissionHookAt = 0;
    // A tool that has reported the turn's end itself said more: whether it was answered, stopped or failed.
    if (this.protocolState !== undefined && this.protocolState !== 'running') return;
    this.lastHookStopAt = now;
    this.setProtocol(undefined);
    this.hookState = stateAfterTurn(event.agentType);
  }

  /**
   * The screen stands in for what the tool does not tell. A prompt from the queue begins in silence: only the
   * working line shows it. A refused or interrupted turn ends in silence: the working line is gone and the input
   * box is ready. Without reports a question may come in silence, too.
   */
  noteScreen({ agentType, screenState, isReady, isDialogGone }: ScreenSigns, now: number): void {
    const isFlagged = this.hookState === 'needs_attention';
    if (isFlagged && !isDialogGone) return;
    const hadWorkingScreen = this.toldState === 'running' && this.sawWorkingScreen;
    if (screenState === 'running') {
      this.sawWorkingScreen = true;
      if (this.hookState && now - this.lastHookStopAt > LAST_FRAME_MS) this.hookState = 'running';
    } else if (isReady && (isFlagged || hadWorkingScreen)) {
      this.setProtocol(undefined);
      this.isReporting = false;
      this.hookState = stateAfterTurn(agentType);
      this.workSeq++;
    } else if (screenState === 'needs_attention' && hadWorkingScreen && !this.osc7501Active) {
      this.hookState = 'needs_attention';
    }
  }

  private setProtocol(report: Osc7501Report | undefined): void {
    this.protocolReport = report;
    this.hasCleared = false;
    this.protocolState = report?.state === 'clear' ? undefined : report?.state;
  }

  private forgetStates(): void {
    this.setProtocol(undefined);
    this.hookState = undefined;
    this.pendingPermissionHookAt = 0;
    this.sawWorkingScreen = false;
  }
}

function stateAfterTurn(agentType: AgentType): PtyStatus {
  return agentType === 'pi' ? 'completed' : 'waiting_input';
}
