import { atom } from 'jotai';
import { autopilotTierAtom, modelProfilesAtom, providerStatusAtom } from '../../state/settings';
import { prepareComposer } from '../composer/form';
import { goalRunsAtom, type Store } from './lists';

// The dialog is in the page only while it is open; what outlives a closing stands in cells.

export type AutopilotTab = 'goals' | 'report';

export const isAutopilotOpenAtom = atom(false);
export const activeTabAtom = atom<AutopilotTab>('goals');
export const selectedReportIdAtom = atom<string | null>(null);
/** The text of the error banner. */
export const localErrorAtom = atom<string | null>(null);
export const chatOpenAtom = atom(true);

export const selectedRunAtom = atom((get) => {
  const runs = get(goalRunsAtom);
  return runs.find(({ id }) => id === get(selectedReportIdAtom)) ?? runs[0];
});

/** The model that reviews what agents do. Whether a ready one works, the core finds out at the start. */
export const reviewerAtom = atom((get) => {
  const tier = get(autopilotTierAtom);
  const profile = get(modelProfilesAtom)[tier];
  const model = profile.model.trim();
  const status = get(providerStatusAtom)?.tiers.find((one) => one.tier === tier);
  // A server on this machine is ready without a key.
  const isReady = Boolean(profile.provider && model && (status?.credentialPresent || status?.ready));
  return { tier, provider: profile.provider, model, isReady };
});

export function openAutopilot(store: Store, goalRunId?: string, tab: AutopilotTab = 'goals'): void {
  store.set(activeTabAtom, tab);
  if (!store.get(isAutopilotOpenAtom)) {
    store.set(localErrorAtom, null);
    prepareComposer(store);
    store.set(selectedReportIdAtom, (known) => store.get(goalRunsAtom)[0]?.id ?? known);
    store.set(isAutopilotOpenAtom, true);
  }
  if (goalRunId) store.set(selectedReportIdAtom, goalRunId);
}

export function showReport(store: Store, goalRunId: string): void {
  store.set(selectedReportIdAtom, goalRunId);
  store.set(activeTabAtom, 'report');
}
