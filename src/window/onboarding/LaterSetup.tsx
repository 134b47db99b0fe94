import { useAtomValue } from 'jotai';
import { later, useEver } from '../frame/later';
import type { WindowContext } from '../state/context';
import { setupAtom } from './startup';

const InitialSetupModal = later(async () => (await import('./InitialSetupModal')).InitialSetupModal);

/** Nothing until the setup is first opened; from then on it keeps its model lists and its installation. */
export function LaterSetup({ window }: { window: WindowContext }) {
  const wasOpen = useEver(useAtomValue(setupAtom) !== null);
  return wasOpen && <InitialSetupModal window={window} />;
}
