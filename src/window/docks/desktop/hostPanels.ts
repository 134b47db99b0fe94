/*
 * Starts, stops, checks and diagnoses one project's program through the backend, and turns the
 * answers into what a desktop dock draws. Facts about the project go into the shared cache under
 * its key, while the chosen output and the status text stay in an atom of the instance. After an
 * answered start, stop, check or diagnosis the state is fetched again through a fetcher. Command
 * lines for a terminal come from `lines` and go out through the handoff functions.
 */
import { type Atom, atom } from 'jotai';
import {
  type HostCommands,
  type HostRunnerDiagnosis,
  type HostTaskKind,
  LONGEST_TASK_MS,
} from '../../../shared/answers/host';
import { say, t } from '../../../shared/language';
import { aboutInfoAtom } from '../../frame/cells';
import type { ShellKind } from '../../quickActions/shellTemplate';
import type { WindowContext } from '../../state/context';
import type { BackendResult } from '../../state/projects/backendClient';
import { handleHostRunningChange, hostRunnerByProjectAtom } from '../../state/projects/polls';
import type { DockProject } from '../cells';
import { withSign } from '../frame/StatusLine';
import { type Announce, handOff, runInTerminal } from '../handoff/handOff';
import { Fetcher } from '../polling';
import { failureHandover, foundLine, installLine } from './lines';
import {
  changeEntry,
  duringProcessAction,
  type HostPanelCacheEntry,
  hostProjectPanelCache,
  NOTHING_KNOWN,
} from './panelCache';

export type ProcessAction = 'start' | 'stop' | 'restart';
export type OutputView = 'app-log' | 'last-check';

/** What one dock shows, and has said. */
export interface HostActivity {
  isDiagnosing: boolean;
  outputView: OutputView;
  statusMessage: string;
}

/** What one desktop dock does for one project and target. Another project gets another one. */
export class HostPanels {
  /**
   * Only a view of the cache entry: writes go through `remember`, and before the first one this
   * reads `NOTHING_KNOWN`.
   */
  readonly knownAtom: Atom<HostPanelCacheEntry>;
  readonly activityAtom = atom<HostActivity>({
    isDiagnosing: false,
    outputView: 'app-log',
    statusMessage: '',
  });
  readonly state = new Fetcher((signal) => this.fetchState(signal));
  readonly logs = new Fetcher((signal) => this.fetchLogs(signal));
  private readonly scope: { project_dir: string; target_id?: string };

  constructor(
    private readonly window: WindowContext,
    readonly project: DockProject,
  ) {
    this.knownAtom = atom((get) => get(hostProjectPanelCache)[project.key] ?? NOTHING_KNOWN);
    // An empty target leaves `target_id` out of the request altogether.
    this.scope = {
      project_dir: project.projectPath,
      ...(project.targetId && { target_id: project.targetId }),
    };
  }

  /**
   * "Done" with the tone "ok" is stored as "✓ Done"; a text that already begins with a sign keeps
   * its own.
   */
  readonly announce: Announce = (text, tone) => this.change({ statusMessage: withSign(text, tone) });

  readonly showOutput = (outputView: OutputView) => this.change({ outputView });

  /**
   * Emptying the field counts as an edit too, so `fetchState` does not fill it again.
   */
  readonly editCommand = (customRunCmd: string) => this.remember({ customRunCmd, customCmdTouched: true });

  /** The status bar's record is asked, because it is kept up while the dock is hidden. */
  readonly startOrRestart = () => {
    const runner = this.window.store.get(hostRunnerByProjectAtom)[this.project.key];
    return this.runProcessAction(runner?.running ? 'restart' : 'start');
  };

  /**
   * An edited " npm start " is sent as "npm start" and skips the build. An unedited command is not
   * sent, and a start or restart then goes through `buildAndStart` if the state says that a build
   * is needed.
   */
  runProcessAction(action: ProcessAction): Promise<void> {
    const { customCmdTouched, customRunCmd } = this.known;
    const command = action !== 'stop' && customCmdTouched ? customRunCmd.trim() : '';
    this.remember({ actionError: '' });
    return duringProcessAction(this.window.store, this.project.key, async () => {
      if (action !== 'stop' && !command && (await this.needsBuild())) await this.buildAndStart(action);
      else await this.askRunner(action, command);
    });
  }

  /** Whether it has passed. */
  async runCheck(kind: HostTaskKind, timeout_ms?: number): Promise<boolean> {
    // The running check stands in the shared cache, so one begun from another dock for the same
    // project also makes this answer false, without a request.
    if (this.known.check) return false;
    this.remember({ check: kind, actionError: '' });
    const values = { ...this.scope, kind, ...(timeout_ms && { timeout_ms }) };
    const answer = await this.window.backend.ask('POST /api/host/task', values);
    this.remember({ actionError: errorOf(answer) });
    if (!answer.unanswered) {
      this.showOutput('last-check');
      await this.refresh();
    }
    // Cleared only after the refresh, so the new state and logs are asked for before the check
    // counts as over.
    this.remember({ check: null });
    return answer.ok;
  }

  async diagnose(): Promise<void> {
    if (this.activity.isDiagnosing) return;
    this.change({ isDiagnosing: true, statusMessage: '' });
    const answer = await this.window.backend.ask('POST /api/host/diagnose', this.scope);
    // A diagnosis brings the same failure fields as the logs do, so they are stored the same way.
    this.takeFailure(answer);
    if (!answer.ok) this.announce(answer.error, 'err');
    else this.announceCheck(answer.check);
    if (!answer.unanswered) await this.state.now();
    this.change({ isDiagnosing: false });
  }

  /** What a diagnosis has checked, where nothing else in its tab tells. */
  private announceCheck(check: HostRunnerDiagnosis['check']): void {
    // A check that ran and failed gets no message here; the install hint is for a diagnosis that
    // ran none.
    const cmd = this.known.runnerState?.commands.install_hint;
    if (check?.ok) this.announce(say('The check has passed: {command}', { command: check.command }));
    else if (!check && cmd) this.announce(t('desktop.run.installHint', { cmd }));
  }

  async clearLogs(): Promise<void> {
    const values = { ...this.scope, reason: 'desktop_panel_clear' };
    // Without an answer the failure on show stays as it is.
    if ((await this.window.backend.ask('POST /api/host/clear-logs', values)).unanswered) return;
    this.remember({ debugContext: null, hasCapturedError: false, actionError: '' });
    await this.refresh();
  }

  /** The state first: looking at it is what makes the backend record a crash. */
  async refresh(): Promise<void> {
    await this.state.now();
    await this.logs.now();
  }

  sendFailure(): Promise<boolean> {
    const { actionError, refusal } = this.known;
    // The refusal is quoted only while it is still the error on show. If a later check fails with
    // another text, the two differ and the prompt points to the files instead.
    const told = actionError === refusal ? refusal : '';
    return handOff(this.window, this.announce, async (to) => {
      // Sources may have been edited since the last look.
      await this.logs.now();
      // The context is free JSON, so nothing but a literal `true` counts as stale.
      const isStale = this.known.debugContext?.stale_since_edit === true;
      return failureHandover(this.project, to, { refusal: told, isStale });
    });
  }

  runInTerminal(command: string): Promise<boolean> {
    return runInTerminal(this.window, this.announce, command);
  }

  /** One of the commands that were found in the project. */
  runFound(kind: 'run' | HostTaskKind, commands: HostCommands): Promise<boolean> {
    const command = commands[kind];
    // With the build `make` and the run command `./app` this types `make && ./app`, which
    // `foundLine` wraps for PowerShell because of the "&&".
    const isOld = kind === 'run' && commands.run_needs_build;
    return this.runInTerminal(foundLine(isOld ? `${commands.build} && ${command}` : command, this.shell));
  }

  /**
   * The line changes to `workDir` first, and the hint runs only if that worked.
   */
  install(hint: string): Promise<boolean> {
    return this.runInTerminal(installLine(this.project.workDir, hint, this.shell));
  }

  private get shell(): ShellKind {
    // Until the platform is known, this falls back to "posix".
    const isWindows = this.window.store.get(aboutInfoAtom)?.platformArch.startsWith('win32');
    return isWindows ? 'powershell' : 'posix';
  }

  /** A deploy request may come before the first poll. */
  private async needsBuild(): Promise<boolean> {
    if (!this.known.runnerState) await this.state.now();
    // If the state could not be fetched, no build is assumed.
    return this.known.runnerState?.commands.run_needs_build ?? false;
  }

  /** Without the build a new project would have nothing to start, and an edited one its old program. */
  private async buildAndStart(action: ProcessAction): Promise<void> {
    // Tested before the stop: otherwise a restart would end the program, `runCheck` would answer
    // false, and nothing would start again.
    if (this.known.check) return this.announce(say('Nothing was started: a check is still running.'), 'err');
    // Windows lets no build replace a program that runs.
    if (action === 'restart') await this.askRunner('stop');
    // A first build also makes all that the program depends on.
    if (await this.runCheck('build', LONGEST_TASK_MS)) await this.askRunner('start');
  }

  private async askRunner(action: ProcessAction, command = ''): Promise<void> {
    const answer = await this.window.backend.ask(`POST /api/host/${action}`, {
      ...this.scope,
      ...(command && { command }),
    });
    const refusal = errorOf(answer);
    // A refusal is written to both fields, which lets `sendFailure` recognise it by comparing
    // them. Success empties `refusal` alone.
    this.remember({ refusal, ...(refusal && { actionError: refusal }) });
    if (!refusal) this.showOutput('app-log');
    if (!answer.unanswered) await this.state.now();
  }

  private async fetchState(signal: AbortSignal): Promise<void> {
    const state = await this.window.backend.ask('GET /api/host/state', this.scope, signal);
    // A failed poll keeps the last known state.
    if (!state.ok) return;
    // The field follows the runner's command until the user edits it, and an empty command does
    // not wipe it.
    const followsAnswers = !this.known.customCmdTouched && state.command;
    this.remember({ runnerState: state, ...(followsAnswers && { customRunCmd: state.command }) });
    handleHostRunningChange(this.window.store, this.project.key, { running: state.running, pid: state.pid });
  }

  private async fetchLogs(signal: AbortSignal): Promise<void> {
    this.takeFailure(await this.window.backend.ask('GET /api/host/logs', this.scope, signal));
  }

  private takeFailure(logs: BackendResult<'GET /api/host/logs'>): void {
    if (logs.ok)
      this.remember({ debugContext: logs.debug_context, hasCapturedError: logs.has_captured_error });
  }

  /**
   * Read from the store at each use, so code after an `await` sees what was written meanwhile.
   */
  private get known(): HostPanelCacheEntry {
    return this.window.store.get(this.knownAtom);
  }

  private remember(change: Partial<HostPanelCacheEntry>): void {
    changeEntry(this.window.store, this.project.key, change);
  }

  private get activity(): HostActivity {
    return this.window.store.get(this.activityAtom);
  }

  private change(change: Partial<HostActivity>): void {
    this.window.store.set(this.activityAtom, { ...this.activity, ...change });
  }
}

/**
 * Empty on success, and also for a failure that carries no text.
 */
const errorOf = (answer: { ok: boolean; error?: string }) => (answer.ok ? '' : (answer.error ?? ''));
