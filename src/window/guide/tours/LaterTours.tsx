import { useAtomValue } from 'jotai';
import { later } from '../../frame/later';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { isToursDialogOpenAtom, runningTourAtom } from '../layers';

const GuidedToursDialog = later(async () => (await import('./GuidedToursDialog')).GuidedToursDialog);
const GuidedToursModal = later(async () => (await import('./GuidedToursModal')).GuidedToursModal);

/** The list of the tours and the tour that plays, each while it is open. Another start begins afresh. */
export function LaterTours(props: { window: WindowContext; hub: HubLink }) {
  const isDialogOpen = useAtomValue(isToursDialogOpenAtom);
  const tour = useAtomValue(runningTourAtom);
  return (
    <>
      {isDialogOpen && <GuidedToursDialog {...props} />}
      {tour && <GuidedToursModal key={`${tour.tourId}:${tour.initialStepIndex}`} {...props} {...tour} />}
    </>
  );
}
