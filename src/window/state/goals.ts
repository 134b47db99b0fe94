import { atom } from 'jotai';
import type { WindowContext } from './context';
import type { Sessions } from './sessions/sessions';

/** The goal that every agent of the user works towards; empty when there is none. */
export const globalGoalAtom = atom('');

/** Takes over the switches and goals that were changed in another window. */
export function followGoals({ core, store }: WindowContext, sessions: Pick<Sessions, 'update'>): void {
  core.onAutopilotEnabledUpdated(({ sessionId, enabled }) =>
    sessions.update(sessionId, { autopilotEnabled: enabled }),
  );
  core.onAutopilotGoalsUpdated(({ globalGoal, agentGoals }) => {
    store.set(globalGoalAtom, globalGoal);
    for (const [id, autopilotGoal] of Object.entries(agentGoals)) sessions.update(id, { autopilotGoal });
  });
}
