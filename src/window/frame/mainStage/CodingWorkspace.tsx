import { Allotment, type AllotmentHandle } from 'allotment';
import { useAtomValue } from 'jotai';
import { type ReactNode, useEffect, useRef } from 'react';
import { say, t } from '../../../shared/language';
import type { DockZone } from '../../../shared/workspace';
import { Button, classNames, Message } from '../../../ui';
import { unreadableProjectStoreAtom } from '../../state/projects/projects';
import { workspaceErrorAtom } from '../../state/workspace/boot';
import { useFrameActions } from '../actions';
import { dockLayoutAtom } from '../docks/dockCells';
import { PanelGuideButton } from '../PanelGuideButton';
import './CodingWorkspace.css';
import { LayoutSwitcher } from './LayoutSwitcher';
import { isGridAtom, LEAST_ROW_HEIGHT, type TerminalPaneSlot, TerminalStage } from './TerminalStage';

const HEADER_HEIGHT = 32;

interface CodingWorkspaceProps {
  TerminalPane: TerminalPaneSlot;
  docks: Record<DockZone, ReactNode>;
}

/** Terminals in the middle, one dock below them and one beside them. */
export function CodingWorkspace({ TerminalPane, docks }: CodingWorkspaceProps) {
  const { showTerminalsPane, showBottomDockPane, showRightDockPane, showCenterColumn } =
    useAtomValue(dockLayoutAtom);
  const columns = useSizedAtFirstShowing(showRightDockPane);
  const rows = useSizedAtFirstShowing(showBottomDockPane);
  // A dock that is pulled up would otherwise hide the second row.
  const leastTerminals = useAtomValue(isGridAtom) ? HEADER_HEIGHT + 2 * LEAST_ROW_HEIGHT : 150;
  return (
    <Allotment
      ref={columns}
      className={classNames(showCenterColumn && showRightDockPane && 'coding-columns')}
      proportionalLayout
      separator={false}
    >
      <Allotment.Pane minSize={280} visible={showCenterColumn}>
        <Allotment ref={rows} vertical proportionalLayout separator={false}>
          <Allotment.Pane minSize={leastTerminals} visible={showTerminalsPane}>
            <TerminalsPane TerminalPane={TerminalPane} isVisible={showTerminalsPane} />
          </Allotment.Pane>
          <Allotment.Pane preferredSize="34%" minSize={150} visible={showBottomDockPane}>
            <div className="dock dock--bottom">{docks.bottom}</div>
          </Allotment.Pane>
        </Allotment>
      </Allotment.Pane>
      <Allotment.Pane preferredSize="42%" minSize={320} visible={showRightDockPane}>
        <div className="dock dock--right">{docks.right}</div>
      </Allotment.Pane>
    </Allotment>
  );
}

/** A hidden pane keeps the pixels that its share came to when the window opened, however that has grown since. */
function useSizedAtFirstShowing(isShown: boolean) {
  const panes = useRef<AllotmentHandle>(null);
  const wasShown = useRef(isShown);
  useEffect(() => {
    if (!isShown || wasShown.current) return;
    wasShown.current = true;
    panes.current?.reset();
  }, [isShown]);
  return panes;
}

function TerminalsPane({ TerminalPane, isVisible }: { TerminalPane: TerminalPaneSlot; isVisible: boolean }) {
  return (
    <div className="terminals">
      <div className="terminals-header">
        <h2>{t('navigation.terminals')}</h2>
        <PanelGuideButton panelId="terminals" testId="panel-guide-terminals" />
        <LayoutSwitcher />
      </div>
      <ProjectStoreError />
      <WorkspaceError />
      <TerminalStage TerminalPane={TerminalPane} isVisible={isVisible} />
    </div>
  );
}

function ProjectStoreError() {
  const path = useAtomValue(unreadableProjectStoreAtom);
  if (path === null) return null;
  return (
    <Message tone="err" className="workspace-error">
      {say(
        'The project list {path} cannot be read, so nothing can be changed until it is repaired. Moving the file away empties the list; terminals and their agents stay.',
        { path },
      )}
    </Message>
  );
}

function WorkspaceError() {
  const { restoreWorkspace } = useFrameActions();
  const error = useAtomValue(workspaceErrorAtom);
  if (error === null) return null;
  return (
    <Message
      tone="err"
      className="workspace-error"
      actions={
        <Button size="small" onClick={restoreWorkspace}>
          {say('Try again')}
        </Button>
      }
    >
      {say('The saved terminals could not be read, so nothing is saved for now: {error}', { error })}
    </Message>
  );
}
