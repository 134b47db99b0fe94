/*
 * Lays out the coding view as two nested splits: the outer one sets the centre column beside the
 * right dock, the inner one sets the terminals above the bottom dock. `dockLayoutAtom` decides
 * which panes show, and a hidden pane is made invisible rather than taken out of the tree, so its
 * content keeps its state. Each split has its own `useKeptSplit`, which brings back the sizes the
 * user left. The terminals pane puts errors about the project list and the saved workspace above
 * the stage, and tells the stage whether it can be seen.
 */
import { Allotment, type AllotmentHandle } from 'allotment';
import { useAtomValue } from 'jotai';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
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

/**
 * Counted into the least height of the terminals when they stand in two rows: 32 + 2 × 100 = 232
 * pixels, against 150 for one row. It has to follow the real height of the header, or the second
 * row gets less than its share.
 */
const HEADER_HEIGHT = 32;

interface CodingWorkspaceProps {
  TerminalPane: TerminalPaneSlot;
  docks: Record<DockZone, ReactNode>;
}

/** Terminals in the middle, one dock below them and one beside them. */
export function CodingWorkspace({ TerminalPane, docks }: CodingWorkspaceProps) {
  const { showTerminalsPane, showBottomDockPane, showRightDockPane, showCenterColumn } =
    useAtomValue(dockLayoutAtom);
  // Sizes are worth keeping only while both sides show; a pane on its own takes all the room,
  // which says nothing about the user's choice.
  const columns = useKeptSplit(showCenterColumn && showRightDockPane);
  const rows = useKeptSplit(showTerminalsPane && showBottomDockPane);
  // A dock that is pulled up would otherwise hide the second row.
  const leastTerminals = useAtomValue(isGridAtom) ? HEADER_HEIGHT + 2 * LEAST_ROW_HEIGHT : 150;
  return (
    <Allotment
      {...columns}
      className={classNames(showCenterColumn && showRightDockPane && 'coding-columns')}
      proportionalLayout
      separator={false}
    >
      <Allotment.Pane minSize={280} visible={showCenterColumn}>
        <Allotment {...rows} vertical proportionalLayout separator={false}>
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

/**
 * Panes that come and go forget how they shared the space: each time both show, they get the sizes back that both had
 * last, or else their usual ones.
 */
function useKeptSplit(showsBoth: boolean) {
  const ref = useRef<AllotmentHandle>(null);
  // The last sizes reported while both panes showed; undefined until then, which leads to the
  // usual sizes.
  const sizes = useRef<number[]>(undefined);
  // Whether reports of sizes can be taken as the user's. It is false while a pane comes or goes.
  const isSettled = useRef(false);
  // Before the panes learn that one of them goes, so that what they are squeezed to is not kept.
  useLayoutEffect(() => {
    if (!showsBoth) return undefined;
    // React runs the cleanups of layout effects before it sets up any effect of the same commit,
    // so the flag is down before the split reacts. With an ordinary effect it could fall too late.
    return () => {
      isSettled.current = false;
    };
  }, [showsBoth]);
  // Runs after the layout effects, when the split knows both panes again. Say the columns stood at
  // 700 and 500 and the dock was hidden: the report of the full width was ignored, so 700 and 500
  // are restored here.
  useEffect(() => {
    if (!showsBoth) return;
    if (sizes.current) ref.current?.resize(sizes.current);
    else ref.current?.reset();
    // Set last, so that sizes reported while the panes are being restored do not replace the kept
    // ones.
    isSettled.current = true;
  }, [showsBoth]);
  const onChange = (now: number[]) => {
    if (isSettled.current) sizes.current = now;
  };
  // Spread onto an `Allotment`, so both names have to be those of its props.
  return { ref, onChange };
}

/**
 * Stays in the tree while hidden. `isVisible` therefore goes on to the stage too, so that each
 * terminal learns that it is out of sight.
 */
function TerminalsPane({ TerminalPane, isVisible }: { TerminalPane: TerminalPaneSlot; isVisible: boolean }) {
  return (
    // A terminal that nobody sees must not take keys: Enter would answer its question.
    <div className="terminals" inert={!isVisible}>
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

/**
 * Has no button to dismiss it: the message stays until the atom is null again.
 */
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

/**
 * The button only asks for another attempt. The message goes when `workspaceErrorAtom` becomes
 * null, not with the click.
 */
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
