/*
 * Mounts the GUI simulator for the dock's current project and keeps it fresh. One `GuiSimulator`
 * holds the state that the tools, the stage and the hand-off sheet share through its atoms.
 * Metadata polling settles the presentation, which in turn decides whether the live polls run. The
 * last line of markup is a status region that lets screen readers hear what the tab speaks.
 */
import { useAtomValue } from 'jotai';
import { type DockProject, dockProjectAtom } from '../../cells';
import { Columns } from '../../frame/blocks';
import { guiPreviewSlot } from '../../handoff/captureSlots';
import { usePoll } from '../../polling';
import type { InspectPanelProps } from '../inspectTab';
import { useTab } from '../parts/useTab';
import { GuiSimulator, presentationOf } from './guiSimulator';
import { SimulatorHandoff } from './SimulatorHandoff';
import { SimulatorStage } from './SimulatorStage';
import { SimulatorTools } from './SimulatorTools';

const LIVE_POLL_MS = 700;
const SNAPSHOT_MS = 4000;

/** The interface of the active board project, in which the user picks what the agent is to change. */
export function GuiSimulatorPanel(props: InspectPanelProps) {
  const project = useAtomValue(dockProjectAtom);
  // `useTab` creates its tab once per mount, so a changed project needs a new key to get a new
  // tab. The key compares content: an equal project in a new object keeps the tab.
  return <Simulator key={JSON.stringify(project)} project={project} {...props} />;
}

function Simulator({ window, project, announce }: InspectPanelProps & { project: DockProject }) {
  const tab = useTab(() => new GuiSimulator(window, project, announce), guiPreviewSlot);
  const view = useAtomValue(tab.viewAtom);
  const isLive = presentationOf(view) === 'live';
  // Snapshots are polled only once a window is attached, whereas the live poll must already run
  // before that to notice the attachment.
  const isAttached = isLive && view.liveState?.status === 'attached';
  usePoll(() => tab.loadMetadata(), { isOn: true });
  usePoll(() => tab.live.poll.tick(), { isOn: isLive, periodMs: LIVE_POLL_MS });
  usePoll(() => tab.refreshSnapshot(), { isOn: isAttached, periodMs: SNAPSHOT_MS });
  return (
    <div className="inspect-simulator" data-viewport={useAtomValue(tab.viewportPresetAtom)}>
      <SimulatorTools tab={tab} />
      <Columns share="narrow-second" className="inspect-columns">
        <SimulatorStage tab={tab} />
        <SimulatorHandoff tab={tab} />
      </Columns>
      <div role="status" className="ui-spoken">
        {useAtomValue(tab.spokenAtom)}
      </div>
    </div>
  );
}
