/*
 * Answers requests about the onboarding state from the session store. A change is written first,
 * then sent to the other windows and returned to the caller, who learns of it from the answer.
 */
import type { OnboardingState } from '../../shared/settings/records';
import type { Caller, RequestHandlers, WindowEventsOut } from '../app/requests';
import type { SessionStore } from '../settings/sessionStore';

export interface OnboardingServices {
  store: SessionStore;
  windows: WindowEventsOut;
}

export function onboardingRequests({ store, windows }: OnboardingServices): RequestHandlers {
  // Expects the state that the store returned after the write, so the caller and the other windows
  // get the same value.
  const publish = (caller: Caller, state: OnboardingState) => {
    windows.toOthers(caller, 'onOnboardingUpdated', state);
    return state;
  };
  return {
    getOnboardingState: () => store.getOnboardingState(),
    updateOnboardingState: (caller, patch) => publish(caller, store.updateOnboardingState(patch)),
    markTourSeen: (caller, { tourKey }) => publish(caller, store.markTourSeen(tourKey)),
    resetOnboardingState: (caller, { scope }) => publish(caller, store.resetOnboardingState(scope)),
  };
}
