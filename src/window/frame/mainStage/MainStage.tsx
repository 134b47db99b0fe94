import { useAtom, useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { useEffect, useState } from 'react';
import { classNames, Message, Part } from '../../../ui';
import { workbenchViewAtom } from '../../state/cells';
import { noticeAtom } from '../../state/notice';
import './MainStage.css';

/** What each view shows. */
export interface StageViews {
  codingArea: ReactNode;
  hub: ReactNode;
  dashboard: ReactNode;
  settings: ReactNode;
}

/** The views keep their state while they are out of sight; only the settings start afresh each time. */
export function MainStage({ codingArea, hub, dashboard, settings }: StageViews) {
  const view = useAtomValue(workbenchViewAtom);
  const isHub = view === 'projects-hub' || view === 'board-doctor';
  const [isHubNew, setHubNew] = useState(true);
  if (isHub && isHubNew) setHubNew(false);
  return (
    <main className="terminal-stage" data-tour-target="main-stage">
      <div className="stage-view" hidden={view !== 'agent-dashboard'}>
        {dashboard}
      </div>
      {view === 'settings' && settings}
      <div
        className={classNames('stage-view', isHubNew && 'new')}
        data-tour-target="hub-canvas"
        hidden={!isHub}
      >
        <Part>{hub}</Part>
      </div>
      <div className="stage-view" hidden={view !== 'coding-area'}>
        <Part>{codingArea}</Part>
      </div>
      <StageNotice />
    </main>
  );
}

const NOTICE_MS = 12_000;

/** Says at the foot of the stage that something did not happen as asked. */
function StageNotice() {
  const [notice, setNotice] = useAtom(noticeAtom);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(null), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice, setNotice]);
  if (!notice) return null;
  return (
    <Message tone="ask" className="stage-notice" onDismiss={() => setNotice(null)}>
      {notice.text}
    </Message>
  );
}
