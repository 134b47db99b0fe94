import { useAtomValue } from 'jotai';
import { lazy, Suspense, useState } from 'react';
import type { WindowContext } from '../state/context';
import { setupAtom } from './startup';

const InitialSetupModal = lazy(async () => ({
  default: (await import('./InitialSetupModal')).InitialSetupModal,
}));

/** Nothing until the setup is first opened; from then on it keeps its model lists and its installation. */
export function LaterSetup({ window }: { window: WindowContext }) {
  const isOpen = useAtomValue(setupAtom) !== null;
  const [wasOpen, setWasOpen] = useState(false);
  if (isOpen && !wasOpen) setWasOpen(true);
  return <Suspense>{wasOpen && <InitialSetupModal window={window} />}</Suspense>;
}
