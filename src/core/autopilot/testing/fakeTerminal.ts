import type { AgentType } from '../../../shared/terminals/records';
import { AutopilotSession } from '../../terminals/autopilot/autopilotSession';
import type { AutopilotController } from '../../terminals/autopilot/controller';
import { HumanInput } from '../../terminals/humanInput';
import { AgentOutputMonitor } from '../../terminals/monitor/agentMonitor';
import { FlowControl } from '../../terminals/session/flowControl';
import { LiveSessions, PtySession } from '../../terminals/session/ptySession';
import { SessionStatus } from '../../terminals/status/sessionStatus';
import { NO_PROGRAM } from '../../terminals/testing/scriptedAgent';
import { FakeAgent, type Writer } from './fakeAgent';

const EXIT_MARKER = 'ended';

/** What terminals tell the Autopilot. */
export type Steering = Pick<
  AutopilotController,
  | 'syncSessions'
  | 'onStatus'
  | 'sweep'
  | 'noteUserInput'
  | 'noteManualInstruction'
  | 'clearIdleUserSubmit'
  | 'forget'
>;

export interface TerminalOptions {
  agentType?: AgentType;
  cwd?: string;
  projectId?: string;
}

/**
 * A terminal with a `FakeAgent` in it. Only the program is false: monitor, input gate and adapter are the real ones,
 * so the rules about drafts and held keys are, too. Nothing is seen before the clock moves.
 */
export class FakeTerminal {
  readonly agent = new FakeAgent((data) => this.session.monitor.onData(data));
  readonly session: PtySession;
  readonly adapter: AutopilotSession;
  /** What the user was alerted to, by the Autopilot or by a prompt that it has not taken over. */
  readonly alerts: string[] = [];
  /** All keys of the user, also those that were held back. */
  readonly pressed: string[] = [];
  /** The Autopilot has written something. */
  onAutopilotInput: () => void = () => {};
  private readonly sessions = new LiveSessions();
  private readonly input: HumanInput;
  private writer: Writer = 'user';

  constructor(
    readonly id: string,
    private readonly steering: Steering,
    onSubmitSettled: () => void,
    options: TerminalOptions = {},
  ) {
    this.input = new HumanInput(
      this.sessions,
      {
        noteUserInput: (_, { data, texts, submitted }) => steering.noteUserInput(id, data, texts, submitted),
        userSubmitSettled: (_, workCompleted) => {
          steering.clearIdleUserSubmit(id, workCompleted ? { workCompleted } : undefined);
          onSubmitSettled();
        },
      },
      { invalidateHandoff: () => {} },
    );
    this.session = this.createSession(options);
    this.sessions.add(this.session);
    this.adapter = new AutopilotSession(this.session, {
      isLive: (session) => this.sessions.isLive(session),
      writeInternal: (session, data) => {
        this.writer = 'autopilot';
        this.input.writeInternal(session, data);
        this.onAutopilotInput();
      },
      flushHeldHumanInput: (session) => this.input.flushHeldHumanInput(session),
      draftKept: () => {},
      alertUser: (_, question) => this.alerts.push(question),
    });
    steering.syncSessions([this.adapter]);
    this.agent.show();
  }

  get isOpen(): boolean {
    return this.sessions.isLive(this.session);
  }

  /** The person at the terminal presses keys; each argument arrives as one piece. */
  press(...keys: string[]): void {
    for (const data of keys) {
      this.pressed.push(data);
      this.input.write(this.session, data);
    }
  }

  /** A hand-over begins to type here; the answer submits it. */
  beginHandover(text: string): () => void {
    this.session.transferring = true;
    this.session.cancelAutopilot();
    this.session.typeDraft(text);
    return () => {
      this.session.submitDraft();
      this.session.transferring = false;
      this.steering.noteManualInstruction(this.id, text, 'handover');
    };
  }

  exitAgent(): void {
    this.agent.exit(EXIT_MARKER);
  }

  relaunchAgent(): void {
    this.session.beginAgent(this.session.agentType, undefined);
    this.steering.syncSessions([this.adapter]);
    this.agent.relaunch();
  }

  close(): void {
    this.sessions.remove(this.session);
    this.session.monitor.dispose();
    this.steering.forget(this.id);
  }

  private createSession({ agentType = 'claude', cwd = '/work/shop', projectId = 'shop' }: TerminalOptions) {
    const statuses = new SessionStatus(
      {
        statusChanged: (_, { status, snippet }, isNew) =>
          this.steering.onStatus(this.adapter, status, snippet, isNew),
      },
      { cancel: () => {}, scheduleResultCapture: () => {} },
      { emitStatus: (_id, _title, { snippet }, alerts) => alerts && this.alerts.push(snippet) },
    );
    const monitor = new AgentOutputMonitor({
      agentType,
      exitMarker: EXIT_MARKER,
      onStatusDetected: (change, notify) => statuses.take(this.session, change, notify),
    });
    const write = (data: string) => {
      const { writer } = this;
      this.writer = 'user';
      this.agent.read(data, writer);
    };
    return new PtySession(
      {
        id: this.id,
        title: this.id,
        agentType,
        cwd,
        projectId,
        ptyProcess: { ...NO_PROGRAM, write },
        monitor,
        exitMarker: EXIT_MARKER,
        flow: new FlowControl(NO_PROGRAM, () => 0),
        autopilotEnabled: true,
        autopilotGoal: '',
      },
      {
        writeInternal: (session, data) => this.input.writeInternal(session, data),
        cancelAutopilot: () => this.steering.noteUserInput(this.id),
        watchSubmission: (session, text) => this.input.watchSubmission(session, text),
      },
    );
  }
}
