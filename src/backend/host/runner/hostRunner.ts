import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { HostCommands, HostRun, HostRunnerState } from '../../../shared/answers/host';
import { errorText } from '../../../shared/errorText';
import { trimmed } from '../../../shared/jsonValues';
import type { UiText } from '../../../shared/language/authoredText';
import type { BackendFailure } from '../../../shared/projects/records';
import { keepEnd } from '../../debug/cleanOutput';
import { _ensure_debug_runtime_dir, DEBUG_APP_LOG_FILENAME } from '../../debug/runtime/runtimeFolder';
import { resolveContainedPath } from '../../paths/containment';
import { declaredIds } from '../../projectModel/manifest/readManifest';
import type { Failure } from '../../refusal';
import { withCapturableWindow } from '../capturableWindows';
import { resolve_host_commands } from '../commands/detectCommands';
import { environmentOf } from '../commands/environment';
import { _inspector_shell_argv } from '../commands/shell';
import { _spawn_bounded_log_process, writerOf } from '../detachedProcesses';
import { missingFolder, placeOf, requireHostExecution, type TargetExecutionScope } from '../executionScope';
import { extractLocalUrlFromLog } from '../output/findInOutput';
import { readTargetLog } from '../output/logFiles';
import { printingLines } from '../printedLines';
import { endForgottenPrograms, endProjectProgram } from '../projectPrograms';
import { type CrashFinder, recordFailedRun } from './failures';
import { HostTasks, SHUTTING_DOWN } from './hostTasks';
import { LIVE_INSPECTOR_LANGS, type LiveInspector } from './liveInspector';
import { Program } from './program';
import { describeRun, statusOf } from './run';

/** A program that dies at once has done so by the time that its start is answered. */
const FIRST_LOOK_MS = 180;
const LOG_TAIL_CHARS = 12_000;
/** The stacks whose builds end in a program of the system's own kind. */
const WRITES_A_PROGRAM = /^(?:(?:rust|go|arm)\b|c$|cpp$)/;
const NO_COMMAND =
  'No run/dev command detected for this project. Enter a command or configure the selected target run_cmd in ipc-deploy.json.';

export interface StartOptions {
  /** In place of the one that was found. */
  command?: string;
  /** Laid over the backend's own environment. */
  base_env?: NodeJS.ProcessEnv;
}

type StartAnswer = HostRunnerState | Failure;

interface Entry {
  scope: TargetExecutionScope;
  /** What the last start ran; it outlasts the clearing of the logs. */
  command?: string;
  program?: Program;
  pendingStart?: Promise<StartAnswer>;
}

/** Starts, watches and stops the programs of targets on this computer, at most one for each. */
export class HostRunner {
  readonly tasks = new HostTasks(
    () => this.isShuttingDown,
    ({ rootDir, targetId }, lang) => this.makeRoomForBuild(rootDir, targetId, lang),
  );
  /** By the key of the target. */
  readonly entries = new Map<string, Entry>();
  private isShuttingDown = false;

  constructor(
    private readonly inspector: LiveInspector,
    readonly findCrash: CrashFinder,
  ) {}

  async state(scope: TargetExecutionScope): Promise<HostRunnerState | BackendFailure> {
    // Nobody waits for it: the answer is about another target.
    void this.endForgotten(scope);
    const missing = missingFolder(scope);
    if (missing) return { ...missing, ...placeOf(scope), ...describeRun(undefined, '') };
    const commands = await resolve_host_commands(scope);
    const run = await this.currentRun(scope, commands);
    const log = await readTargetLog(scope, DEBUG_APP_LOG_FILENAME);
    const logFile = join(scope.rootDir, scope.runtimeRel, DEBUG_APP_LOG_FILENAME);
    return {
      ok: true,
      ...placeOf(scope),
      ...run,
      detected_url: run.running ? extractLocalUrlFromLog(log, writerOf(logFile)?.toldAddress) : null,
      commands,
      log_rel_path: `${scope.runtimeRel}/${DEBUG_APP_LOG_FILENAME}`,
      log_tail: keepEnd(log, LOG_TAIL_CHARS),
      ...this.tasks.describe(scope),
    };
  }

  /** Starts that come together share one answer. */
  start(scope: TargetExecutionScope, options: StartOptions = {}): Promise<StartAnswer> {
    const entry = this.entries.get(scope.key) ?? { scope };
    this.entries.set(scope.key, entry);
    entry.pendingStart ??= this.startTarget(scope, entry, options).finally(() => {
      entry.pendingStart = undefined;
    });
    return entry.pendingStart;
  }

  /** A task of the target goes on. */
  async stop(scope: TargetExecutionScope): Promise<HostRunnerState | BackendFailure> {
    await this.stopTarget(scope);
    return this.state(scope);
  }

  async restart(scope: TargetExecutionScope, options: StartOptions = {}): Promise<StartAnswer> {
    await this.stopTarget(scope);
    return this.start(scope, {
      ...options,
      command: options.command || this.entries.get(scope.key)?.command,
    });
  }

  /** Also for the inspector, before it launches or stops a session of the target. */
  async stopOwnEntryProcess({ key }: TargetExecutionScope): Promise<void> {
    await this.entries.get(key)?.program?.stop();
  }

  /** Nobody can replace a program that runs on Windows. One that the build does not write anew is left alone. */
  async makeRoomForBuild(rootDir: string, targetId: string, lang: string): Promise<void> {
    if (process.platform !== 'win32' || !WRITES_A_PROGRAM.test(lang)) return;
    const own = [...this.entries.values()].filter(
      ({ scope }) => scope.rootDir === rootDir && scope.targetId === targetId,
    );
    await Promise.all([
      ...own.map(({ scope }) => this.stopOwnEntryProcess(scope)),
      endProjectProgram(rootDir, targetId),
    ]);
  }

  /** Makes a target look as if nothing had run yet, as far as nothing runs now. */
  forgetEnded(scope: TargetExecutionScope): void {
    this.inspector.forgetStopped(scope);
    this.tasks.forgetLast(scope);
    const entry = this.entries.get(scope.key);
    if (entry?.program?.isRunning() === false) entry.program = undefined;
  }

  /** Ends the programs and tasks of one project, given by its real path. */
  stopProject(root: string): Promise<void> {
    return this.stopAll(({ rootDir }) => rootDir === root);
  }

  /** Ends all programs and tasks, and starts none until `resume`. Never fails. */
  async shutdown(): Promise<void> {
    this.isShuttingDown = true;
    await Promise.allSettled([this.stopAll(() => true), this.inspector.shutdown()]);
  }

  resume(): void {
    this.isShuttingDown = false;
    this.inspector.resume();
  }

  /** The inspector's session when that is what runs or ran last, else the runner's own program. */
  private async currentRun(scope: TargetExecutionScope, commands: HostCommands): Promise<HostRun> {
    const entry = this.entries.get(scope.key);
    const own = await entry?.program?.observe();
    const session = this.inspector.view(scope);
    const isLater = session && !own?.running && session.startedAtMs >= (own?.startedAtMs ?? 0);
    if (!session || !(session.running || isLater)) return describeRun(own, entry?.command || commands.run);
    if (statusOf(session) === 'error' && !session.failureRecordedForHost) {
      session.markFailureRecordedForHost();
      const failed = { ...session, command: session.command || commands.run };
      await recordFailedRun(scope, failed, 'Local Electron process');
    }
    return describeRun(session, session.isCustomCommand ? session.command : commands.run || session.command);
  }

  private async startTarget(scope: TargetExecutionScope, entry: Entry, options: StartOptions) {
    requireHostExecution(scope);
    const refusal = missingFolder(scope) ?? (this.isShuttingDown ? SHUTTING_DOWN : undefined);
    if (refusal) return refusal;
    await this.endForgotten(scope);
    const { lang, run } = await resolve_host_commands(scope);
    const request = { ...options, command: options.command?.trim() || run };
    const outcome = LIVE_INSPECTOR_LANGS.has(lang)
      ? await this.launchInspected(scope, request, run)
      : await this.launchOwn(scope, entry, lang, request);
    if (outcome === 'started') await wait(FIRST_LOOK_MS);
    const state = await this.state(scope);
    return typeof outcome === 'string' ? state : { ...state, ok: false as const, ...outcome };
  }

  private async launchInspected(
    scope: TargetExecutionScope,
    { command, base_env }: StartOptions,
    usualCommand: string,
  ): Promise<Launch> {
    const session = this.inspector.view(scope);
    if (session?.running && !session.stopRequested) return 'runs already';
    await Promise.all([this.stopOwnEntryProcess(scope), endProjectProgram(scope.rootDir, scope.targetId)]);
    const isUsual = command === usualCommand || command === (await this.inspector.plannedCommand(scope));
    const command_override = isUsual ? undefined : command;
    const { ok, error } = await this.inspector.launch(scope, { base_env, command_override });
    return ok ? 'started' : { error: error || 'Failed to start Electron application.' };
  }

  private async launchOwn(
    scope: TargetExecutionScope,
    entry: Entry,
    lang: string,
    { command, base_env }: StartOptions,
  ): Promise<Launch> {
    const before = await entry.program?.observe();
    if (before?.running && !before.stopRequested) return 'runs already';
    if (!command) return { error: NO_COMMAND };
    // Either would still hold the port.
    await Promise.all([entry.program?.end(), endProjectProgram(scope.rootDir, scope.targetId)]);
    const place = { folder: scope.workDir, project: scope.rootDir };
    const env = await printingLines(
      await withCapturableWindow(await environmentOf(scope, command, base_env), lang, place),
      lang,
      resolveContainedPath(scope.workDir, trimmed(scope.spec?.host_artifact)),
    );
    const folder = await _ensure_debug_runtime_dir(scope.rootDir, scope.targetId);
    try {
      const process = await _spawn_bounded_log_process({
        cmd: _inspector_shell_argv(command, env),
        cwd: scope.workDir,
        env,
        log_path: join(folder, DEBUG_APP_LOG_FILENAME),
      });
      entry.program = new Program(scope, command, process);
      entry.command = command;
      return 'started';
    } catch (error) {
      return { error: `Failed to start \`${command}\`: ${errorText(error)}` };
    }
  }

  private async stopTarget(scope: TargetExecutionScope): Promise<void> {
    await this.entries.get(scope.key)?.pendingStart?.catch(() => {});
    await this.stopOwnEntryProcess(scope);
    await this.inspector.stop(scope).catch(() => {});
  }

  /** Ends what runs for targets that the project's manifest no longer names: nobody could stop it, and it holds its port. */
  private async endForgotten({ rootDir, key }: TargetExecutionScope): Promise<void> {
    const named = declaredIds(rootDir);
    if (named.size === 0) return;
    const isForgotten = (scope: TargetExecutionScope) =>
      scope.rootDir === rootDir && scope.key !== key && !named.has(scope.targetId);
    const started = [...this.entries.values()].map(({ scope }) => scope);
    const forgotten = new Map(
      [...started, ...this.inspector.targets()].filter(isForgotten).map((scope) => [scope.key, scope]),
    );
    await Promise.allSettled([
      this.tasks.stopAll(isForgotten),
      endForgottenPrograms(rootDir, named),
      ...[...forgotten.values()].map(async (scope) => {
        await Promise.allSettled([this.stopOwnEntryProcess(scope), this.inspector.stop(scope)]);
        this.inspector.forgetStopped(scope);
        const entry = this.entries.get(scope.key);
        // Somebody may have given the target its old name again.
        if (!entry?.pendingStart && !entry?.program?.isRunning()) this.entries.delete(scope.key);
      }),
    ]);
  }

  private async stopAll(isMeant: (scope: TargetExecutionScope) => boolean): Promise<void> {
    const scopes = [...this.entries.values()].map(({ scope }) => scope).filter(isMeant);
    await Promise.allSettled([this.tasks.stopAll(isMeant), ...scopes.map((scope) => this.stopTarget(scope))]);
  }
}

type Launch = 'started' | 'runs already' | { error: UiText };
