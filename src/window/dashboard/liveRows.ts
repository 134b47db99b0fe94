import { atom } from 'jotai';
import { t } from '../../shared/language';
import type { AgentDashboardRow } from '../../shared/terminals/dashboard';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { isOffered } from '../state/core';

const POLL_MS = 1000;

/** All that the dashboard needs of its window. */
export type DashboardWindow = Pick<WindowContext, 'core' | 'store'>;

export type LiveRows = ReadonlyMap<string, AgentDashboardRow>;

export const isDashboardShownAtom = atom((get) => get(workbenchViewAtom) === 'agent-dashboard');
/** The core's last word on every agent, by session id and in its order. */
export const liveRowsAtom = atom<LiveRows>(new Map<string, AgentDashboardRow>());
export const hasLoadErrorAtom = atom(false);

/** Asks for the rows now, and again a second after each answer. Returns what ends that. */
export function pollRows({ core, store }: DashboardWindow): () => void {
  let isPolling = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const poll = async () => {
    const rows = await core.getAgentDashboard().catch(() => undefined);
    if (!isPolling) return;
    if (rows) storeRows(store, rows);
    store.set(hasLoadErrorAtom, !rows);
    timer = setTimeout(poll, POLL_MS);
  };
  if (isOffered(core.getAgentDashboard)) void poll();
  return () => {
    isPolling = false;
    clearTimeout(timer);
  };
}

/** A row that says nothing new stays the same object, so that its card is not drawn again. */
export function storeRows(store: DashboardWindow['store'], answer: readonly AgentDashboardRow[]): void {
  const known = store.get(liveRowsAtom);
  const rows = answer.map(inWindowLanguage).map((row) => {
    const before = known.get(row.sessionId);
    return before && JSON.stringify(before) === JSON.stringify(row) ? before : row;
  });
  const isSame = rows.length === known.size && [...known.values()].every((row, at) => row === rows[at]);
  if (!isSame) store.set(liveRowsAtom, new Map(rows.map((row) => [row.sessionId, row])));
}

function inWindowLanguage(row: AgentDashboardRow): AgentDashboardRow {
  const { workMessage } = row;
  return workMessage ? { ...row, work: t(workMessage.key, { text: workMessage.text ?? '' }) } : row;
}

/** The terminal shows something that only its own keys answer, where a message would be of no use. */
export const showsTerminalPrompt = ({ status }: AgentDashboardRow): boolean =>
  status === 'waiting_permission' || status === 'needs_attention';

export const needsUser = (row: AgentDashboardRow): boolean => !!row.question || showsTerminalPrompt(row);
