import { useAtomValue } from 'jotai';
import { lazy, Suspense, useState } from 'react';
import type { DashboardWindow } from './liveRows';
import { isDashboardShownAtom } from './liveRows';

const AgentDashboard = lazy(async () => ({ default: (await import('./AgentDashboard')).AgentDashboard }));

/** Nothing until the dashboard is first shown; from then on it stays in the page and keeps its drafts. */
export function LaterDashboard({ window }: { window: DashboardWindow }) {
  const isShown = useAtomValue(isDashboardShownAtom);
  const [wasShown, setWasShown] = useState(false);
  if (isShown && !wasShown) setWasShown(true);
  return <Suspense>{wasShown && <AgentDashboard window={window} />}</Suspense>;
}
