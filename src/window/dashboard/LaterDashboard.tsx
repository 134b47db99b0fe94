import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { later } from '../frame/later';
import type { DashboardWindow } from './liveRows';
import { isDashboardShownAtom } from './liveRows';

const AgentDashboard = later(async () => (await import('./AgentDashboard')).AgentDashboard);

/** Nothing until the dashboard is first shown; from then on it stays in the page and keeps its drafts. */
export function LaterDashboard({ window }: { window: DashboardWindow }) {
  const isShown = useAtomValue(isDashboardShownAtom);
  const [wasShown, setWasShown] = useState(false);
  if (isShown && !wasShown) setWasShown(true);
  return wasShown && <AgentDashboard window={window} />;
}
