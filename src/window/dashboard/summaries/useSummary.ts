import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import type { AgentDashboardRow } from '../../../shared/terminals/dashboard';
import { hasLoadErrorAtom } from '../liveRows';
import { useDashboard } from '../services';
import type { SummaryScope } from './consent';
import { type MadeSummary, summaryAt, summaryKey } from './slots';
import { summarizingSlotAtom, summaryModelAtom, summarySlotsAtom } from './summaries';

interface SummaryView {
  made?: MadeSummary;
  /** The sentence to show while it is being made. */
  progress?: string;
  /** Whether there is a button for it. */
  isOffered?: boolean;
  mustWait?: boolean;
  start?: () => void;
}

/** The summary of an agent's present reply or task, or the way to one. */
export function useSummary(row: AgentDashboardRow | undefined, scope: SummaryScope): SummaryView {
  const { summaries } = useDashboard();
  const model = useAtomValue(summaryModelAtom);
  const slots = useAtomValue(summarySlotsAtom);
  const summarizingSlot = useAtomValue(summarizingSlotAtom);
  const hasLoadError = useAtomValue(hasLoadErrorAtom);
  const key = row && model && summaryKey(row, scope, model);
  if (!row || !model || !key) return {};

  const made = summaryAt(slots, key);
  if (summarizingSlot === key.slot) return { made, progress: t('dashboard.summarizing', { model }) };
  return {
    made,
    isOffered: !made?.summary && !made?.taskRecap,
    mustWait: hasLoadError || summarizingSlot !== undefined,
    start: () => void summaries.runSummary(row, scope),
  };
}
