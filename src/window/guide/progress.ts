/*
 * Changes what is remembered of tours and hints by asking the core, then puts the state it answers
 * with into `onboardingStateAtom`. Nothing is written to that atom ahead of the answer, so what
 * reads it changes only once the core has replied. The forced hint is the exception: it lives in
 * the window alone and is cleared at once.
 */
import type { OnboardingState } from '../../shared/settings/records';
import { onboardingStateAtom } from '../onboarding/startup';
import type { WindowContext } from '../state/context';
import type { HintId } from './hints/contextualHints';
import { forcedPanelHintAtom } from './layers';

// What the user has seen of tours and hints. The core keeps it; when it cannot, only the mark is missing.

type Keeper = Pick<WindowContext, 'store' | 'core'>;

export function markTourSeen(window: Keeper, tourKey: string): Promise<void> {
  return adopt(window, window.core.markTourSeen(tourKey));
}

/** The user has met the tours and turned to other things. */
export async function dismissTours(window: Keeper): Promise<void> {
  const { toursDismissed, initialFlowCompletedAt } = window.store.get(onboardingStateAtom);
  // Both marks must be there to skip the call; with just one of them the patch is still sent, and
  // a completion time already noted is kept.
  if (toursDismissed && initialFlowCompletedAt) return;
  await update(window, {
    initialFlowCompletedAt: initialFlowCompletedAt ?? Date.now(),
    toursDismissed: true,
  });
}

export function handleResetSeen(window: Keeper): Promise<void> {
  return adopt(window, window.core.resetOnboardingState('tours'));
}

export function handleDismissContextualHint(window: Keeper, hintId: HintId): void {
  // Comes before the check below, so a hint that was forced open closes even if it was dismissed
  // long ago. Another forced hint stays.
  window.store.set(forcedPanelHintAtom, (forced) => (forced === hintId ? null : forced));
  if (hintId in window.store.get(onboardingStateAtom).dismissedHints) return;
  void update(window, { dismissedHints: { [hintId]: Date.now() } });
}

export function handleToggleContextualHints(window: Keeper, contextualHintsEnabled: boolean): void {
  if (!contextualHintsEnabled) window.store.set(forcedPanelHintAtom, null);
  void update(window, { contextualHintsEnabled });
}

function update(window: Keeper, patch: Partial<OnboardingState>): Promise<void> {
  return adopt(window, window.core.updateOnboardingState(patch));
}

function adopt({ store }: Keeper, answer: Promise<OnboardingState>): Promise<void> {
  // A rejected answer leaves the atom as it was and still resolves, which is why callers may drop
  // the promise with `void`.
  return answer.then(
    (state) => store.set(onboardingStateAtom, state),
    () => {},
  );
}
