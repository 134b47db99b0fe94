/*
 * Mounts the panel overview and the contextual hint from the two atoms that name them, with the
 * code of both behind dynamic imports. The ids serve as keys, so a change of panel or hint mounts
 * a fresh component and carries over no state, such as a pinned part.
 */
import { useAtomValue } from 'jotai';
import { later } from '../../frame/later';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { activePanelOverviewAtom } from '../layers';
import { activeContextualHintIdAtom } from './hintChoice';

const PanelOverviewPopover = later(async () => (await import('./PanelOverviewPopover')).PanelOverviewPopover);
const ContextualHintCoachMark = later(
  async () => (await import('./ContextualHintCoachMark')).ContextualHintCoachMark,
);

/** The overview of a panel or the hint of a place, while there is one. */
export function LaterHints(props: { window: WindowContext; hub: HubLink }) {
  const panelId = useAtomValue(activePanelOverviewAtom);
  // This is null while an overview is open, so the two do not show together.
  const hintId = useAtomValue(activeContextualHintIdAtom);
  return (
    <>
      {panelId && <PanelOverviewPopover key={panelId} {...props} panelId={panelId} />}
      {hintId && <ContextualHintCoachMark key={hintId} {...props} hintId={hintId} />}
    </>
  );
}
