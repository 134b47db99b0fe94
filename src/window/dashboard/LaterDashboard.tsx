import { useAtomValue } from 'jotai';
import { later, useEver } from '../frame/later';
import type { DashboardWindow } from './liveRows';
import { isDashboardShownAtom } from './liveRows';

const AgentDashboard = later(async () => (await import('./AgentDashboard')).AgentDashboard);

/** Nothing until the dashboard is first shown; from then on it stays in the page and keeps its drafts. */
export function LaterDashboard({ window }: { window: DashboardWindow }) {
  const wasShown = useEver(useAtomValue(isDashboardShownAtom));
  return wasShown && <AgentDashboard window={window} />;
}
