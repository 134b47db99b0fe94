import { useAtomValue } from 'jotai';
import type { MouseEvent, ReactNode } from 'react';
import type { DockZone } from '../../shared/workspace';
import { Parts, TooltipLayer } from '../../ui';
import { hasTerminalFocus } from '../terminals/terminalFocus';
import { AlertsDrawer } from './alerts/AlertsDrawer';
import { isSidebarCollapsedAtom, showNotificationDrawerAtom } from './cells';
import { CodingWorkspace } from './mainStage/CodingWorkspace';
import { FileProblems } from './mainStage/FileProblems';
import { MainStage, type StageViews } from './mainStage/MainStage';
import type { TerminalPaneSlot } from './mainStage/TerminalStage';
import type { SessionPlace } from './sidebar/SessionCard';
import { Sidebar } from './sidebar/Sidebar';
import { StatusBar } from './statusBar/StatusBar';
import { TopNavigationBar } from './topBar/TopNavigationBar';
import './WindowFrame.css';

interface WindowFrameProps extends Omit<StageViews, 'codingArea'> {
  TerminalPane: TerminalPaneSlot;
  SessionPlace: SessionPlace;
  docks: Record<DockZone, ReactNode>;
  /** Cards of the decisions that wait for the user. */
  decisions: ReactNode;
  /** Stands at the right edge, between top bar and status bar. */
  guideChat: ReactNode;
  /** Dialogs and layers, in the order in which they lie over each other. */
  children: ReactNode;
}

/** The whole window: bar, sidebar, stage, drawer, bar, and what lies above. */
export function WindowFrame(props: WindowFrameProps) {
  const { TerminalPane, SessionPlace, docks, decisions, guideChat, children, ...views } = props;
  const isSidebarCollapsed = useAtomValue(isSidebarCollapsedAtom);
  const isDrawerOpen = useAtomValue(showNotificationDrawerAtom);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only says who keeps the keyboard
    <div className="app-shell" onMouseDown={keepTerminalFocus}>
      <Parts>
        <TopNavigationBar />
        <FileProblems />
        <div className="workspace-body">
          <Parts>
            {!isSidebarCollapsed && <Sidebar SessionPlace={SessionPlace} />}
            <MainStage
              {...views}
              codingArea={<CodingWorkspace TerminalPane={TerminalPane} docks={docks} />}
            />
            {isDrawerOpen && <AlertsDrawer decisions={decisions} />}
            {guideChat}
          </Parts>
        </div>
        <StatusBar />
      </Parts>
      <div className="ui-layers">{children}</div>
      <TooltipLayer />
    </div>
  );
}

const PRESSED_IN_PASSING = 'button, .session-card, .pane-header, .sash, .status-bar';

/** A button pressed with the pointer leaves the keyboard with the terminal that has it. */
function keepTerminalFocus(event: MouseEvent): void {
  const pressed = event.target instanceof Element && event.target.closest(PRESSED_IN_PASSING);
  if (hasTerminalFocus() && pressed) event.preventDefault();
}
