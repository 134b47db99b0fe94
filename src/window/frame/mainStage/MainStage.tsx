import { useAtomValue } from 'jotai';
import type { ReactNode } from 'react';
import { workbenchViewAtom } from '../../state/cells';
import './MainStage.css';
import { StageNotice } from './StageNotice';

/** What each view shows. A view that is missing has no screen yet. */
export interface StageViews {
  codingArea: ReactNode;
  hub: ReactNode;
  /** Hides itself outside its view. */
  dashboard?: ReactNode;
  settings?: ReactNode;
}

/** The views keep their state while they are out of sight; only the settings start afresh each time. */
export function MainStage({ codingArea, hub, dashboard, settings }: StageViews) {
  const view = useAtomValue(workbenchViewAtom);
  return (
    <main className="terminal-stage" data-tour-target="main-stage">
      {dashboard}
      {view === 'settings' && settings}
      <div
        className="stage-view"
        data-tour-target="hub-canvas"
        hidden={view !== 'projects-hub' && view !== 'board-doctor'}
      >
        {hub}
      </div>
      <div className="stage-view" hidden={view !== 'coding-area'}>
        {codingArea}
      </div>
      <StageNotice />
    </main>
  );
}
