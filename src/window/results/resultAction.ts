import { atom } from 'jotai';
import type { WorkspaceSession } from '../../shared/workspace';
import { sessionsAtom } from '../state/cells';
import type { WindowContext } from '../state/context';

export type ResultMode = 'handover' | 'copy' | 'summary';

export interface AgentResultAction {
  session: WorkspaceSession;
  mode: ResultMode;
}

/** The result dialog is open while this holds a value. */
export const agentResultActionAtom = atom<AgentResultAction | null>(null);

/** A plain shell has no replies, so nothing opens for it. */
export function openAgentResult({ store }: WindowContext, sessionId: string, mode: ResultMode): void {
  const session = store.get(sessionsAtom).find(({ id }) => id === sessionId);
  if (session && session.agentType !== 'shell') store.set(agentResultActionAtom, { session, mode });
}
