import { atom } from 'jotai';
import { say } from '../../shared/language';
import { DEFAULT_ONBOARDING_STATE } from '../../shared/settings/onboarding';
import { isWorkspaceLoadedAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { showNotice } from '../state/notice';

export type SetupStep = 'provider' | 'environment';

/** The open first-run setup; `startupError` says why the model did not answer at the start. */
export const setupAtom = atom<{ step: SetupStep; startupError?: string } | null>(null);
/** Every answer of the core replaces it whole. */
export const onboardingStateAtom = atom(DEFAULT_ONBOARDING_STATE);

/** From then on the user is at work, and the setup would take what is typed. */
const OPENS_WITHIN_MS = 30_000;

const ONBOARDING_REOPEN_STEP_KEY = 'kest.onboarding.reopen-step';

/** Keeps the onboarding state, and decides about the setup once the workspace is loaded. */
export function followOnboarding(window: WindowContext): void {
  const { store, core } = window;
  core.onOnboardingUpdated((state) => store.set(onboardingStateAtom, state));
  core.getOnboardingState().then(
    (state) => store.set(onboardingStateAtom, state),
    () => {},
  );
  const stop = store.sub(isWorkspaceLoadedAtom, () => {
    if (!store.get(isWorkspaceLoadedAtom)) return;
    stop();
    void openStartupOnboarding(window);
  });
}

export function openSetup({ store }: WindowContext): void {
  store.set(setupAtom, { step: 'provider' });
}

async function openStartupOnboarding({ store, core }: WindowContext): Promise<void> {
  const reopened = takeReopenStep();
  if (reopened) return store.set(setupAtom, { step: reopened });
  const askedAt = performance.now();
  const answer = await core.checkStartupOnboarding().catch(() => null);
  if (answer?.onboarding) store.set(onboardingStateAtom, answer.onboarding);
  // The check may take long, and the user may have opened the setup meanwhile.
  if (!answer?.shouldAutoOpen || !answer.initialStep || store.get(setupAtom)) return;
  const { initialStep: step, providerCheckError: reason } = answer;
  if (performance.now() - askedAt > OPENS_WITHIN_MS) {
    const model = `${answer.activeProvider}/${answer.activeModel}`;
    if (reason) showNotice(store, say('{model} does not work: {reason}', { model, reason }));
    return;
  }
  store.set(setupAtom, { step, startupError: step === 'provider' ? reason : undefined });
}

/** Loads the page again, which then opens the setup at this step. */
export function reloadAtStep(step: SetupStep): void {
  try {
    sessionStorage.setItem(ONBOARDING_REOPEN_STEP_KEY, step);
  } catch {
    // The new page then decides as at any start.
  }
  location.reload();
}

function takeReopenStep(): SetupStep | undefined {
  let step: SetupStep | undefined;
  try {
    const stored = sessionStorage.getItem(ONBOARDING_REOPEN_STEP_KEY);
    if (stored !== 'provider' && stored !== 'environment') return undefined;
    step = stored;
    sessionStorage.removeItem(ONBOARDING_REOPEN_STEP_KEY);
  } catch {
    // A step that was read counts, even when it cannot be removed.
  }
  return step;
}
