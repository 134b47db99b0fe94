/*
 * Turns untrusted onboarding records into a complete state. Patching and resetting both build a
 * raw record and send it through readOnboardingState, so the rules for valid members stand in one
 * place. Unusable members are set to undefined there and vanish in the closing deepClone.
 */
import { deepClone, isPlainObject } from './plainObjects';
import type { OnboardingState } from './records';

export const ALL_GUIDED_TOUR_IDS = [
  'first-project',
  'import-project',
  'quick-start',
  'autopilot-guide',
  'manage-agents',
  'quick-actions',
  'product-layout',
] as const;

export type GuidedTourId = (typeof ALL_GUIDED_TOUR_IDS)[number];

export const DEFAULT_ONBOARDING_STATE: OnboardingState = {
  version: 1,
  seenTours: {},
  dismissedHints: {},
  contextualHintsEnabled: true,
};

/** What a stored record says, without the members that make no sense. */
export function readOnboardingState(stored: unknown): OnboardingState {
  // A copy, so that a caller who changes seenTours does not change the shared defaults.
  if (!isPlainObject(stored)) return deepClone(DEFAULT_ONBOARDING_STATE);
  // The two dismissal flags are kept just when true; false becomes undefined and is dropped. Hints
  // are the reverse: anything but false leaves them on.
  return deepClone({
    version: 1,
    providerVerifiedAt: time(stored.providerVerifiedAt),
    providerVerifiedKey: filledText(stored.providerVerifiedKey)?.trim(),
    environmentCompletedAt: time(stored.environmentCompletedAt),
    preferredAgent: filledText(stored.preferredAgent),
    initialFlowCompletedAt: time(stored.initialFlowCompletedAt),
    seenTours: times(stored.seenTours),
    dismissedHints: times(stored.dismissedHints),
    contextualHintsEnabled: stored.contextualHintsEnabled !== false,
    toursDismissed: stored.toursDismissed === true || undefined,
    checklistDismissed: stored.checklistDismissed === true || undefined,
  });
}

/** Lays a patch over the state; tours and hints are added to those already there, or taken back with null. */
export function patchOnboardingState(current: OnboardingState, patch: unknown): OnboardingState {
  // The very same object comes back here, not a copy.
  if (!isPlainObject(patch)) return current;
  // Undefined members of the patch are dropped by deepClone and leave the current value, while a
  // null time replaces it and is then read as absent. With seenTours { a: 1, b: 2 }, a patch of {
  // a: null } leaves { b: 2 }.
  return readOnboardingState({
    ...current,
    ...deepClone(patch),
    seenTours: { ...current.seenTours, ...membersOf(patch.seenTours) },
    dismissedHints: { ...current.dismissedHints, ...membersOf(patch.dismissedHints) },
  });
}

/** Lets the guided tours begin again and keeps what the setup found out. */
export function withoutTours(current: OnboardingState): OnboardingState {
  return readOnboardingState({
    ...current,
    initialFlowCompletedAt: undefined,
    seenTours: {},
    dismissedHints: {},
    contextualHintsEnabled: true,
    toursDismissed: false,
    checklistDismissed: false,
  });
}

function time(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

/**
 * Blank text counts as missing, but other text is returned untrimmed; trimming is left to the
 * caller.
 */
function filledText(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() !== '' ? value : undefined;
}

const membersOf = (value: unknown) => (isPlainObject(value) ? value : {});

function times(value: unknown): Record<string, number> {
  return Object.fromEntries(
    Object.entries(membersOf(value)).flatMap(([name, at]) => {
      const when = time(at);
      // Names are trimmed, so " a " and "a" fall together and the later one wins.
      return name.trim() === '' || when === undefined ? [] : [[name.trim(), when]];
    }),
  );
}
