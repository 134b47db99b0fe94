/*
 * Serves the onboarding state from the session store and shares changes with the other windows. A
 * reset of scope 'all' also clears the guide memory, which is a separate store with its own event.
 */
import type { OnboardingState } from '../../../shared/settings/records';
import type { Caller, RequestHandlers, WindowEventsOut } from '../../app/requests';
import type { GuideMemoryStore } from '../../guide/memory/guideMemoryStore';
import type { SessionStore } from '../../settings/sessionStore';

export interface OnboardingServices {
  store: SessionStore;
  windows: WindowEventsOut;
  guideMemory: Pick<GuideMemoryStore, 'clear'>;
}

export function onboardingRequests({ store, windows, guideMemory }: OnboardingServices) {
  // Runs after the write, with the state that the store returned.
  const publish = (caller: Caller, state: OnboardingState) => {
    windows.toOthers(caller, 'onOnboardingUpdated', state);
    return state;
  };
  return {
    getOnboardingState: () => store.getOnboardingState(),
    updateOnboardingState: (caller, patch) => publish(caller, store.updateOnboardingState(patch)),
    markTourSeen: (caller, { tourKey }) => publish(caller, store.markTourSeen(tourKey)),
    resetOnboardingState: (caller, { scope }) => {
      // Broadcast to all windows, not just the others: the answer carries only the onboarding
      // state, so the caller would otherwise not hear of the cleared memory. Any other scope
      // leaves the guide memory alone.
      if (scope === 'all') windows.broadcastToAllWindows('onGuideMemoryUpdated', guideMemory.clear());
      return publish(caller, store.resetOnboardingState(scope));
    },
  } satisfies RequestHandlers;
}
