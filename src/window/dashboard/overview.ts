import { atom } from 'jotai';
import type { AutopilotEntry } from '../../shared/autopilot/goalRuns';
import { t } from '../../shared/language';
import type { AgentDashboardRow } from '../../shared/terminals/dashboard';
import type { WorkspaceSession } from '../../shared/workspace';
import { autopilotEntriesAtom } from '../frame/cells';
import { sessionsAtom } from '../state/cells';
import { projectTerminalGroupsAtom } from '../state/sessions/sessionLists';
import { hasLoadErrorAtom, liveRowsAtom, needsUser } from './liveRows';

// What the dashboard shows of all agents together; it follows from the sessions and the live rows.

export interface DashboardGroup {
  id: string;
  name: string;
  path: string;
  sessions: WorkspaceSession[];
}

export interface LiveAgent {
  session: WorkspaceSession;
  group: DashboardGroup;
  row: AgentDashboardRow;
}

/** The agents of each project, and last those that belong to none. */
export const dashboardGroupsAtom = atom((get): DashboardGroup[] => {
  const groups = get(projectTerminalGroupsAtom).map(({ project: { id, name, path }, sessions }) => ({
    id,
    name,
    path,
    sessions: sessions.filter(isAgent),
  }));
  const placed = new Set(groups.flatMap((group) => group.sessions));
  const others = get(sessionsAtom).filter((session) => isAgent(session) && !placed.has(session));
  if (others.length === 0) return groups;
  return [...groups, { id: '', name: t('dashboard.otherSessions'), path: '', sessions: others }];
});

const isAgent = (session: WorkspaceSession) => session.agentType !== 'shell';

/** Rows that could not be renewed ask for nothing and count as nothing. */
const liveAgentsAtom = atom((get): LiveAgent[] => {
  if (get(hasLoadErrorAtom)) return [];
  const rows = get(liveRowsAtom);
  return get(dashboardGroupsAtom).flatMap((group) =>
    group.sessions.flatMap((session) => {
      const row = rows.get(session.id);
      return row ? [{ session, group, row }] : [];
    }),
  );
});

export const attentionQueueAtom = atom((get) => get(liveAgentsAtom).filter(({ row }) => needsUser(row)));

export const agentCountsAtom = atom((get) => {
  const rows = get(liveAgentsAtom).map(({ row }) => row);
  return {
    attention: rows.filter(needsUser).length,
    running: rows.filter((row) => row.status === 'running').length,
    done: rows.filter((row) => row.status === 'completed' && !needsUser(row)).length,
  };
});

/** What the Autopilot did last with each agent since that was launched. */
export const latestActivityAtom = atom((get): ReadonlyMap<string, AutopilotEntry> => {
  const rows = get(liveRowsAtom);
  const latest = new Map<string, AutopilotEntry>();
  for (const entry of get(autopilotEntriesAtom)) {
    const row = rows.get(entry.sessionId);
    if (row && !latest.has(row.sessionId) && Date.parse(entry.at) >= row.startedAt) {
      latest.set(row.sessionId, entry);
    }
  }
  return latest;
});
