/*
 * Checks that stored onboarding records are cleaned on reading, that patches accumulate, and that
 * resetting the tours keeps the setup times.
 */
import { expect, test } from 'vitest';
import {
  DEFAULT_ONBOARDING_STATE,
  patchOnboardingState,
  readOnboardingState,
  withoutTours,
} from './onboarding';

test('a stored record is read without what makes no sense', () => {
  expect(readOnboardingState('text')).toEqual(DEFAULT_ONBOARDING_STATE);
  const stored = {
    version: 9,
    providerVerifiedAt: 'soon',
    providerVerifiedKey: ' openai/gpt-5 ',
    preferredAgent: ' pi ',
    seenTours: { ' quick-start ': 5, broken: 'x', ' ': 1 },
    dismissedHints: [1],
    contextualHintsEnabled: 'false',
    toursDismissed: 'yes',
  };
  // The version is rewritten to 1, and 'soon' is no number, so it goes. The provider key is
  // trimmed while the agent keeps its spaces. The text 'false' is not the boolean, so hints stay
  // on; likewise 'yes' does not dismiss the tours.
  expect(readOnboardingState(stored)).toEqual({
    ...DEFAULT_ONBOARDING_STATE,
    providerVerifiedKey: 'openai/gpt-5',
    preferredAgent: ' pi ',
    seenTours: { 'quick-start': 5 },
  });
});

test('patches add up, and the tours can begin again', () => {
  let state = patchOnboardingState(DEFAULT_ONBOARDING_STATE, {
    seenTours: { a: 1 },
    environmentCompletedAt: 7,
  });
  state = patchOnboardingState(state, {
    seenTours: { b: 2 },
    toursDismissed: true,
    contextualHintsEnabled: false,
  });
  expect(state).toEqual({
    version: 1,
    environmentCompletedAt: 7,
    seenTours: { a: 1, b: 2 },
    dismissedHints: {},
    contextualHintsEnabled: false,
    toursDismissed: true,
  });
  const undismissed = patchOnboardingState(state, { toursDismissed: false, environmentCompletedAt: null });
  // The names are listed because toEqual treats a member that is undefined like a missing one.
  // Here both the null time and the false flag must be gone altogether.
  expect(Object.keys(undismissed)).toEqual([
    'version',
    'seenTours',
    'dismissedHints',
    'contextualHintsEnabled',
  ]);
  expect(patchOnboardingState(state, { seenTours: { a: null } }).seenTours).toEqual({ b: 2 });
  expect(withoutTours(state)).toEqual({ ...DEFAULT_ONBOARDING_STATE, environmentCompletedAt: 7 });
});
