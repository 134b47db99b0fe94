/*
 * Keeps the inspector sessions of desktop targets and puts launching, attaching and stopping in
 * order. Two maps share the target's key: one holds launches under way, the other the sessions
 * they produce. Attach and stop first wait for a launch of the same target, so they see its
 * session instead of racing it. Snapshots answer for a target that has a session; otherwise the
 * answer is worked out from its launch plan. Shutdown raises a flag before it waits, which turns
 * away launches that have not started their program yet.
 */
import type { InspectorState } from '../../../shared/answers/desktop';
import { errorText } from '../../../shared/errorText';
import type { JsonObject } from '../../../shared/settings/records';
import { DEBUG_APP_LOG_FILENAME } from '../../debug/runtime/runtimeFolder';
import { requireHostExecution, type TargetExecutionScope as Scope } from '../../host/executionScope';
import { readTargetLog } from '../../host/output/logFiles';
import type { InspectorLaunch, LiveInspector } from '../../host/runner/liveInspector';
import { isDir } from '../../paths/fileTests';
import { resolve_launch_plan } from './launchPlan';
import type { InspectorSession } from './session';

/** At most one session for each target. One that has ended stays until the next, to tell how it went. */
export class DesktopInspector implements LiveInspector {
  private readonly sessions = new Map<string, InspectorSession>();
  /**
   * An entry lives until its launch settles, whether it succeeds or fails.
   */
  private readonly launches = new Map<string, Promise<InspectorState>>();
  private isShuttingDown = false;

  /** `stopPlainRun` ends the program that the runner has started for a target without the inspector. */
  constructor(public stopPlainRun: (scope: Scope) => Promise<unknown>) {}

  async state(scope: Scope): Promise<InspectorState> {
    // An ended session still answers here, since stopping does not remove it from the map.
    const state = this.sessions.get(scope.key)?.snapshot();
    if (!state) return plannedState(scope);
    if (state.status !== 'starting' && state.status !== 'error') return state;
    // The log is read from disk just for these two states, in which it can show how far the start
    // came.
    return { ...state, log_tail: await readTargetLog(scope, DEBUG_APP_LOG_FILENAME, 1600) };
  }

  view({ key }: Scope) {
    return this.sessions.get(key)?.hostView();
  }

  async plannedCommand(scope: Scope): Promise<string> {
    return plannedState(scope).command;
  }

  /** Those who ask at the same time share one launch. */
  async launch(scope: Scope, options: InspectorLaunch = {}): Promise<InspectorState> {
    requireHostExecution(scope);
    // Nothing is awaited between this lookup and the set below, so two callers cannot both start a
    // launch. The one who joins gets the first caller's result, and its own options have no
    // effect. The entry is removed later than it is set, because finally runs its callback
    // asynchronously.
    const launch =
      this.launches.get(scope.key) ??
      this.launchSession(scope, options).finally(() => this.launches.delete(scope.key));
    this.launches.set(scope.key, launch);
    return launch;
  }

  /** Follows a program that already runs with DevTools on this port. */
  async attach(scope: Scope, port: number, bridgeSource?: string): Promise<InspectorState> {
    const { attachSession } = await import('./startSession');
    // Accepts that there may be no launch, and ignores the failure of one.
    await Promise.allSettled([this.launches.get(scope.key)]);
    const before = this.sessions.get(scope.key);
    // A running session is kept as it is; the port and bridgeSource given here are then not used.
    const session = before?.running ? before : attachSession(scope, port, bridgeSource);
    this.sessions.set(scope.key, session);
    return session.snapshot();
  }

  async command(scope: Scope, command: JsonObject): Promise<InspectorState> {
    try {
      return await this.requireSession(scope).command(command);
    } catch (error) {
      // The state is spread first, so ok: false and the error replace its own values while the
      // rest still describes the session.
      return { ...(await this.state(scope)), ok: false, error: errorText(error) };
    }
  }

  async screenshot(scope: Scope): Promise<Buffer | { ok: false; error: string }> {
    try {
      return await this.requireSession(scope).screenshot();
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  }

  async stop(scope: Scope): Promise<InspectorState> {
    // Without this wait a launch under way could store a running session after the stop had
    // finished.
    await Promise.allSettled([this.launches.get(scope.key)]);
    const session = this.sessions.get(scope.key);
    // Both are attempted even if one fails, and the snapshot below is taken after they have
    // settled.
    await Promise.allSettled([this.stopPlainRun(scope), session?.stop()]);
    return session?.snapshot() ?? plannedState(scope);
  }

  targets(): Scope[] {
    return [...this.sessions.values()].map(({ scope }) => scope);
  }

  forgetStopped({ key }: Scope): void {
    // A running session is kept, or nothing here could stop its program any more.
    if (!this.sessions.get(key)?.running) this.sessions.delete(key);
  }

  /** Those of one project, or all. */
  async stopSessions(root?: string): Promise<void> {
    // Waits for the launches of all projects, even when one root is given, and collects the
    // sessions afterwards so that new ones are included.
    await Promise.allSettled(this.launches.values());
    const meant = [...this.sessions.values()].filter(({ scope }) => !root || scope.rootDir === root);
    await Promise.allSettled(meant.map((session) => session.stop()));
  }

  shutdown(): Promise<void> {
    // Set before the wait: a launch that has not passed its check refuses, and one that has is
    // stored and then stopped with the others.
    this.isShuttingDown = true;
    return this.stopSessions();
  }

  resume(): void {
    this.isShuttingDown = false;
  }

  private async launchSession(scope: Scope, options: InspectorLaunch): Promise<InspectorState> {
    // Failures are returned as a state with the status error, so those who share the launch get an
    // answer and not an exception.
    const refusal = (why: { error: string }): InspectorState => ({
      ...idleState(scope),
      ...why,
      ok: false,
      status: 'error',
    });
    if (!isDir(scope.workDir)) return refusal({ error: `Project directory not found: ${scope.workDir}` });
    const before = this.sessions.get(scope.key);
    // A session that has been asked to stop is not reused, even if its program is still running.
    if (before?.running && !before.stopRequested) return before.snapshot();
    // The former session and a plain run must both have ended before the new program starts;
    // failures to stop them do not prevent the launch.
    await Promise.allSettled([before?.stop(), this.stopPlainRun(scope)]);
    const { startSession } = await import('./startSession');
    // Checked after the last wait before the start, as a shutdown may have begun during any of the
    // earlier ones.
    if (this.isShuttingDown) return refusal({ error: 'The backend is shutting down.' });
    const started = await startSession(scope, options);
    // startSession gives either a session or an object with the error; the snapshot member tells
    // them apart.
    if (!('snapshot' in started)) return refusal(started);
    this.sessions.set(scope.key, started);
    return this.state(scope);
  }

  private requireSession({ key }: Scope): InspectorSession {
    const session = this.sessions.get(key);
    // Caught by command and screenshot, which turn it into an answer with ok: false.
    if (!session) throw new Error('The application is not running. Launch it from gui.simulator first.');
    return session;
  }
}

/** Without a session: what a launch would run, or what stands in its way. */
function plannedState(scope: Scope): InspectorState {
  const plan = resolve_launch_plan(scope);
  if (plan.ok) return { ...idleState(scope), command: plan.display, command_source: plan.source };
  // A blocked launch still gives ok: true and the status stopped, because asking for the state has
  // not failed; launch_blocker carries the obstacle.
  const { code, error, install_cmd } = plan;
  return { ...idleState(scope), launch_blocker: { code, error, install_cmd } };
}

/**
 * The common base for planned states and refusals, which replace single fields. An empty target id
 * becomes null.
 */
function idleState({ rootDir, targetId }: Scope): InspectorState {
  return {
    ok: true,
    status: 'stopped',
    running: false,
    error: '',
    exit_code: null,
    project_dir: rootDir,
    target_id: targetId || null,
    command: '',
    command_source: '',
    pid: null,
    target: null,
    target_count: 0,
    inspect: false,
    selection: null,
    selection_seq: 0,
    ui_error: '',
    log_rel_path: '',
    uptime_seconds: 0,
  };
}
