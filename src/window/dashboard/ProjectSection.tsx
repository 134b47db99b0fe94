/*
 * Renders one project of the dashboard: a header with shortcuts to its links, then a card for each
 * session in the group. Rows and activity come from shared atoms as maps, and each card gets what
 * they hold under its session id, or undefined. ProjectShortcuts fetches its links itself and
 * renders nothing until they arrive.
 */
import { useAtomValue } from 'jotai';
import { CircleDot, Folder, GitPullRequest } from 'lucide-react';
import { useEffect, useState } from 'react';
import { t } from '../../shared/language';
import type { DashboardProjectLinks } from '../../shared/terminals/dashboard';
import { Button } from '../../ui';
import { AgentCard } from './cards/AgentCard';
import { isDashboardShownAtom, liveRowsAtom } from './liveRows';
import { type DashboardGroup, latestActivityAtom } from './overview';
import { useDashboard } from './services';

/** One project with a card for each of its agents. An agent that is launched again gets a fresh card. */
export function ProjectSection({ group }: { group: DashboardGroup }) {
  const isShown = useAtomValue(isDashboardShownAtom);
  const rows = useAtomValue(liveRowsAtom);
  const activity = useAtomValue(latestActivityAtom);
  return (
    <section className="dashboard-project" aria-label={group.name}>
      <header className="dashboard-line">
        <Folder aria-hidden="true" />
        <h2 className="dashboard-cut">{group.name}</h2>
        {isShown && group.path && <ProjectShortcuts key={group.path} path={group.path} />}
      </header>
      <div className="dashboard-cards">
        {group.sessions.map((session) => {
          const row = rows.get(session.id);
          // A new generation changes the key, so React remounts the card and drops its local
          // state, such as the reply draft in FollowUp. Without a row the key is "a1:", and the
          // first row with generation "first" makes it "a1:first", which remounts as well.
          const key = `${session.id}:${row?.generation ?? ''}`;
          return <AgentCard key={key} session={session} row={row} entry={activity.get(session.id)} />;
        })}
      </div>
    </section>
  );
}

function ProjectShortcuts({ path }: { path: string }) {
  const { core } = useDashboard().window;
  const [links, setLinks] = useState<DashboardProjectLinks | null>(null);
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    // A failed lookup leaves links at null, so the shortcuts stay hidden and no error shows.
    core.getDashboardProjectLinks(path).then(setLinks, () => {});
  }, [core, path]);
  if (!links) return null;

  const open = async (url: string) => {
    setFailed(false);
    // A rejected call becomes undefined, which the next line treats like an answer that is not ok,
    // so both raise the same alert.
    const answer = await core.openDashboardProjectLink(url).catch(() => undefined);
    setFailed(!answer?.ok);
  };
  return (
    <div className="dashboard-actions">
      {hasFailed && (
        <span role="alert" className="dashboard-error">
          {t('dashboard.projectLinkUnavailable')}
        </span>
      )}
      <Button look="plain" size="small" icon={<GitPullRequest />} onClick={() => open(links.pulls)}>
        {t('dashboard.openPullRequests')}
      </Button>
      <Button look="plain" size="small" icon={<CircleDot />} onClick={() => open(links.issues)}>
        {t('dashboard.openIssues')}
      </Button>
    </div>
  );
}
