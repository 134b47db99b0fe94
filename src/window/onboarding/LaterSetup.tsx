import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { later } from '../frame/later';
import type { WindowContext } from '../state/context';
import { setupAtom } from './startup';

const InitialSetupModal = later(async () => (await import('./InitialSetupModal')).InitialSetupModal);

/** Nothing until the setup is first opened; from then on it keeps its model lists and its installation. */
export function LaterSetup({ window }: { window: WindowContext }) {
  const isOpen = useAtomValue(setupAtom) !== null;
  const [wasOpen, setWasOpen] = useState(false);
  if (isOpen && !wasOpen) setWasOpen(true);
  return wasOpen && <InitialSetupModal window={window} />;
}
