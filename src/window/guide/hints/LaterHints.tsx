import { useAtomValue } from 'jotai';
import { lazy, Suspense } from 'react';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { activePanelOverviewAtom } from '../layers';
import { activeContextualHintIdAtom } from './hintChoice';

const PanelOverviewPopover = lazy(async () => ({
  default: (await import('./PanelOverviewPopover')).PanelOverviewPopover,
}));
const ContextualHintCoachMark = lazy(async () => ({
  default: (await import('./ContextualHintCoachMark')).ContextualHintCoachMark,
}));

/** The overview of a panel or the hint of a place, while there is one. */
export function LaterHints(props: { window: WindowContext; hub: HubLink }) {
  const panelId = useAtomValue(activePanelOverviewAtom);
  const hintId = useAtomValue(activeContextualHintIdAtom);
  return (
    <Suspense>
      {panelId && <PanelOverviewPopover key={panelId} {...props} panelId={panelId} />}
      {hintId && <ContextualHintCoachMark key={hintId} {...props} hintId={hintId} />}
    </Suspense>
  );
}
