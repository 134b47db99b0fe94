/*
 * Turns a request for a terminal into a running program and a live record of it. The start is
 * prepared and the program launched, then a monitor and a session are built around it, registered,
 * and only then connected to the program's events. From there each accepted chunk takes one path,
 * through scrollback, windows and monitor, ending in a check whether the program must be held
 * back. Texts made here, such as the notice about a missing folder, take the same path, so a page
 * and the monitor see them like printed output.
 */
import { t } from '../../shared/language';
import type { TerminalPalette } from '../../shared/settings/terminalThemes';
import type { PtyCreateRequest } from '../../shared/terminals/records';
import { GOAL_MAX_CHARS } from '../../shared/workspace';
import { safeRealpath } from '../git/paths';
import { settleShell } from './foreground/shellAtKeys';
import type { OwnConversations } from './launch/ownConversations';
import type { TerminalLauncher, TerminalStart } from './launch/terminalLauncher';
import { AgentOutputMonitor } from './monitor/agentMonitor';
import type { AttentionAdvisor } from './monitor/attention/attentionAdvisor';
import { ColorAnswers } from './process/colorAnswers';
import { ProbeAnswers } from './process/probeAnswers';
import { startPseudoTerminal, type TerminalSize } from './process/pseudoTerminal';
import type { ResultCapture } from './results/resultCapture';
import { FlowControl } from './session/flowControl';
import type { TerminalOutput } from './session/output';
import { type LiveSessions, PtySession, type SessionActions } from './session/ptySession';
import { noteOverprinting } from './session/reattach';
import type { SessionStatus } from './status/sessionStatus';

const TYPED_START_MS = 180;

export interface SessionStarterParts {
  sessions: LiveSessions;
  launcher: TerminalLauncher;
  output: TerminalOutput;
  status: SessionStatus;
  capture: ResultCapture;
  conversations: Pick<OwnConversations, 'follow'>;
  actions: SessionActions;
  advisor: AttentionAdvisor;
  /** The colours of the theme in force. */
  palette(): TerminalPalette;
  /** The project that the saved workspace names for the session. */
  findProjectId(request: PtyCreateRequest): string | undefined;
  onExit(session: PtySession, exitCode: number): void;
  /** An agent tool may be about to end. */
  onFarewell(): void;
  /** A program takes pasted texts from now on. */
  onPasteMode(session: PtySession): void;
}

/** Starts the program of a new terminal and connects it: output to the window and the monitor, its end to all. */
export class SessionStarter {
  constructor(private readonly parts: SessionStarterParts) {}

  /** `earlierText` is what the pane of a shell shows already. Throws when the program cannot be started. */
  start(request: PtyCreateRequest, size: TerminalSize, earlierText: string): PtySession {
    const start = this.parts.launcher.prepare(request, size);
    // The program starts before the record is made, so a throw here leaves nothing behind in the
    // live sessions.
    const session = this.record(request, start, startPseudoTerminal(start.options));
    if (session.agentType === 'shell') session.scrollbackBuffer.continueFrom(earlierText);
    // Must precede `connect`: its handlers drop output and skip `onExit` for a session that is not
    // live.
    this.parts.sessions.add(session);
    this.connect(session);
    if (start.missingFolder) {
      this.take(session, `${t('terminal.missingFolder', { folder: start.missingFolder })}\r\n`);
    }
    if (start.typed) this.typeLater(session, start.typed);
    return session;
  }

  private record(
    request: PtyCreateRequest,
    { agentType, exitMarker, launchModel, missingFolder, options }: TerminalStart,
    ptyProcess: PtySession['ptyProcess'],
  ): PtySession {
    // The callbacks use `session`, which is declared further down. They may run only after that,
    // as reading it earlier would throw.
    const monitor = new AgentOutputMonitor({
      agentType,
      cols: options.cols,
      rows: options.rows,
      exitMarker,
      advisor: this.parts.advisor,
      onStatusDetected: (change, notify) => {
        this.parts.status.take(session, change, notify);
        void this.parts.conversations.follow(session, change);
        // An exit code of 0, or none, skips the clean-up; 130, for example, brings it about.
        if (change.status === 'agent_exited' && change.exitCode) this.cleanUp(session);
      },
      // `take` checks only when text arrives, which a paused program may not deliver, so progress
      // of the monitor has to trigger a check as well.
      onRendered: () => session.flow.check(),
      onFarewell: () => this.parts.onFarewell(),
      onPasteMode: () => this.parts.onPasteMode(session),
      onUnclearQuiet: () => void settleShell(session),
    });
    // The flow control gets the larger backlog, not the sum, as monitor and windows receive the
    // same characters. With 300,000 waiting in the monitor and 1,100,000 in a window, the program
    // pauses, and it resumes once both are below 786,432.
    const session: PtySession = new PtySession(
      {
        id: request.id,
        title: request.title,
        agentType,
        cwd: options.cwd,
        displaced: missingFolder
          ? { from: missingFolder, to: [options.cwd, safeRealpath(options.cwd)] }
          : undefined,
        projectId: request.projectId ?? this.parts.findProjectId(request),
        persona: request.persona,
        ptyProcess,
        monitor,
        exitMarker,
        launchModel,
        autopilotEnabled: request.autopilotEnabled === true,
        autopilotGoal: (request.autopilotGoal ?? '').slice(0, GOAL_MAX_CHARS),
        flow: new FlowControl(ptyProcess, () =>
          Math.max(monitor.getWaitingCharacters(), this.parts.output.waiting(request.id)),
        ),
      },
      this.parts.actions,
    );
    return session;
  }

  private connect(session: PtySession): void {
    const { ptyProcess, oscProbeScanner } = session;
    const probes = new ProbeAnswers(ptyProcess);
    const colors = new ColorAnswers(ptyProcess, this.parts.palette);
    ptyProcess.onData((chunk) => {
      // Output is keyed by the terminal's id, which a restart may reuse: late text of the old
      // program would mix with that of the new one.
      if (!this.parts.sessions.isLive(session)) return;
      // First of all: tools wait for the answers only for a moment.
      if (oscProbeScanner.scan(chunk)) {
        probes.send();
        // A probe counts as the start of an agent. Were `isStopped` left set, `isForReader` would
        // go on claiming every key for the shell.
        session.forgetStoppedJob();
      }
      colors.take(chunk);
      this.take(session, chunk);
    });
    ptyProcess.onExit((exitCode) => {
      // Set even for a record that is no longer live, since `ProcessEndings` uses it to avoid a
      // process number that has passed to another program.
      session.hasExited = true;
      if (this.parts.sessions.isLive(session)) this.parts.onExit(session, exitCode);
    });
  }

  /**
   * The flow check comes last so that it counts the chunk just handed on.
   */
  private take(session: PtySession, chunk: string): void {
    session.scrollbackBuffer.append(chunk);
    this.parts.output.write(session.id, session.persona, chunk);
    noteOverprinting(session, chunk);
    session.monitor.onData(chunk);
    this.parts.capture.scheduleResultCapture(session);
    session.flow.check();
  }

  private cleanUp(session: PtySession): void {
    const sequence = session.monitor.cleanUpSequence();
    if (sequence) this.take(session, sequence);
  }

  private typeLater(session: PtySession, keys: string): void {
    // The terminal may be closed or restarted during the wait, and the keys must not reach a
    // program whose record was replaced.
    setTimeout(() => {
      if (this.parts.sessions.isLive(session)) session.ptyProcess.write(keys);
    }, TYPED_START_MS);
  }
}
