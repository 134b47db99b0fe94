/*
 * Bundles the entry points for runs with a plan into one object, each passing its arguments on
 * with the autopilot put first. The autopilot comes as a function that is called at each use, so
 * the object can be built before the autopilot exists.
 */
import type { AdvancedFlows, Autopilot } from '../state/autopilot';
import { triggerAdvancedTurnCheckpoint } from './checkpoint';
import { noteChatSteer, reconfirmScope, windDown } from './interruptions';
import { lockPlan } from './team';
import { runAdvancedCompletionFlow } from './verification/completionFlow';

/** All that goal runs and their chat know of plans. */
export function advancedFlows(autopilot: () => Autopilot): AdvancedFlows {
  return {
    lockPlan: (request, primary, peers) => lockPlan(autopilot(), request, primary, peers),
    triggerAdvancedTurnCheckpoint: (run, sessionId) =>
      triggerAdvancedTurnCheckpoint(autopilot(), run, sessionId),
    runCompletionFlow: (run) => runAdvancedCompletionFlow(autopilot(), run),
    reconfirmScope: (run) => reconfirmScope(autopilot(), run),
    noteChatSteer: (run) => noteChatSteer(autopilot(), run),
    windDown: (run, status) => windDown(autopilot(), run, status),
  };
}
