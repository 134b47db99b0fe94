/*
 * Lays out the dashboard from atoms and gives its parts one shared DashboardServices through a
 * provider. While the dashboard is shown, an effect keeps those services running; when it is
 * hidden, they are stopped but the component stays mounted. Load errors and missing summaries
 * appear as messages above the content and do not replace it.
 */
import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { t } from '../../shared/language';
import { EmptyNote, Message, Parts } from '../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import type { DashboardWindow } from './liveRows';
import './AgentDashboard.css';
import { AttentionQueue } from './AttentionQueue';
import { GoalBar } from './GoalBar';
import { hasLoadErrorAtom, isDashboardShownAtom } from './liveRows';
import { agentCountsAtom, dashboardGroupsAtom } from './overview';
import { ProjectSection } from './ProjectSection';
import { DashboardProvider, DashboardServices } from './services';
import { ConsentSwitches } from './summaries/ConsentSwitches';
import { isSummaryUnavailableAtom } from './summaries/summaries';

/** Every agent of the window at a glance: who needs the user, and what each works on and has reported. */
export function AgentDashboard({ window }: { window: DashboardWindow }) {
  // The initializer runs on the first render, so the services live as long as the component and
  // keep the window they were made with. Storage is passed as a function because merely reading
  // localStorage can throw when the browser denies it.
  const [services] = useState(() => new DashboardServices(window, () => localStorage));
  const isShown = useAtomValue(isDashboardShownAtom);
  const hasLoadError = useAtomValue(hasLoadErrorAtom);
  const isSummaryUnavailable = useAtomValue(isSummaryUnavailableAtom);
  // Projects without sessions are left out, so the empty note can appear although the window has
  // projects.
  const groups = useAtomValue(dashboardGroupsAtom).filter((group) => group.sessions.length > 0);
  // What show returns becomes the effect's cleanup, which React calls when the dashboard is hidden
  // or unmounted. Showing it again calls show anew on the same services.
  useEffect(() => (isShown ? services.show() : undefined), [isShown, services]);
  // The section is hidden by attribute and not removed, so the state of its children survives
  // while another view is open.
  return (
    <DashboardProvider value={services}>
      <section
        className="dashboard"
        aria-label={t('dashboard.title')}
        data-testid="agent-dashboard"
        hidden={!isShown}
      >
        <Parts>
          <Heading hasCounts={groups.length > 0 && !hasLoadError} />
          {hasLoadError && <Message tone="err">{t('dashboard.loadError')}</Message>}
          {isSummaryUnavailable && <Message tone="ask">{t('dashboard.summaryUnavailable')}</Message>}
          <GoalBar />
          <AttentionQueue />
          <div className="dashboard-projects" data-tour-target="dashboard-projects">
            {groups.length === 0 && <EmptyNote>{t('dashboard.empty')}</EmptyNote>}
            {groups.map((group) => (
              <ProjectSection key={group.id} group={group} />
            ))}
          </div>
        </Parts>
      </section>
    </DashboardProvider>
  );
}

function Heading({ hasCounts }: { hasCounts: boolean }) {
  // Read on every render, as a hook must be, but displayed on condition: with no groups there is
  // nothing to count, and after a load error the numbers could mislead.
  const counts = useAtomValue(agentCountsAtom);
  return (
    <header className="dashboard-heading" data-tour-target="dashboard-header">
      <div className="dashboard-title">
        <h1>{t('dashboard.title')}</h1>
        {hasCounts && <span data-testid="dashboard-counts">{t('dashboard.summaryCounts', counts)}</span>}
        <PanelGuideButton panelId="agent-dashboard" testId="panel-guide-dashboard" />
      </div>
      <ConsentSwitches />
    </header>
  );
}
