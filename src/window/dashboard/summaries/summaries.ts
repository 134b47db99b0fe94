import { atom } from 'jotai';
import { languages } from '../../../shared/language';
import {
  type AgentDashboardRow,
  type DashboardSummaryAnswer,
  MODEL_CHANGED,
} from '../../../shared/terminals/dashboard';
import { afterChange } from '../../state/afterChange';
import { autopilotTierAtom, providerStatusAtom, settingsAtom } from '../../state/settings';
import type { DashboardWindow } from '../liveRows';
import { hasLoadErrorAtom, isDashboardShownAtom, liveRowsAtom } from '../liveRows';
import { type Consent, type ConsentStorage, readConsent, type SummaryScope, storeConsent } from './consent';
import { revisionOf, type SummarySlots, summaryAt, summaryKey, withSummary } from './slots';

const MODEL_CHANGE_PAUSE_MS = 5000;

/** Provider and model of the tier that writes summaries; absent while that tier is not ready. */
export const summaryModelAtom = atom((get) => {
  const tier = get(providerStatusAtom)?.tiers.find(({ tier }) => tier === get(autopilotTierAtom));
  return tier?.ready ? `${tier.profile.provider}/${tier.profile.model.trim()}` : undefined;
});

export const consentAtom = atom<Consent>({ reply: '', task: '' });
export const summarySlotsAtom = atom<SummarySlots>({});
/** The slot whose request is under way; the whole dashboard has one at a time. */
export const summarizingSlotAtom = atom<string | undefined>(undefined);
export const isSummaryUnavailableAtom = atom(false);
/** The core knows a newer model than this window, and would refuse every request until the window has heard of it. */
const isPausedAtom = atom(false);

/** Has replies and tasks summarized: on a press, and unasked only for a model to which the user consented. */
export class Summaries {
  private pause: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly window: DashboardWindow,
    private readonly reachStorage: () => ConsentStorage,
  ) {
    const { store } = window;
    store.set(consentAtom, readConsent(reachStorage));
    store.sub(summaryModelAtom, () => store.set(isSummaryUnavailableAtom, false));
    for (const news of [settingsAtom, providerStatusAtom]) store.sub(news, () => this.setPaused(false));
  }

  /** Runs the automatic pass whenever something may be due; returns what ends that. */
  watch(): () => void {
    const causes = [
      consentAtom,
      liveRowsAtom,
      hasLoadErrorAtom,
      summaryModelAtom,
      summarizingSlotAtom,
      isPausedAtom,
    ];
    this.summarizeNext();
    return afterChange(this.window.store, causes, () => this.summarizeNext());
  }

  toggleAutoSummary(scope: SummaryScope, isTicked: boolean): void {
    const { store } = this.window;
    const model = (isTicked && store.get(summaryModelAtom)) || '';
    storeConsent(this.reachStorage, scope, model);
    store.set(consentAtom, (consent) => ({ ...consent, [scope]: model }));
  }

  async runSummary(row: AgentDashboardRow, scope: SummaryScope): Promise<void> {
    const { store } = this.window;
    const model = store.get(summaryModelAtom);
    const key = model && summaryKey(row, scope, model);
    if (!model || !key || store.get(summarizingSlotAtom)) return;
    store.set(summarizingSlotAtom, key.slot);
    store.set(isSummaryUnavailableAtom, false);

    const { error, summary, taskRecap } = await this.ask(row, scope, model);
    const isSameModel = store.get(summaryModelAtom) === model;
    const wasTried = isSameModel && error !== MODEL_CHANGED;
    if (wasTried || (!error && (summary || taskRecap))) {
      store.set(summarySlotsAtom, (slots) => withSummary(slots, key, { summary, taskRecap }));
    }
    if (wasTried) store.set(isSummaryUnavailableAtom, !!error);
    else if (isSameModel) this.setPaused(true);
    store.set(summarizingSlotAtom, undefined);
  }

  private ask(
    row: AgentDashboardRow,
    scope: SummaryScope,
    modelKey: string,
  ): Promise<DashboardSummaryAnswer> {
    const { sessionId, generation } = row;
    const revision = revisionOf(row, scope);
    const source = scope === 'reply' ? { snapshotId: revision } : { revision };
    return this.window.core
      .summarizeDashboardAgent({
        sessionId,
        generation,
        locale: languages.active.locale,
        modelKey,
        scope,
        ...source,
      })
      .catch(() => ({ error: 'Summary request failed.' }));
  }

  /** Tasks before replies, each text once. The answer starts the next pass. */
  private summarizeNext(): void {
    const { get } = this.window.store;
    const model = get(summaryModelAtom);
    const mustWait = get(hasLoadErrorAtom) || get(isPausedAtom) || get(summarizingSlotAtom);
    if (!model || mustWait || !get(isDashboardShownAtom)) return;
    for (const scope of ['task', 'reply'] as const) {
      if (get(consentAtom)[scope] !== model) continue;
      const due = [...get(liveRowsAtom).values()].find((row) => {
        const key = summaryKey(row, scope, model);
        return key && !summaryAt(get(summarySlotsAtom), key);
      });
      if (due) {
        void this.runSummary(due, scope);
        return;
      }
    }
  }

  private setPaused(isPaused: boolean): void {
    clearTimeout(this.pause);
    if (isPaused) this.pause = setTimeout(() => this.setPaused(false), MODEL_CHANGE_PAUSE_MS);
    this.window.store.set(isPausedAtom, isPaused);
  }
}
