import type { DashboardSummaryRequest } from '../../../shared/terminals/dashboard';

export type SummaryScope = DashboardSummaryRequest['scope'];
export type ConsentStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** For each scope the model to which its texts may go unasked; empty for none. */
export type Consent = Record<SummaryScope, string>;

/** The first key is written; the others are those of earlier versions. */
const STORAGE_KEYS: Record<SummaryScope, [string, ...string[]]> = {
  reply: ['kest.dashboard.autoSummaryModel.v1', 'varnet.dashboard.autoSummaryModel.v1'],
  task: ['kest.dashboard.autoTaskRecapModel.v1'],
};

export function readConsent(reachStorage: () => ConsentStorage): Consent {
  const read = (scope: SummaryScope) =>
    STORAGE_KEYS[scope].map((key) => reachStorage().getItem(key)).find((model) => model !== null) ?? '';
  try {
    return { reply: read('reply'), task: read('task') };
  } catch {
    return { reply: '', task: '' };
  }
}

export function storeConsent(reachStorage: () => ConsentStorage, scope: SummaryScope, model: string): void {
  try {
    if (model) reachStorage().setItem(STORAGE_KEYS[scope][0], model);
    else for (const key of STORAGE_KEYS[scope]) reachStorage().removeItem(key);
  } catch {
    // The choice still holds for as long as the window is open.
  }
}
