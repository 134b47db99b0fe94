import { languages } from '../../../shared/language';
import type { AgentDashboardRow, DashboardSummaryAnswer } from '../../../shared/terminals/dashboard';
import type { SummaryScope } from './consent';

/** What the model made of a text. Without members it records a try that brought nothing. */
export type MadeSummary = Pick<DashboardSummaryAnswer, 'summary' | 'taskRecap'>;

/** Names exactly what a summary is of and who writes it how, so that nothing stale is shown. */
export interface SummaryKey {
  /** Session and scope. */
  slot: string;
  /** Agent launch and revision of the text. */
  source: string;
  /** Model and language. */
  wording: string;
}

/** A slot holds the summaries of one source, in each wording that was asked for. */
export type SummarySlots = Readonly<
  Record<string, { source: string; byWording: Readonly<Record<string, MadeSummary>> }>
>;

export const revisionOf = (row: AgentDashboardRow, scope: SummaryScope): string | undefined =>
  scope === 'reply' ? row.result?.id : row.task?.revision;

/** None when the row has nothing to summarize in that scope. */
export function summaryKey(
  row: AgentDashboardRow,
  scope: SummaryScope,
  model: string,
): SummaryKey | undefined {
  const revision = revisionOf(row, scope);
  if (!revision) return undefined;
  return {
    slot: `${row.sessionId}:${scope}`,
    source: `${row.generation}:${revision}`,
    wording: `${model}:${languages.active.locale}`,
  };
}

export function summaryAt(slots: SummarySlots, key: SummaryKey): MadeSummary | undefined {
  return wordingsAt(slots, key)[key.wording];
}

export function withSummary(slots: SummarySlots, key: SummaryKey, made: MadeSummary): SummarySlots {
  const byWording = { ...wordingsAt(slots, key), [key.wording]: made };
  return { ...slots, [key.slot]: { source: key.source, byWording } };
}

function wordingsAt(slots: SummarySlots, key: SummaryKey): Readonly<Record<string, MadeSummary>> {
  const slot = slots[key.slot];
  return slot?.source === key.source ? slot.byWording : {};
}
