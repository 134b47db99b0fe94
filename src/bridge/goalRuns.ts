/*
 * Keeps the latest list of goal runs and passes it to the page's listeners. An update from the
 * core is unpacked against the runs already held, merged so that equal parts keep their identity,
 * and put into the order that the core names. When the update can't be resolved completely, the
 * whole list is requested instead. Both paths end in remember, so the next update builds on what
 * the page was last given.
 */
import type { GoalRun } from '../shared/autopilot/goalRuns';
import { keepSame } from '../shared/autopilot/keepSame';
import type { PackedEvents, PackedRun } from '../shared/contract/packedMembers';
import type { CorePort } from './corePort';

type Listener = (runs: GoalRun[]) => void;

/**
 * The core sends only the runs that have changed; the page is given the whole list. What has not changed, a run or a
 * part of one, stays the same object.
 */
export function goalRunMembers(port: CorePort) {
  const listeners = new Set<Listener>();
  let known = new Map<string, GoalRun>();

  port.subscribe('onAutopilotGoalRunsUpdated', (update) => {
    if (!isUpdate(update)) return;
    for (const packed of update.changed) {
      const run = unpack(packed, known.get(packed.id));
      // Dropping a run that could not be unpacked leaves a gap in the list below, and that gap is
      // what sets off the full request.
      if (run) known.set(run.id, merged(run));
      else known.delete(packed.id);
    }
    const runs = update.order.flatMap((id) => known.get(id) ?? []);
    remember(runs);
    // With an order of three ids and two known runs, the lengths differ, so listeners get the
    // fetched list and never a partial one.
    if (runs.length === update.order.length) tell(runs);
    else if (listeners.size > 0) listAutopilotGoals().then(tell, () => {});
  });

  async function listAutopilotGoals(): Promise<GoalRun[]> {
    const answer = await port.request('listAutopilotGoals', []);
    const runs: GoalRun[] = Array.isArray(answer) ? answer.map(merged) : [];
    remember(runs);
    return runs;
  }

  function merged(run: GoalRun): GoalRun {
    return keepSame(known.get(run.id), run);
  }

  function remember(runs: GoalRun[]): void {
    known = new Map(runs.map((run) => [run.id, run]));
  }

  function tell(runs: GoalRun[]): void {
    for (const listener of listeners) listener(runs);
  }

  return {
    listAutopilotGoals,
    onAutopilotGoalRunsUpdated: (callback: Listener) => {
      // The wrapper gives each subscription its own entry in the set, so one callback subscribed
      // twice is called twice and can be removed once.
      const listener: Listener = (runs) => callback(runs);
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/** Nothing when it names a command that this page has not heard of. */
function unpack(packed: PackedRun, before: GoalRun | undefined): GoalRun | undefined {
  const heard = new Map(before?.commands.map((command) => [command.id, command]));
  // A string stands for a command already held, an object for a new one. An unknown id adds
  // nothing, so ['a', 'x'] with only 'a' held gives one command for two entries and the run is
  // rejected.
  const commands = packed.commands.flatMap((one) => (typeof one === 'string' ? (heard.get(one) ?? []) : one));
  return commands.length === packed.commands.length ? { ...packed, commands } : undefined;
}

const isUpdate = (event: unknown): event is PackedEvents['onAutopilotGoalRunsUpdated'] =>
  typeof event === 'object' && event !== null && 'order' in event && 'changed' in event;
