import { useAtomValue } from 'jotai';
import { lazy, Suspense } from 'react';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { isToursDialogOpenAtom, runningTourAtom } from '../layers';

const GuidedToursDialog = lazy(async () => ({
  default: (await import('./GuidedToursDialog')).GuidedToursDialog,
}));
const GuidedToursModal = lazy(async () => ({
  default: (await import('./GuidedToursModal')).GuidedToursModal,
}));

/** The list of the tours and the tour that plays, each while it is open. Another start begins afresh. */
export function LaterTours(props: { window: WindowContext; hub: HubLink }) {
  const isDialogOpen = useAtomValue(isToursDialogOpenAtom);
  const tour = useAtomValue(runningTourAtom);
  return (
    <>
      <Suspense>{isDialogOpen && <GuidedToursDialog {...props} />}</Suspense>
      <Suspense>
        {tour && <GuidedToursModal key={`${tour.tourId}:${tour.initialStepIndex}`} {...props} {...tour} />}
      </Suspense>
    </>
  );
}
