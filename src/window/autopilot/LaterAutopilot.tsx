/*
 * Loads the Autopilot's dialog and its list of decisions through dynamic imports, and wraps each
 * in an AutopilotProvider so that the parts inside can reach the window through context.
 */
import { useAtomValue } from 'jotai';
import { later } from '../frame/later';
import { AutopilotProvider } from './state/context';
import { isAutopilotOpenAtom } from './state/dialog';
import type { AutopilotWindow } from './state/lists';

const AutopilotManagementModal = later(
  async () => (await import('./AutopilotManagementModal')).AutopilotManagementModal,
);
const AllDecisions = later(async () => (await import('./decisions/Decisions')).AllDecisions);

/** The Autopilot's dialog while it is open. */
export function LaterAutopilot({ window }: { window: AutopilotWindow }) {
  const isOpen = useAtomValue(isAutopilotOpenAtom);
  // The provider stays while the dialog comes and goes. Closing unmounts the dialog and drops its
  // component state; what lives in atoms is not tied to it.
  return <AutopilotProvider value={window}>{isOpen && <AutopilotManagementModal />}</AutopilotProvider>;
}

/** Every decision that waits, for the alerts drawer. */
export function LaterDecisions({ window }: { window: AutopilotWindow }) {
  return (
    <AutopilotProvider value={window}>
      <AllDecisions />
    </AutopilotProvider>
  );
}
