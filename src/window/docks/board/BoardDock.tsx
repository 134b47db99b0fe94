/*
 * Draws one zone of a board's dock and keeps its data fresh while the zone can be seen. The active
 * tab picks the panel from a table, and the same tab picks the fetchers to poll and their period.
 * Panel, polls and deploy requests work on the one board derived from the window. A hidden zone
 * keeps its frame, but its panel is unmounted and its polling is off.
 */
import { useAtomValue } from 'jotai';
import type { ComponentType } from 'react';
import type { DockTab } from '../../../shared/workspace';
import { backendUrlAtom } from '../../state/projects/backendClient';
import { dockProjectAtom } from '../cells';
import { useDeployRequest } from '../deployRequest';
import { DockFrame, type DockProps } from '../frame/DockFrame';
import { useZone, type ZoneView } from '../frame/useZone';
import { GuiSimulatorPanel } from '../inspect/simulator/GuiSimulatorPanel';
import { usePoll } from '../polling';
import { DebugTab } from './debug/DebugTab';
import { DeployTab } from './deploy/DeployTab';
import { IoTwinTab } from './io/IoTwinTab';
import { type Board, boardOf } from './state/board';
import {
  deployRightModeAtom,
  isAnyTargetBusyAtom,
  selectedLogTargetIdAtom,
  statusMessageAtoms,
} from './state/cells';
import { deployAndVerify } from './state/deploying';
import { tabFaces } from './tabFaces';

const POLL_MS = 4000;
const BUSY_POLL_MS = 1500;

const PANELS: Record<DockTab, ComponentType<{ board: Board }>> = {
  deploy: DeployTab,
  output: IoTwinTab,
  debug: DebugTab,
  // The simulator takes a window and an announcer instead of a board, hence the wrapper. It is
  // made once, outside rendering; a new function on each render would be a new component type to
  // React and would remount the panel.
  preview: ({ board }) => <GuiSimulatorPanel window={board.window} announce={board.announcer('preview')} />,
};

/** One zone of a board's window: deploying, the board's inputs and outputs, diagnosis and the preview. */
export function BoardDock({ window, zone }: DockProps) {
  const board = boardOf(window);
  const view = useZone(zone);
  const { projectName } = useAtomValue(dockProjectAtom);
  const status = useAtomValue(statusMessageAtoms[zone]);
  useBoardPolls(board, view);
  useDeployRequest(zone, () => void deployAndVerify(board));
  const Panel = PANELS[view.activeTab];
  return (
    <DockFrame zone={zone} tabs={tabFaces()} status={status} projectLabel={projectName}>
      {view.isVisible && <Panel board={board} />}
    </DockFrame>
  );
}

function useBoardPolls(board: Board, { activeTab, isVisible }: ZoneView): void {
  const isBusy = useAtomValue(isAnyTargetBusyAtom);
  // These atoms are read on each render, whatever the tab, because hooks may not be called
  // conditionally. Only their use below depends on the tab.
  const ofDeployTab = [isBusy, useAtomValue(deployRightModeAtom), useAtomValue(selectedLogTargetIdAtom)];
  const { projectId, key } = useAtomValue(dockProjectAtom);
  // With a busy target the deploy tab is polled every 1500 ms, otherwise every 4000 ms. Diagnosis
  // and preview have no period.
  const periods = {
    deploy: isBusy ? BUSY_POLL_MS : POLL_MS,
    output: POLL_MS,
    debug: undefined,
    preview: undefined,
  };
  const tick = () => {
    for (const fetcher of board.fetchersOf(activeTab)) fetcher.tick();
  };
  // The last three values count only on the deploy tab, so choosing another log target leaves the
  // polling of the output tab alone.
  usePoll(tick, {
    isOn: isVisible,
    periodMs: periods[activeTab],
    restartOn: [
      activeTab,
      projectId,
      key,
      useAtomValue(backendUrlAtom),
      ...(activeTab === 'deploy' ? ofDeployTab : []),
    ],
  });
}
