/*
 * Changes the Autopilot switch and the goals of sessions, in the running terminals and in the
 * store. For a session the terminals are asked first, and the store is written only if they
 * accept. After a change the other windows are told, but not the caller, which learns of it from
 * the returned true.
 */
import { textOf } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { GOAL_MAX_CHARS } from '../../../shared/workspace';
import type { Caller, RequestHandlers, WindowEventsOut } from '../../app/requests';
import type { SessionStore } from '../../settings/sessionStore';
import type { PtyManager } from '../../terminals/ptyManager';

export interface AutopilotSwitchServices {
  terminals: Pick<PtyManager, 'setAutopilotEnabled' | 'setAutopilotGoal' | 'notifyAutopilotConfigChanged'>;
  store: SessionStore;
  windows: Pick<WindowEventsOut, 'toOthers'>;
}

/** The switch and the goal that the workspace keeps for each session, and the goal for all. */
export function autopilotSwitchRequests({ terminals, store, windows }: AutopilotSwitchServices) {
  const setGoal = (sessionId: string, goal: string) =>
    terminals.setAutopilotGoal(sessionId, goal) && store.setSessionAutopilotGoal(sessionId, goal.trim());

  // Has to run after the store is written, because the goals sent to the other windows are read
  // back from it.
  const goalsChanged = (caller: Caller) => {
    terminals.notifyAutopilotConfigChanged();
    windows.toOthers(caller, 'onAutopilotGoalsUpdated', {
      globalGoal: store.getGlobalAutopilotGoal(),
      agentGoals: store.getAllSessionAutopilotGoals(),
    });
    return true;
  };

  return {
    setAutopilotEnabled: (caller, sessionId, enabled) => {
      if (!terminals.setAutopilotEnabled(textOf(sessionId), enabled)) return false;
      if (!store.setSessionAutopilotEnabled(sessionId, enabled)) return false;
      // The extra notice goes out only when the Autopilot is switched on; switching it off needs
      // just the calls above.
      if (enabled) terminals.notifyAutopilotConfigChanged();
      windows.toOthers(caller, 'onAutopilotEnabledUpdated', { sessionId, enabled });
      return true;
    },
    setAutopilotGoal: (caller, sessionId, goal) => setGoal(textOf(sessionId), goal) && goalsChanged(caller),
    getGlobalAutopilotGoal: () => store.getGlobalAutopilotGoal(),
    setGlobalAutopilotGoal: (caller, goal) =>
      isGoal(goal) && store.setGlobalAutopilotGoal(goal.trim()) && goalsChanged(caller),
    saveAutopilotGoals: (caller, goals) => {
      if (!isGoal(goals?.globalGoal) || !isPlainObject(goals.agentGoals)) return false;
      const entries = Object.entries(goals.agentGoals);
      // All entries are checked before the first write, so one goal that is too long or one empty
      // session id leaves everything as it was.
      if (!entries.every(([sessionId, goal]) => sessionId && isGoal(goal))) return false;
      if (!store.setGlobalAutopilotGoal(goals.globalGoal.trim())) return false;
      for (const [sessionId, goal] of entries) setGoal(sessionId, goal);
      return goalsChanged(caller);
    },
  } satisfies RequestHandlers;
}

/**
 * The length is measured before trimming, so surrounding spaces count towards the limit.
 */
const isGoal = (goal: unknown) => typeof goal === 'string' && goal.length <= GOAL_MAX_CHARS;
