/*
 * Runs the one-off commands of a target and hands out their receipts. `run` is `begin` plus
 * waiting for the end; `begin` plans the command, lets a build clear its way, and then decides
 * without a pause whether to join, refuse, start or skip. The map of entries, by the key of the
 * target, is the shared state: `active` holds the slot while a task runs, and its outcome frees
 * the slot and leaves the receipts that `describe` and `lastBuild` read.
 */
import {
  type HostRunnerState,
  type HostTaskAnswer,
  type HostTaskKind,
  type HostTaskReceipt,
  LONGEST_TASK_MS,
} from '../../../shared/answers/host';
import type { BackendFailure } from '../../../shared/projects/records';
import { resolve_host_commands } from '../commands/detectCommands';
import { environmentOf } from '../commands/environment';
import { missingFolder, requireHostExecution, type TargetExecutionScope } from '../executionScope';
import { nothingToBuild, Task, type TaskPlan, writeBuildLog } from './task';

export const SHUTTING_DOWN: BackendFailure = { ok: false, error: 'Backend is shutting down.' };

export interface TaskOptions {
  /** Anything but "test" and "build" is a typecheck. */
  kind?: string;
  /** In place of the one that was found. */
  command?: string;
  /**
   * Missing or 0 means 120,000. Other values are held between 2000 and `LONGEST_TASK_MS`, so 1
   * becomes 2000.
   */
  timeout_ms?: number;
  base_env?: NodeJS.ProcessEnv;
}

interface Entry {
  /**
   * `answer` is what callers who join the task are given, so they all get the same receipt.
   */
  active?: { task: Task; answer: Promise<HostTaskAnswer> };
  last?: HostTaskReceipt;
  lastBuild?: HostTaskReceipt;
}

/** The typechecks, builds and tests of all targets on this computer: one at a time for each, and its last receipt. */
export class HostTasks {
  private readonly entries = new Map<string, Entry>();

  constructor(
    private readonly isShuttingDown: () => boolean,
    private readonly makeRoomForBuild: (scope: TargetExecutionScope, lang: string) => Promise<void>,
  ) {}

  async run(
    scope: TargetExecutionScope,
    options: TaskOptions = {},
  ): Promise<HostTaskAnswer | BackendFailure> {
    const begun = await this.begin(scope, options);
    return begun.ok ? begun.answer : begun;
  }

  /** Answers as soon as the task runs. One of the same kind that runs already is joined. */
  async begin(
    scope: TargetExecutionScope,
    options: TaskOptions,
  ): Promise<{ ok: true; answer: Promise<HostTaskAnswer> } | (BackendFailure & { kind?: HostTaskKind })> {
    requireHostExecution(scope);
    const missing = missingFolder(scope);
    if (missing) return missing;
    const plan = await planTask(scope, options);
    // Has to come before the check below, since it waits. It also happens when the build is then
    // joined or refused.
    if (plan.kind === 'build' && plan.command) await this.makeRoomForBuild(scope, plan.lang);
    // From here nothing waits: two requests would both find the target free.
    if (this.isShuttingDown()) return SHUTTING_DOWN;
    const { kind } = plan;
    const entry = this.entries.get(scope.key) ?? {};
    this.entries.set(scope.key, entry);
    // A joined request gets the running task's answer; its own command, timeout and environment
    // have no effect.
    if (entry.active) {
      const busyWith = entry.active.task.plan.kind;
      if (busyWith === kind) return { ok: true, answer: entry.active.answer };
      return { ok: false, error: `Target is already running ${busyWith}.` };
    }
    if (plan.command) return { ok: true, answer: start(entry, plan) };
    // A target that has a `spec` may do without a build command: the build counts as done, and the
    // slot is never taken.
    if (kind === 'build' && scope.spec) return { ok: true, answer: skipBuild(entry, scope) };
    return { ok: false, kind, error: `No ${kind} command detected for this project.` };
  }

  describe({ key }: TargetExecutionScope): Pick<HostRunnerState, 'active_task' | 'last_task'> {
    const entry = this.entries.get(key);
    const task = entry?.active?.task;
    return {
      active_task: task
        ? { kind: task.plan.kind, command: task.plan.command, started_at: task.startedAt.toISOString() }
        : null,
      last_task: entry?.last ?? null,
    };
  }

  /** The receipt of the last build, whatever has run since. */
  lastBuild({ key }: TargetExecutionScope): HostTaskReceipt | undefined {
    return this.entries.get(key)?.lastBuild;
  }

  /**
   * `lastBuild` stays, so the last build can still be asked for after the panel has been emptied.
   */
  forgetLast({ key }: TargetExecutionScope): void {
    const entry = this.entries.get(key);
    if (entry) entry.last = undefined;
  }

  async stopAll(isMeant: (scope: TargetExecutionScope) => boolean): Promise<void> {
    const meant = [...this.entries.values()].flatMap(({ active }) =>
      active && isMeant(active.task.plan.scope) ? [active] : [],
    );
    // All are told to stop before any is awaited, so their times to end overlap instead of adding
    // up.
    for (const { task } of meant) task.stop();
    await Promise.allSettled(meant.map(({ answer }) => answer));
  }
}

async function planTask(scope: TargetExecutionScope, options: TaskOptions): Promise<TaskPlan> {
  const kind = options.kind === 'test' || options.kind === 'build' ? options.kind : 'typecheck';
  const commands = await resolve_host_commands(scope);
  // A project with only a build command is checked by building it, but the kind stays "typecheck":
  // no room is made for it, and `lastBuild` does not change.
  const usual = commands[kind] || (kind === 'typecheck' ? commands.build : '');
  const command = options.command?.trim() || usual;
  return {
    scope,
    kind,
    command,
    lang: commands.lang,
    env: await environmentOf(scope, command, options.base_env),
    timeoutMs: Math.min(Math.max(options.timeout_ms || 120_000, 2000), LONGEST_TASK_MS),
  };
}

function start(entry: Entry, plan: TaskPlan): Promise<HostTaskAnswer> {
  const task = new Task(plan);
  const answer = task.outcome.then(({ receipt, answer }) => {
    // The slot is freed before `answer` settles, so whoever has awaited a receipt can begin the
    // next task at once.
    entry.active = undefined;
    keep(entry, receipt);
    return answer;
  });
  entry.active = { task, answer };
  return answer;
}

async function skipBuild(entry: Entry, scope: TargetExecutionScope): Promise<HostTaskReceipt> {
  const receipt = nothingToBuild();
  keep(entry, receipt);
  await writeBuildLog(scope, receipt.stdout);
  return receipt;
}

function keep(entry: Entry, receipt: HostTaskReceipt): void {
  entry.last = receipt;
  if (receipt.kind === 'build') entry.lastBuild = receipt;
}
