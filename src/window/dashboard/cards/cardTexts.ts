/*
 * Turns values from rows, summaries and Autopilot entries into the short texts on the cards, and
 * tells notes with content from those that say nothing. The functions keep no state; those that
 * depend on the language read it when called.
 */
import { languages, t } from '../../../shared/language';
import type { AgentDashboardRow } from '../../../shared/terminals/dashboard';

export const hasExited = ({ status }: AgentDashboardRow): boolean =>
  status === 'agent_exited' || status === 'exited';

/** Minutes and seconds, and from the first hour on the hours before them. */
export function elapsed(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  const hours = Math.floor(seconds / 3600);
  // 3_661_000 ms is 3661 seconds and gives [1, 1, 1], shown as 01:01:01; 59_000 ms has no hour
  // part and gives 00:59. Hours are not wrapped into days.
  const parts = [...(hours > 0 ? [hours] : []), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}

export function timeOfDay(at: string): string {
  return new Date(at).toLocaleTimeString(languages.active.locale, { timeStyle: 'short' });
}

/** The ways in which a model says that it has nothing to say. */
const EMPTY_NOTES = [
  /none(\s+(observed|pending|needed|required|applicable))?/,
  /n\/?a/,
  /nothing(\s+(pending|needed|required|waiting))?/,
  /no(\s+(pending\s+)?(question|decision|action|blocker)s?)?/,
  /unknown/,
  /無(需(使用者)?(決定|操作|確認)|待(決定|確認|處理)(事項)?)?/,
  /沒有(待(決定|確認|處理)(事項)?)?/,
  /不需要|不適用|未知/,
];
/**
 * The anchors make the whole note match, so "None." is empty while "None of the tests ran." is
 * not. The outer group is needed, or ^ would bind to the first form alone.
 */
const EMPTY_NOTE_RE = new RegExp(`^(${EMPTY_NOTES.map((form) => form.source).join('|')})[.。!！\\s]*$`, 'i');

export function hasMeaningfulNote(note: string): boolean {
  const text = note.trim();
  return text !== '' && !EMPTY_NOTE_RE.test(text);
}

/**
 * The labels are functions so that t runs at each call and not once at import.
 */
const outcomeLabels: Partial<Record<string, () => string>> = {
  approved: () => t('dashboard.approved'),
  denied: () => t('dashboard.denied'),
  answered: () => t('dashboard.answered'),
  left_to_user: () => t('dashboard.leftToUser'),
  reviewed: () => t('dashboard.reviewed'),
};

const deliveryLabels: Partial<Record<string, () => string>> = {
  prepared: () => t('dashboard.dispatchPrepared'),
  sent: () => t('dashboard.dispatchSent'),
  confirmed: () => t('dashboard.dispatchConfirmed'),
  uncertain: () => t('dashboard.dispatchUncertain'),
  superseded: () => t('dashboard.dispatchSuperseded'),
  cancelled: () => t('dashboard.dispatchCancelled'),
};

/** How far the Autopilot's latest instruction has come, or else what it decided last. */
export function activityLabel(delivery = '', outcome = ''): string | undefined {
  // Delivery comes first: 'sent' with 'approved' gives the label of 'sent'. Without a known
  // delivery the outcome decides, and with neither known the result is undefined.
  return (deliveryLabels[delivery] ?? outcomeLabels[outcome])?.();
}
