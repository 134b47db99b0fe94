/*
 * Shows the window of a running Electron program as a snapshot, or a notice with errors, log and a
 * start button while none is attached. The stage keeps `tab.live` polling, and both components
 * draw from the `liveState` in the tab's view.
 */
import { useAtomValue } from 'jotai';
import { say, t } from '../../../../shared/language';
import { usePoll } from '../../polling';
import { describeLiveWindow } from '../liveWindow';
import { LiveSnapshot, Stage, StageNotice, withCommand } from '../parts/Stage';
import type { DesktopInspect } from './desktopInspect';
import { appLabelOf, InspectTools, PickingSwitch, ReloadButton, StageAppButton } from './InspectTools';

const LIVE_POLL_MS = 900;

export function LiveTools({ tab }: { tab: DesktopInspect }) {
  const { liveState } = useAtomValue(tab.viewAtom);
  // True before the first answer as well. Picking and reloading need an attached window, while the
  // app button in the same row stays usable.
  const waitsForWindow = liveState?.status !== 'attached';
  return (
    <InspectTools
      tab={tab}
      appLabel={appLabelOf(liveState?.running)}
      badge={[t('desktop.inspect.electronModeBadge'), describeLiveWindow(liveState)]}
    >
      <PickingSwitch tab={tab} disabled={waitsForWindow} />
      <ReloadButton tab={tab} disabled={waitsForWindow} />
    </InspectTools>
  );
}

export function LiveStage({ tab }: { tab: DesktopInspect }) {
  const { liveState: state } = useAtomValue(tab.viewAtom);
  const name = tab.project.projectName;
  // Stands above the early return because hooks must run in the same order at each render, and
  // goes on while attached so that a lost window is noticed.
  usePoll(() => tab.live.poll.tick(), { isOn: true, periodMs: LIVE_POLL_MS });
  if (state?.status === 'attached') {
    return (
      <Stage title={state.target?.title || name}>
        <LiveSnapshot tab={tab} description={say('Snapshot of the running {p0} window', { p0: name })} />
      </Stage>
    );
  }
  // A program that runs but is not attached yet also ends here, and the button then offers to stop
  // it.
  return (
    <Stage>
      <StageNotice heading={name} errors={[state?.error, state?.launch_blocker?.error]} log={state?.log_tail}>
        <StageAppButton tab={tab}>{withCommand(appLabelOf(state?.running), state?.command)}</StageAppButton>
      </StageNotice>
    </Stage>
  );
}
