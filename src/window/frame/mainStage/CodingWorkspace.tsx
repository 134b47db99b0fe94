import { Allotment } from 'allotment';
import { useAtomValue } from 'jotai';
import { CircleHelp } from 'lucide-react';
import type { ComponentType } from 'react';
import { t } from '../../../shared/language';
import type { DockZone } from '../../../shared/workspace';
import { Button, IconButton, Message } from '../../../ui';
import { workspaceErrorAtom } from '../../state/boot';
import { isProjectStoreUnreadableAtom } from '../../state/projects';
import { useFrameActions } from '../actions';
import { dockLayoutAtom } from '../docks/dockCells';
import './CodingWorkspace.css';
import { LayoutSwitcher } from './LayoutSwitcher';
import { type TerminalPaneSlot, TerminalStage } from './TerminalStage';

/** Draws the panels of one zone. */
export type DockSlot = ComponentType<{ zone: DockZone }>;

interface CodingWorkspaceProps {
  TerminalPane: TerminalPaneSlot;
  Dock?: DockSlot;
}

/** Terminals in the middle, one dock below them and one beside them. */
export function CodingWorkspace({ TerminalPane, Dock }: CodingWorkspaceProps) {
  const { showTerminalsPane, showBottomDockPane, showRightDockPane, showCenterColumn } =
    useAtomValue(dockLayoutAtom);
  return (
    <Allotment proportionalLayout separator={false}>
      <Allotment.Pane minSize={280} visible={showCenterColumn}>
        <Allotment vertical proportionalLayout separator={false}>
          <Allotment.Pane minSize={150} visible={showTerminalsPane}>
            <TerminalsPane TerminalPane={TerminalPane} isVisible={showTerminalsPane} />
          </Allotment.Pane>
          {Dock && (
            <Allotment.Pane preferredSize="34%" minSize={150} visible={showBottomDockPane}>
              <div className="dock dock--bottom">
                <Dock zone="bottom" />
              </div>
            </Allotment.Pane>
          )}
        </Allotment>
      </Allotment.Pane>
      {Dock && (
        <Allotment.Pane preferredSize="42%" minSize={320} visible={showRightDockPane}>
          <div className="dock dock--right">
            <Dock zone="right" />
          </div>
        </Allotment.Pane>
      )}
    </Allotment>
  );
}

function TerminalsPane({ TerminalPane, isVisible }: { TerminalPane: TerminalPaneSlot; isVisible: boolean }) {
  const { handleOpenPanelOverview } = useFrameActions();
  return (
    <div className="terminals">
      <div className="terminals-header">
        <h2>{t('navigation.terminals')}</h2>
        {handleOpenPanelOverview && (
          <IconButton
            label={t('guides.panelBtn.title')}
            icon={<CircleHelp />}
            data-testid="panel-guide-terminals"
            onClick={() => handleOpenPanelOverview('terminals')}
          />
        )}
        <LayoutSwitcher />
      </div>
      <ProjectStoreError />
      <WorkspaceError />
      <TerminalStage TerminalPane={TerminalPane} isVisible={isVisible} />
    </div>
  );
}

function ProjectStoreError() {
  if (!useAtomValue(isProjectStoreUnreadableAtom)) return null;
  return (
    <Message tone="err" className="workspace-error">
      {t('ui.28cd33a78a8d')}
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
          {t('ui.d8b8392e2c54')}
        </Button>
      }
    >
      {t('ui.f89b4fa700d4', { error })}
    </Message>
  );
}
