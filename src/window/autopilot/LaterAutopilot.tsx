import { useAtomValue } from 'jotai';
import { lazy, Suspense } from 'react';
import { AutopilotProvider } from './state/context';
import { isAutopilotOpenAtom } from './state/dialog';
import type { AutopilotWindow } from './state/lists';

const AutopilotManagementModal = lazy(async () => ({
  default: (await import('./AutopilotManagementModal')).AutopilotManagementModal,
}));
const AllDecisions = lazy(async () => ({ default: (await import('./decisions/Decisions')).AllDecisions }));

/** The Autopilot's dialog while it is open. */
export function LaterAutopilot({ window }: { window: AutopilotWindow }) {
  const isOpen = useAtomValue(isAutopilotOpenAtom);
  return (
    <AutopilotProvider value={window}>
      <Suspense>{isOpen && <AutopilotManagementModal />}</Suspense>
    </AutopilotProvider>
  );
}

/** Every decision that waits, for the alerts drawer. */
export function LaterDecisions({ window }: { window: AutopilotWindow }) {
  return (
    <AutopilotProvider value={window}>
      <Suspense>
        <AllDecisions />
      </Suspense>
    </AutopilotProvider>
  );
}
