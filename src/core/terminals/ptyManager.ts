/*
 * Starts terminals, keeps them by id and routes everything between them, the windows and the
 * agents' helpers. A request to create either re-attaches a page to the running session or starts
 * one; keys go in through `HumanInput`, and text comes out through `TerminalOutput` to the window
 * of the session's persona. Status changes, hook events and exits come back through callbacks that
 * the constructor ties together. The parts share one registry of sessions, and an ended shell
 * stays in it until it is killed or replaced. Methods that await have to check afterwards that
 * their session is still live.
 */
import { join } from 'node:path';
import { errorText } from '../../shared/errorText';
import type { WorkbenchPersona } from '../../shared/persona';
import { settingAt } from '../../shared/settings/keyPaths';
import type { Settings } from '../../shared/settings/records';
import { resolveTerminalTheme } from '../../shared/settings/terminalThemes';
import type {
  AgentType,
  PermissionDecision,
  PtyCreateRequest,
  PtyCreateResult,
  PtyStatus,
  TerminalProgram,
} from '../../shared/terminals/records';
import { atMostLargestScreen } from '../../shared/terminals/screenLimits';
import { GOAL_MAX_CHARS } from '../../shared/workspace';
import type { Desktop } from '../desktop/types';
import { asProjectNamesIt } from '../git/paths';
import { AutopilotGoals } from './autopilot/autopilotGoals';
import type { AutopilotLog } from './autopilot/autopilotLog';
import { type AutopilotServices, autopilotServices, recordEntry } from './autopilot/autopilotServices';
import { type AutopilotFactory, AutopilotWiring } from './autopilot/autopilotWiring';
import { reportKeptDraft } from './autopilot/keptDraft';
import { KestCliBridge } from './companion/kestCliBridge';
import { AgentDashboard } from './dashboard/agentDashboard';
import { BareShellCheck } from './foreground/bareShell';
import { type ReadingShell, shellAtKeys } from './foreground/shellAtKeys';
import { AgentHookBridge } from './hooks/agentHookBridge';
import { HumanInput } from './humanInput';
import { findTypedShell } from './launch/loginShell';
import { OwnConversations } from './launch/ownConversations';
import { TerminalLauncher } from './launch/terminalLauncher';
import type { TerminalModels } from './modelGateway';
import { type AttentionSettings, createAttentionAdvisor } from './monitor/attention/attentionAdvisor';
import { readProcessCwd } from './process/processFolder';
import type { TerminalSize } from './process/pseudoTerminal';
import { ensureSpawnHelperExecutable } from './process/spawnHelper';
import { AgentResultService } from './results/agentResultService';
import { ResultCapture } from './results/resultCapture';
import { Reviewer } from './results/reviewer';
import { findPersistedProjectId, findPersistedText, type SavedWorkbench } from './savedWorkbench';
import { TerminalOutput, type TerminalWindows } from './session/output';
import { ProcessEndings } from './session/processEndings';
import { LiveSessions, type PtySession } from './session/ptySession';
import { reattach } from './session/reattach';
import { SessionStarter } from './sessionStarter';
import { HookIntake } from './status/hookIntake';
import { SessionStatus } from './status/sessionStatus';
import { StatusEvents } from './status/statusEvents';

/**
 * Ctrl+E and Ctrl+U: the End key makes commands of all that follows where zsh has vi's keys. The blank is for a lone
 * Escape before them, and spares an empty line the bell.
 */
const EMPTY_LINE = ' \x05\x15';

/**
 * What the manager is built from. The constructor also spreads the whole object into the
 * launcher's options, so a change to a member here can reach the launcher.
 */
export interface PtyManagerParts {
  userDataDir: string;
  /** Other instances of the application use the same user-data folder. */
  sharesUserData: boolean;
  /** The application's root folder. */
  repoRoot: string;
  backendDataDir: string;
  getBackendUrl(): string;
  store: SavedWorkbench;
  windows: TerminalWindows;
  notify: Desktop['notify'];
  /** Opens or raises the window that shows the session, and the session in it. */
  focusPersonaSession(persona: WorkbenchPersona | undefined, sessionId: string): void;
  /** Terminals came, went, moved to another window or changed their status. */
  onWorktreeSessionsChanged(): void;
  models: TerminalModels;
  autopilotLog: Pick<AutopilotLog, 'append' | 'getPath'>;
  /**
   * Called once, in the constructor. The factory that it returns goes to the autopilot wiring.
   */
  createAutopilot(services: AutopilotServices): AutopilotFactory;
}

export interface WorktreeSessionSnapshot {
  id: string;
  cwd: string;
  persona: WorkbenchPersona | undefined;
  lastStatus: PtyStatus;
}

/**
 * A resize below this is refused, not raised: 25 by 9 leaves the terminal as it was. A start, by
 * contrast, is lifted to its own least size in `startSize`.
 */
const MIN_RESIZE = { cols: 30, rows: 8 };

/** Owns every terminal. The work is done by the parts that it puts together. */
export class PtyManager {
  /** What the agents answered, and the way of it to others. */
  readonly results: AgentResultService;
  readonly dashboard: AgentDashboard;
  readonly autopilot: AutopilotWiring;
  readonly goals: AutopilotGoals;
  /**
   * The one registry that the parts share. It has to be declared before `bareShells`, whose
   * initialiser already uses it.
   */
  private readonly sessions = new LiveSessions();
  private readonly bareShells = new BareShellCheck(this.sessions);
  private readonly hooks: AgentHookBridge;
  private readonly output: TerminalOutput;
  private readonly input: HumanInput;
  private readonly status: StatusEvents;
  private readonly capture: ResultCapture;
  private readonly launcher: TerminalLauncher;
  private readonly starter: SessionStarter;
  /**
   * Ends the processes of sessions that are already out of the registry. `killAll` waits for it to
   * settle.
   */
  private readonly endings = new ProcessEndings();
  private readonly conversations: OwnConversations;

  /**
   * The order matters where a part is passed as a value: `results` before `capture`, and
   * `autopilot` before `goals`, `dashboard` and `input`. Where two parts need each other, one gets
   * an arrow function, which looks up the field when it is called: the autopilot reaches
   * `this.input` in this way, though that is created later.
   */
  constructor(private readonly parts: PtyManagerParts) {
    const { sessions, bareShells } = this;
    const { store, windows, userDataDir, models } = parts;
    // Asks the store at each call, so the parts work with the settings of the moment and not with
    // those at start.
    const getSettings = () => store.getSettings();

    ensureSpawnHelperExecutable();
    const reviewer = new Reviewer(models);
    this.results = new AgentResultService(sessions, reviewer, bareShells);
    this.capture = new ResultCapture(sessions, this.results);
    // The callback gets an id and looks the session up, so a call for one that was removed in the
    // meantime does nothing.
    this.output = new TerminalOutput(windows, (sessionId) => sessions.get(sessionId)?.flow.check());
    this.status = new StatusEvents({
      windows,
      getSettings,
      personaOf: (sessionId) => this.resolveSessionPersona(sessionId),
      notify: (notification) => parts.notify(notification),
      focusSession: (...target) => parts.focusPersonaSession(...target),
      onSessionsChanged: () => parts.onWorktreeSessionsChanged(),
    });
    this.autopilot = new AutopilotWiring({
      sessions,
      getSettings,
      create: parts.createAutopilot(
        autopilotServices({
          models,
          windows,
          getSettings,
          log: parts.autopilotLog,
          onDecisionCreated: (decision) => this.status.notifyAutopilotDecision(decision),
        }),
      ),
      checkBareShellExits: () => bareShells.checkBareShellExits(),
      terminal: {
        isLive: (session) => sessions.isLive(session),
        writeInternal: (session, data) => this.input.writeInternal(session, data),
        flushHeldHumanInput: (session) => this.input.flushHeldHumanInput(session),
        draftKept: (session) =>
          reportKeptDraft(session, (entry) => recordEntry(entry, parts.autopilotLog, windows)),
        // Reports the question to the user as a permission request. The id of the prompt goes
        // along, so that an answer can later be checked against the prompt then open.
        alertUser: (session, question, reason) => {
          const left = `Autopilot left this to you: ${reason}`;
          const promptId = session.monitor.getPromptId();
          const change = { status: 'waiting_permission', reason: left, snippet: question, promptId } as const;
          this.status.emitStatus(session.id, session.title, change, true);
        },
      },
    });
    this.goals = new AutopilotGoals(this.autopilot);
    this.dashboard = new AgentDashboard({
      sessions,
      results: this.results,
      autopilot: this.autopilot,
      reviewer,
      getSettings,
      dashboardSession: (sessionId, persona) => this.dashboardSession(sessionId, persona),
      respondToPermission: (...answer) => this.respondToPermission(...answer),
    });
    this.input = new HumanInput(sessions, this.autopilot, this.results);

    this.hooks = new AgentHookBridge(join(userDataDir, 'runtime-hooks'));
    // Has to come before the bridge starts, and is left out when instances share the folder,
    // because the files there may belong to a terminal that runs in another one.
    if (!parts.sharesUserData) this.hooks.removeLeftovers();
    // Not awaited, as a constructor cannot wait. Whoever needs the port awaits
    // `ensureHookBridgeReady`, which asks the bridge again.
    void this.hooks.ensureStarted();
    this.conversations = new OwnConversations(userDataDir);
    const hookIntake = new HookIntake(
      sessions,
      this.capture,
      this.results,
      this.autopilot,
      this.conversations,
    );
    // The spread comes first, so the entries named after it win over members of `parts` with the
    // same name.
    this.launcher = new TerminalLauncher({
      ...parts,
      getSettings,
      hooks: this.hooks,
      companion: new KestCliBridge(join(userDataDir, 'runtime-bin')),
      conversations: this.conversations,
      onHookEvent: (event) => hookIntake.handleAgentHook(event),
    });
    this.starter = new SessionStarter({
      sessions,
      launcher: this.launcher,
      output: this.output,
      status: new SessionStatus(this.autopilot, this.capture, this.status),
      capture: this.capture,
      conversations: this.conversations,
      actions: {
        writeInternal: (session, data) => this.input.writeInternal(session, data),
        cancelAutopilot: (session) => this.autopilot.cancel(session),
        watchSubmission: (session, text) => this.input.watchSubmission(session, text),
      },
      advisor: createAttentionAdvisor(models, () => attentionSettings(getSettings())),
      // Resolved anew at each call, so a terminal that is already running learns the colours of a
      // theme chosen later.
      palette: () => resolveTerminalTheme(settingAt(getSettings(), 'terminal', 'theme')).palette,
      findProjectId: (request) => findPersistedProjectId(store, request),
      onExit: (session, exitCode) => this.exited(session, exitCode),
      onFarewell: () => bareShells.checkAfterFarewell(),
      onPasteMode: (session) => bareShells.checkAfterPasteMode(session),
    });
    // Scheduled last, when the parts that a sweep may reach through the callbacks above exist.
    this.autopilot.sweepTimer.scheduleAutopilotSweep();
  }

  /** Resolves to the port of the hook endpoint, 0 when there is none. Terminals come after it. */
  ensureHookBridgeReady(): Promise<number> {
    return this.hooks.ensureStarted();
  }

  /** Starts a terminal, or gives a page the one that still runs. */
  createSession(request: PtyCreateRequest): PtyCreateResult {
    const size = startSize(request);
    const running = this.sessions.get(request.id);
    if (running && !request.forceRestart) return this.reattach(running, request, size);
    // The old session must go before the new one starts. `remove` clears the hooks, results and
    // output by id, and would otherwise clear what the new session had just registered under the
    // same id.
    if (running) this.killSession(running.id);
    let session: PtySession;
    try {
      // The text of a replaced session wins over the saved one, even when it is empty. Its buffer
      // can still be read here, as `running` holds the object after its removal.
      const earlierText = running?.scrollbackBuffer.text ?? findPersistedText(this.parts.store, request);
      session = this.starter.start(request, size, earlierText);
    } catch (error) {
      // A failed start becomes a result with `ok: false` instead of an exception. After a forced
      // restart the old terminal is gone by then, and is not brought back.
      return this.startFailed(request, errorText(error));
    }
    const { pid } = session.ptyProcess;
    console.log(
      `[PtyManager] Spawned PTY session ${session.id} (${request.agentType}) pid=${pid} cwd=${session.cwd}`,
    );
    this.parts.onWorktreeSessionsChanged();
    // A prompt that no agent was given is no instruction.
    this.autopilot.sessionStarted(session, session.agentType === 'shell' ? '' : request.initialPrompt);
    return { ok: true, pid, reused: false, displaced: session.displaced };
  }

  /** Keys of the user; false for an unknown terminal. */
  write(sessionId: string, data: string): boolean {
    const session = this.sessions.get(sessionId);
    // False means that the id is unknown. A shell that has ended but was not removed still gives
    // true.
    if (!session) return false;
    this.input.write(session, data);
    this.bareShells.checkAfterKeys(session, data);
    return true;
  }

  /** What would read a line that is typed now. Folders are named as the project at `projectPath` names them. */
  async programOf(sessionId: string, projectPath?: string): Promise<TerminalProgram | null> {
    const session = this.sessions.get(sessionId);
    if (!session) return null;
    // Awaited before the status is read: `runs` becomes `shell` once the status is `agent_exited`,
    // so a stale status would describe an agent that has already left.
    await this.bareShells.check(session);
    const { pid } = session.ptyProcess;
    const runs = session.status() === 'agent_exited' ? 'shell' : session.agentType;
    // An agent works where its shell was when it was launched.
    const reader: ReadingShell | undefined = runs === 'shell' ? await shellAtKeys(pid) : { pid };
    // When no shell is found at the keys, the folder of the terminal's own process stands in for
    // it.
    const folder = await readProcessCwd(reader?.pid ?? pid);
    await session.flush();
    // The session may have ended or been replaced during the awaits above, and then an answer
    // about it would mislead the caller.
    if (!this.sessions.isLive(session) || session.hasExited) return null;
    const isElsewhere = reader?.isElsewhere === true;
    // Matters for a shell behind another program, such as tmux. What the search reported about the
    // screen counts, even when it is false; the monitor is asked when it reported nothing.
    const isFilled = isElsewhere && (reader.fillsScreen ?? session.monitor.isScreenFilled());
    // For a shell, `isBusy` is true when no reading shell was found, when a shell elsewhere has
    // its screen filled, or when the session is stopped. For an agent the reader is always set and
    // never elsewhere, so `isStopped` alone decides. A missing or empty `projectPath` makes
    // folders be named after the folder in which the session started.
    return {
      runs,
      generation: session.generation,
      status: session.status(),
      isBusy: reader === undefined || isFilled || session.isStopped,
      isElsewhere,
      folder: folder && asProjectNamesIt(projectPath || session.cwd)(folder),
      acceptsPaste: session.pasteReady(),
      obstacle: runs === 'shell' ? undefined : session.inputObstacle(),
      shell: runs === 'shell' ? findTypedShell(reader?.name).kind : undefined,
      emptyLine: runs === 'shell' && process.platform !== 'win32' ? EMPTY_LINE : undefined,
    };
  }

  /** Answers the prompt on the screen, if it is still the one that the user saw. */
  respondToPermission(sessionId: string, decision: PermissionDecision, promptId?: number): boolean {
    const session = this.sessions.get(sessionId);
    if (!session || session.isStopped) return false;
    // If the user saw prompt 4 and prompt 5 is open by now, the answer is refused. Without an id
    // this check is skipped and the answer goes to the monitor as it is.
    if (promptId !== undefined && !session.monitor.isPromptOpen(promptId)) return false;
    return session.monitor.answerPrompt(decision, (keys) => {
      // Not into the hold: the answer would reach whatever shows later.
      if (this.sessions.isLive(session)) this.input.writeNow(session, keys);
    });
  }

  resize(sessionId: string, cols: number, rows: number): boolean {
    const session = this.sessions.get(sessionId);
    // Written as a negated `>=` so that NaN is refused too; a test with `<` would let it through.
    // Unknown sessions and sizes below the minimum also give false.
    if (!session || !(cols >= MIN_RESIZE.cols && rows >= MIN_RESIZE.rows)) return false;
    const size = atMostLargestScreen({ cols: Math.floor(cols), rows: Math.floor(rows) });
    // While a size is noted for after a redraw, a new one just replaces it and the process is left
    // alone. Of several resizes in that time, the last one stays.
    if (session.sizeAfterRedraw) {
      session.sizeAfterRedraw = size;
      return true;
    }
    try {
      // The process comes first: if it throws, the monitor keeps its old size and the two still
      // agree.
      session.ptyProcess.resize(size.cols, size.rows);
      session.monitor.resize(size.cols, size.rows);
      return true;
    } catch {
      return false;
    }
  }

  killSession(sessionId: string): boolean {
    const session = this.sessions.get(sessionId);
    if (!session) return false;
    // Taken out of the registry before its process is ended, so the late exit belongs to a session
    // that is no longer live. The call returns without waiting for the processes.
    this.remove(session);
    this.endings.end([session]);
    return true;
  }

  /** The end of all terminals, at quit. Resolves when no process of theirs is left. */
  async killAll(): Promise<void> {
    this.autopilot.shutDown();
    // Kept in a variable because `endings.end` needs the sessions after the loop has removed them
    // from the registry.
    const sessions = this.sessions.all();
    for (const session of sessions) this.remove(session);
    this.endings.end(sessions);
    this.hooks.dispose();
    // Waits for the conversation records as well as the processes, so that quitting does not cut
    // off a write.
    await Promise.all([this.endings.settled(), this.conversations.written()]);
  }

  /** Types an agent's command into the shell of a live terminal. */
  async launchAgentCommand(sessionId: string, agentType: AgentType, customArgs?: string): Promise<boolean> {
    const session = this.sessions.get(sessionId);
    if (!session || session.hasExited) return false;
    const shell = await shellAtKeys(session.ptyProcess.pid);
    // Checked again, since the session can end or be replaced while the shell is looked for. A
    // shell behind another program is refused, so the command is not typed into it.
    if (!shell || shell.isElsewhere || !this.sessions.isLive(session) || session.hasExited) return false;
    const start = this.launcher.prepareTyped(session, agentType, shell.name, customArgs);
    if (!start) return false;
    this.results.invalidateHandoff(session);
    session.beginAgent(agentType, start.launchModel);
    this.results.forget(session.id);
    this.autopilot.agentLaunched(session);
    // The keys come last, when the session already counts as an agent's and the old results are
    // dropped. They go straight to the process, past `HumanInput`, so they do not pass as typing
    // of the user.
    session.ptyProcess.write(start.keys);
    return true;
  }

  /** A hand-over was submitted to this terminal's agent. */
  noteHandoverDispatched(sessionId: string, instructionText: string): void {
    const session = this.sessions.get(sessionId);
    if (session) this.autopilot.handoverDispatched(session, instructionText);
  }

  syncSessionTitles(titles: readonly { id: string; title: string }[]): void {
    for (const { id, title } of titles) {
      const session = this.sessions.get(id);
      // A blank title leaves the old one in place, and others are trimmed: `  build ` becomes
      // `build`.
      if (session && title.trim()) session.title = title.trim();
    }
  }

  setSessionPersona(sessionId: string, persona: WorkbenchPersona): void {
    const session = this.sessions.get(sessionId);
    if (!session) return;
    // `resolveSessionPersona` ranks this above the saved persona, so the change takes effect
    // without waiting for the store.
    session.persona = persona;
    this.parts.onWorktreeSessionsChanged();
  }

  setDesktopNotifyEnabled(enabled: boolean): void {
    this.status.desktopNotifyEnabled = enabled;
  }

  notifyAutopilotConfigChanged(): void {
    this.autopilot.sweepTimer.notifyAutopilotConfigChanged();
  }

  setAutopilotEnabled(sessionId: string, enabled: boolean): boolean {
    // False stands for an unusable argument, not for a missing terminal: a valid call for an
    // unknown id changes nothing and gives true.
    if (!sessionId || typeof enabled !== 'boolean') return false;
    const session = this.sessions.get(sessionId);
    if (session) session.autopilotEnabled = enabled;
    return true;
  }

  getAutopilotEnabled(sessionId: string): boolean | undefined {
    return this.sessions.get(sessionId)?.autopilotEnabled;
  }

  setAutopilotGoal(sessionId: string, goal: string): boolean {
    // The length is measured before trimming, so blanks at the ends count towards the limit. As
    // above, an unknown id still gives true.
    if (!sessionId || typeof goal !== 'string' || goal.length > GOAL_MAX_CHARS) return false;
    const session = this.sessions.get(sessionId);
    if (session) session.autopilotGoal = goal.trim();
    return true;
  }

  getAutopilotGoal(sessionId: string): string | undefined {
    return this.sessions.get(sessionId)?.autopilotGoal;
  }

  getSession(sessionId: string): PtySession | undefined {
    return this.sessions.get(sessionId);
  }

  getScrollback(sessionId: string): string {
    // An empty string can mean an unknown terminal as well as one that has written nothing.
    return this.sessions.get(sessionId)?.scrollbackBuffer.text ?? '';
  }

  getSessionStatus(sessionId: string): PtyStatus | undefined {
    return this.sessions.get(sessionId)?.status();
  }

  /** The agent terminal that this persona's dashboard shows. */
  dashboardSession(sessionId: string, persona: WorkbenchPersona | undefined): PtySession | undefined {
    const session = this.sessions.get(sessionId);
    // Without a persona there is no dashboard to match, and a plain shell has no agent to show.
    if (!session || !persona || session.agentType === 'shell') return undefined;
    return this.resolveSessionPersona(sessionId) === persona ? session : undefined;
  }

  getWorktreeSessionSnapshots(): WorktreeSessionSnapshot[] {
    return this.sessions
      .all()
      .map(({ id, cwd, persona, monitor }) => ({ id, cwd, persona, lastStatus: monitor.getStatus() }));
  }

  getActiveSessionCwds(): string[] {
    return this.sessions.all().map((session) => session.cwd);
  }

  /** Where the terminals started and where their shells are now. */
  async getActiveSessionCwdsLive(): Promise<Set<string>> {
    // Ended shells are skipped, because the system may have given their process id to another
    // program. Their start folder still counts through `getActiveSessionCwds`.
    const running = this.sessions.all().filter((session) => !session.hasExited);
    const current = await Promise.all(running.map(({ ptyProcess }) => readProcessCwd(ptyProcess.pid)));
    // A terminal started in `/p` whose shell is now in `/p/src` adds both; one that has not moved
    // adds a single entry. Folders that could not be read are dropped.
    return new Set([...this.getActiveSessionCwds(), ...current.filter((cwd) => cwd !== undefined)]);
  }

  resolveSessionPersona(sessionId: string): WorkbenchPersona | undefined {
    // The store is asked both when no session runs and when the running one has no persona.
    return this.sessions.get(sessionId)?.persona ?? this.parts.store.findSessionPersona(sessionId);
  }

  private startFailed({ id, title }: PtyCreateRequest, error: string): PtyCreateResult {
    // The start may have registered its hooks before it failed, so they are taken back here. The
    // status is then sent by hand, as there is no session whose monitor could report it.
    this.hooks.unregisterSession(id);
    console.error(`[PtyManager] Failed to spawn PTY session ${id}: ${error}`);
    const failure = { status: 'exited', reason: error, snippet: error, exitCode: 1 } as const;
    this.status.emitStatus(id, title, failure, true);
    return { ok: false, error };
  }

  private reattach(session: PtySession, request: PtyCreateRequest, size: TerminalSize): PtyCreateResult {
    session.title = request.title;
    // A request without a persona leaves the session with the window that it has.
    session.persona = request.persona ?? session.persona;
    // Attached before the redraw, whose text goes out through the same output. The `reattach`
    // called next is the imported function, not this method.
    this.output.attach(session.id, session.persona);
    reattach(session, size, (text) => this.output.write(session.id, session.persona, text));
    // Tells the new page the present state, which is no event, so `notify` is false. With the
    // prompt id the page can answer a prompt that was open before it loaded.
    this.status.sendStatus(session.persona, {
      sessionId: session.id,
      status: session.status(),
      reason: 'Current terminal state',
      notify: false,
      promptId: session.monitor.getPromptId(),
    });
    return { ok: true, pid: session.ptyProcess.pid, reused: true, displaced: session.displaced };
  }

  private exited(session: PtySession, exitCode: number): void {
    session.monitor.markExited(exitCode);
    // The exit message waits for the output still on its way, so a page gets the last words of a
    // program before it hears of the end. The session stays registered, and its scrollback can
    // still be read.
    this.output.afterwards(session.id, () =>
      this.status.sendExit(session.persona, { sessionId: session.id, exitCode }),
    );
    this.parts.onWorktreeSessionsChanged();
  }

  /**
   * Detaches the session from the parts that hold something for it, but leaves its process
   * running. The callers must hand it to `endings` afterwards.
   */
  private remove(session: PtySession): void {
    this.capture.cancel(session);
    session.resetInput();
    this.hooks.unregisterSession(session.id);
    this.results.forget(session.id);
    this.autopilot.forget(session);
    session.monitor.dispose();
    this.sessions.remove(session);
    this.output.forget(session.id);
    this.parts.onWorktreeSessionsChanged();
  }
}

/**
 * Anything but a real `true` leaves the hint off, and a missing or empty tier becomes `medium`.
 */
function attentionSettings(settings: Settings): AttentionSettings {
  return {
    enabled: settingAt(settings, 'experimental', 'llm_attention_hint') === true,
    tier: String(settingAt(settings, 'experimental', 'llm_attention_tier') || 'medium'),
  };
}

/**
 * Missing, zero or unreadable values take the usual size, and small ones are raised. 20 columns
 * become 40, no columns become 100, and 90.5 becomes 90. The upper limit comes last, so it also
 * holds for sizes that were raised.
 */
function startSize({ cols, rows }: PtyCreateRequest): TerminalSize {
  const size = (asked: unknown, usual: number, least: number) =>
    Math.max(least, Math.floor(Number(asked) || usual));
  return atMostLargestScreen({ cols: size(cols, 100, 40), rows: size(rows, 30, 12) });
}
