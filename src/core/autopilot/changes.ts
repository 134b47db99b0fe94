/*
 * Gathers change notices and handles them in one go. A notice only marks its kind in a set and
 * makes sure that one immediate is scheduled; the flush then reads the current state, so several
 * changes to one thing cost a single save and broadcast. Runs are both stored and broadcast,
 * shared contexts only stored, decisions only broadcast. Without a data folder nothing is stored,
 * and without windows nothing is sent.
 */
import { isDeepStrictEqual } from 'node:util';
import type { GoalCommand, GoalRun } from '../../shared/autopilot/goalRuns';
import type { PackedRun } from '../../shared/contract/packedMembers';
import type { WindowEventsOut } from '../app/requests';
import { AutopilotContextStore } from './context/contextStore';
import { AutopilotGoalStore } from './runs/goalStore';
import type { Autopilot, Changes } from './state/autopilot';
import { pendingNewestFirst } from './state/decisions';
import { copyOfRun } from './state/registry';

export type AutopilotWindows = Pick<WindowEventsOut, 'broadcastToAllWindows'>;

/** Stores what has changed and tells the windows, once for all changes of one turn of the event loop. */
export class AutopilotChanges implements Changes {
  private readonly goalStore: AutopilotGoalStore | undefined;
  private readonly contextStore: AutopilotContextStore | undefined;
  private readonly due = new Set<keyof Changes>();
  private readonly changedRuns = new Set<GoalRun>();
  /** Each command as the windows know it. */
  private readonly told = new WeakMap<GoalCommand, GoalCommand>();
  private timer: NodeJS.Immediate | undefined;

  /**
   * Takes a function and not the Autopilot itself, so that the two can be built in either order.
   * It must not be called before the Autopilot exists.
   */
  constructor(
    private readonly getAutopilot: () => Autopilot,
    dataFolder: string | undefined,
    private readonly windows: AutopilotWindows | undefined,
  ) {
    if (dataFolder === undefined) return;
    this.goalStore = new AutopilotGoalStore(dataFolder);
    this.contextStore = new AutopilotContextStore(dataFolder);
  }

  /** Brings back what the last start of the application has left. */
  restore(): void {
    const { sharedContexts, runs } = this.getAutopilot();
    for (const context of this.contextStore?.load() ?? []) sharedContexts.set(context.sessionId, context);
    runs.restore(this.goalStore?.load() ?? []);
  }

  /**
   * Without a run the windows still get the new order of ids, with no changed runs.
   */
  goalRuns(changed?: GoalRun): void {
    if (changed) this.changedRuns.add(changed);
    this.note('goalRuns');
  }

  decisions(): void {
    this.note('decisions');
  }

  goalDecisions(): void {
    this.note('goalDecisions');
  }

  sharedContexts(): void {
    this.note('sharedContexts');
  }

  /** Resolves when the windows have been told of all changes so far, and the files hold them. */
  async written(): Promise<void> {
    // Does not wait for the immediate, so changes noted just before are part of the writes awaited
    // next.
    this.flush();
    await Promise.all([this.goalStore?.written(), this.contextStore?.written()]);
  }

  private note(what: keyof Changes): void {
    this.due.add(what);
    this.timer ??= setImmediate(() => this.flush());
  }

  private flush(): void {
    // written() may flush ahead of the immediate, which would then run for nothing. Clearing the
    // field lets the next notice schedule again.
    clearImmediate(this.timer);
    this.timer = undefined;
    const { due, windows } = this;
    const { sharedContexts, pendingDecisions, pendingGoalDecisions } = this.getAutopilot();
    // delete answers whether the kind was marked and unmarks it in the same step.
    if (due.delete('sharedContexts')) this.contextStore?.save(sharedContexts.values());
    if (due.delete('goalRuns')) this.flushRuns();
    if (due.delete('decisions'))
      windows?.broadcastToAllWindows('onAutopilotDecisionsUpdated', pendingNewestFirst(pendingDecisions));
    if (due.delete('goalDecisions'))
      windows?.broadcastToAllWindows(
        'onAutopilotGoalDecisionsUpdated',
        pendingNewestFirst(pendingGoalDecisions),
      );
  }

  private flushRuns(): void {
    const { goalRuns } = this.getAutopilot().runs;
    // Follows the order of the list and drops changed runs that are no longer in it.
    const changed = goalRuns.filter((run) => this.changedRuns.has(run));
    this.changedRuns.clear();
    this.goalStore?.save(goalRuns, changed);
    this.windows?.broadcastToAllWindows('onAutopilotGoalRunsUpdated', {
      order: goalRuns.map(({ id }) => id),
      changed: changed.map((run) => this.pack(run)),
    });
  }

  private pack(run: GoalRun): PackedRun {
    const commands = run.commands.map((command) => {
      // If one of three commands goes from 'prepared' to 'sent', the windows get two ids and one
      // full command.
      if (isDeepStrictEqual(this.told.get(command), command)) return command.id;
      // Commands are changed in place, so the live object would always equal itself and no change
      // would be seen.
      const copy = { ...command };
      this.told.set(command, copy);
      return copy;
    });
    // The commands are emptied first, so that copyOfRun does not copy a list that is replaced here
    // anyway.
    return { ...copyOfRun({ ...run, commands: [] }), commands };
  }
}
