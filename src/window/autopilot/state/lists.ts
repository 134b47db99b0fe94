/*
 * Holds the window's copies of the goal runs and waiting decisions and passes what the frame needs
 * on to its cells. `followAutopilot` subscribes to the core and loads each list once; pushes and
 * loads both end in `replace`, which stores the list and then recomputes badges and counts. The
 * report takes a separate path, because its entries arrive one by one and must be merged with the
 * loaded ones.
 */
import { atom, type PrimitiveAtom } from 'jotai';
import type { GoalDecision, UserDecision } from '../../../shared/autopilot/decisions';
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import { keepSame } from '../../../shared/autopilot/keepSame';
import { AUTOPILOT_REPORT_LIMIT } from '../../../shared/autopilot/limits';
import {
  activeAutopilotGoalRunsAtom,
  autopilotEntriesAtom,
  type GoalMark,
  type SessionGoal,
  sessionActiveGoalMapAtom,
  totalPendingAutopilotDecisionsAtom,
} from '../../frame/cells';
import type { WindowContext } from '../../state/context';

export type AutopilotWindow = Pick<WindowContext, 'store' | 'core'> & {
  widgets: Pick<WindowContext['widgets'], 'focus'>;
};
export type Store = AutopilotWindow['store'];

// The core's lists, newest first. Of the decisions it sends only those that wait.
export const goalRunsAtom = atom<GoalRun[]>([]);
export const decisionsAtom = atom<UserDecision[]>([]);
export const goalDecisionsAtom = atom<GoalDecision[]>([]);

export const activeRunsAtom = atom((get) => get(goalRunsAtom).filter(({ status }) => status === 'running'));
/**
 * Fewer active runs than runs in all means that at least one is no longer running.
 */
export const hasFinishedRunsAtom = atom((get) => get(activeRunsAtom).length < get(goalRunsAtom).length);

/** Loads the Autopilot's lists and keeps them current for as long as the page lives. */
export function followAutopilot(window: AutopilotWindow): void {
  const { store, core } = window;
  core.onAutopilotGoalRunsUpdated((runs) => replace(store, goalRunsAtom, runs));
  core.onAutopilotDecisionsUpdated((all) => replace(store, decisionsAtom, all));
  core.onAutopilotGoalDecisionsUpdated((all) => replace(store, goalDecisionsAtom, all));
  // The listeners stand before any load begins, so an update sent in the meantime finds them.
  for (const load of [loadGoalRuns, reloadDecisions, reloadGoalDecisions]) void load(window);
  followReport(window);
}

const loadGoalRuns = async ({ store, core }: AutopilotWindow) =>
  replace(store, goalRunsAtom, await core.listAutopilotGoals().catch(() => null));
export const reloadDecisions = async ({ store, core }: AutopilotWindow) =>
  replace(store, decisionsAtom, await core.listAutopilotDecisions().catch(() => null));
export const reloadGoalDecisions = async ({ store, core }: AutopilotWindow) =>
  replace(store, goalDecisionsAtom, await core.listAutopilotGoalDecisions().catch(() => null));

function replace<T>(store: Store, cell: PrimitiveAtom<T[]>, list: T[] | null): void {
  // A failed load arrives here as null and leaves the known list standing; an empty array is a
  // real answer and empties it.
  if (!Array.isArray(list)) return;
  // When `keepSame` hands back the known array, Jotai sees no change and does not notify the
  // subscribers.
  store.set(cell, (known) => keepSame(known, list));
  showInFrame(store);
}

/** Badges and counts change far more seldom than the lists do, and are drawn only then. */
function showInFrame(store: Store): void {
  const runs = store.get(activeRunsAtom);
  const decisions = store.get(decisionsAtom);
  const marks = runs.map((run) => ({
    ...markOf(run),
    projectName: run.projectName,
    participantCount: run.participants.length,
  }));
  // One pair for each participant of each running goal. Should a session appear in two of them,
  // the later pair wins in the Map.
  const parts = runs.flatMap((run) =>
    run.participants.map(({ sessionId, state }): [string, SessionGoal] => {
      const pendingDecisionCount = decisions.filter((decision) => decision.sessionId === sessionId).length;
      return [sessionId, { ...markOf(run), participantState: state, pendingDecisionCount }];
    }),
  );
  store.set(activeAutopilotGoalRunsAtom, (known) => keepSame(known, marks));
  store.set(sessionActiveGoalMapAtom, (known) => {
    // The comparison works on arrays, so the Map is spread into pairs first. The old Map itself is
    // returned when nothing differs, since a new one with equal content would still redraw the
    // badges.
    const before = [...known];
    const after = keepSame(before, parts);
    return after === before ? known : new Map(after);
  });
  // Counts every waiting decision, also those whose session belongs to no running goal. An equal
  // number notifies nobody, so it needs no `keepSame`.
  store.set(totalPendingAutopilotDecisionsAtom, decisions.length + store.get(goalDecisionsAtom).length);
}

const markOf = ({ id, tag, colorKey, goal }: GoalRun): GoalMark => ({ id, tag, colorKey, goalText: goal });

function followReport({ store, core }: AutopilotWindow): void {
  core.onAutopilotEntry((entry) =>
    store.set(autopilotEntriesAtom, (known) => [entry, ...known].slice(0, AUTOPILOT_REPORT_LIMIT)),
  );
  core.onAutopilotCleared(() => store.set(autopilotEntriesAtom, []));
  // Entries pushed during the load are newer, so they stay in front, and loaded ones with the same
  // id are dropped. If the load fails, the pushed entries remain.
  void core.getAutopilotReport().then(
    (loaded) =>
      store.set(autopilotEntriesAtom, (pushed) => {
        const known = new Set(pushed.map(({ id }) => id));
        return [...pushed, ...loaded.filter(({ id }) => !known.has(id))];
      }),
    () => {},
  );
}
