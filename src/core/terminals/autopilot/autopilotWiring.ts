import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { Settings } from '../../../shared/settings/records';
import type { InputListener } from '../humanInput';
import type { DetectedStatus } from '../monitor/detectedStatus';
import { printableText } from '../replies/terminalText';
import type { LiveSessions, PtySession } from '../session/ptySession';
import { boundTaskText, DASHBOARD_TASK_MAX_CHARS } from '../session/taskText';
import { AutopilotSession, type TerminalHandle } from './autopilotSession';
import { AutopilotSweep } from './autopilotSweep';
import type { AutopilotController, GoalChat } from './controller';

/** Makes the Autopilot's parts when they are first needed. */
export interface AutopilotFactory {
  controller(): AutopilotController;
  /** `syncSessions` tells the controller of all terminals as they are now. */
  goalChat(syncSessions: () => void): GoalChat;
}

export interface AutopilotWiringParts {
  sessions: LiveSessions;
  terminal: TerminalHandle;
  getSettings(): Settings;
  create: AutopilotFactory;
  /** Looks for agents that ended without a word; at the beginning of every sweep. */
  checkBareShellExits(): Promise<void>;
}

/** Between the terminals and the Autopilot, which is made when the first terminal is. */
export class AutopilotWiring implements InputListener {
  readonly sweepTimer: AutopilotSweep;
  private controller: AutopilotController | undefined;
  private goalChat: GoalChat | undefined;

  constructor(private readonly parts: AutopilotWiringParts) {
    this.sweepTimer = new AutopilotSweep({
      getSettings: parts.getSettings,
      hasActiveAutopilotGoalRuns: () => this.hasActiveAutopilotGoalRuns(),
      sweep: () => this.sweepAutopilot(),
    });
  }

  getAutopilot(): AutopilotController {
    this.controller ??= this.parts.create.controller();
    return this.controller;
  }

  getAutopilotGoalChat(): GoalChat {
    this.goalChat ??= this.parts.create.goalChat(() => this.getAutopilot().syncSessions(this.adapters()));
    return this.goalChat;
  }

  autopilotSession(session: PtySession): AutopilotSession {
    return new AutopilotSession(session, this.parts.terminal);
  }

  adapters(): AutopilotSession[] {
    return this.parts.sessions.all().map((session) => this.autopilotSession(session));
  }

  hasActiveAutopilotGoalRuns(): boolean {
    return this.controller?.hasActiveGoalRuns() ?? false;
  }

  sweepAutopilot(): void {
    void this.parts.checkBareShellExits();
    try {
      this.getAutopilot().sweep(this.adapters());
    } catch (error) {
      console.error('[Autopilot] The sweep failed:', error);
    }
  }

  sessionStarted(session: PtySession, initialPrompt = ''): void {
    this.getAutopilot().syncSessions([this.autopilotSession(session)]);
    if (initialPrompt.trim()) this.noteInstruction(session, initialPrompt, 'user');
  }

  agentLaunched(session: PtySession): void {
    this.getAutopilot().syncSessions([this.autopilotSession(session)]);
  }

  handoverDispatched(session: PtySession, text: string): void {
    this.getAutopilot().syncSessions([this.autopilotSession(session)]);
    this.noteInstruction(session, text, 'handover');
  }

  /** The text was submitted to the agent in the user's name. */
  noteInstruction(session: PtySession, text: string, source: 'user' | 'handover'): void {
    session.sawWork = true;
    const instruction = this.getAutopilot().noteManualInstruction(session.id, text, source);
    rememberDashboardInstruction(session, instruction, text);
  }

  /** True when the Autopilot has taken a new permission prompt over. */
  statusChanged(session: PtySession, { status, snippet }: DetectedStatus, isNewAlert: boolean): boolean {
    return this.getAutopilot().onStatus(this.autopilotSession(session), status, snippet, isNewAlert);
  }

  noteUserInput(
    session: PtySession,
    { data, texts, submitted, latest }: Parameters<InputListener['noteUserInput']>[1],
  ): void {
    const instruction = this.getAutopilot().noteUserInput(session.id, data, texts, submitted);
    if (latest) rememberDashboardInstruction(session, instruction, latest);
  }

  /** The tool has got this prompt, whatever the keys seemed to write. */
  promptTold(session: PtySession, prompt: string): void {
    const text = printableText(prompt).trim();
    const instruction = this.getAutopilot().correctUserInstruction(session.id, text);
    rememberDashboardInstruction(session, instruction, text);
  }

  /** The tool has told what the agent said, perhaps only after the turn. */
  replyTold(session: PtySession, reply: string): void {
    this.getAutopilot().correctTurnSummary(session.id, reply);
  }

  userSubmitSettled(session: PtySession, workCompleted: boolean): void {
    this.getAutopilot().clearIdleUserSubmit(session.id, workCompleted ? { workCompleted } : undefined);
    if (this.hasActiveAutopilotGoalRuns()) this.sweepAutopilot();
  }

  /** Someone else types here now. */
  cancel(session: PtySession): void {
    this.getAutopilot().noteUserInput(session.id);
  }

  forget(session: PtySession): void {
    this.getAutopilot().forget(session.id);
  }

  shutDown(): void {
    this.controller?.prepareShutdown();
    this.sweepTimer.stop();
  }

  async written(): Promise<void> {
    await this.controller?.written();
  }
}

/** Keeps what the agent was last asked to do, for the dashboard. The text is the whole one, not the noted part. */
function rememberDashboardInstruction(
  session: PtySession,
  instruction: ContextInstruction | undefined,
  text: string,
): void {
  const task = printableText(text).trim();
  if (instruction?.kind !== 'work' || !task) return;
  session.dashboardInstruction = { id: instruction.id, text: boundTaskText(task, DASHBOARD_TASK_MAX_CHARS) };
}
