/*
 * Builds the window's component tree from one workbench. The providers surround the frame, so
 * everything in it, dialogs included, shares the same store, frame actions and terminal services.
 * The frame gets TerminalPane and SessionPlace as component types to render itself, the other
 * screens as ready elements, and the dialogs as children.
 */
import { Provider } from 'jotai';
import { LaterDecisions } from './autopilot/LaterAutopilot';
import { LaterDashboard } from './dashboard/LaterDashboard';
import { LaterDock } from './docks/LaterDock';
import { FrameActionsProvider } from './frame/actions';
import { WindowFrame } from './frame/WindowFrame';
import { frameActions } from './frameActions';
import { LaterGuideChat } from './guide/chat/LaterGuideChat';
import { HubFrame } from './hub/HubFrame';
import { LaterSettings } from './settings/LaterSettings';
import { LaterTerminalPane } from './terminals/LaterTerminalPane';
import { TerminalServicesProvider } from './terminals/services';
import { WindowDialogs } from './WindowDialogs';
import type { Workbench } from './workbench';
import { SessionPlace } from './worktrees/SessionPlace';

/** The frame of the window, filled with its screens. */
export function App({ workbench }: { workbench: Workbench }) {
  // Without this Provider jotai would use its default store, and values set through
  // workbench.store would not reach the components. The workbench itself also serves as the value
  // of the terminal services, so it has to keep fitting that type.
  return (
    <Provider store={workbench.store}>
      <FrameActionsProvider value={frameActions(workbench)}>
        <TerminalServicesProvider value={workbench}>
          <WindowFrame
            TerminalPane={LaterTerminalPane}
            SessionPlace={SessionPlace}
            docks={{
              bottom: <LaterDock window={workbench.window} zone="bottom" />,
              right: <LaterDock window={workbench.window} zone="right" />,
            }}
            decisions={<LaterDecisions window={workbench.window} />}
            guideChat={<LaterGuideChat window={workbench.window} />}
            hub={<HubFrame hub={workbench.hub} />}
            settings={<LaterSettings window={workbench.window} />}
            dashboard={<LaterDashboard window={workbench.window} />}
          >
            <WindowDialogs workbench={workbench} />
          </WindowFrame>
        </TerminalServicesProvider>
      </FrameActionsProvider>
    </Provider>
  );
}
