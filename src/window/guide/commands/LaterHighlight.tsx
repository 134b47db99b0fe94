/*
 * Fetches the overlay's module by dynamic import and shows it for the request in the store. The
 * request id serves as key, so each new request mounts an overlay with its own search.
 */
import { useAtomValue } from 'jotai';
import { later } from '../../frame/later';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { guideHighlightAtom } from '../layers';

const GuideHighlightOverlay = later(
  async () => (await import('./GuideHighlightOverlay')).GuideHighlightOverlay,
);

/** The guide's highlight while there is one. */
export function LaterHighlight(props: { window: WindowContext; hub: HubLink }) {
  const request = useAtomValue(guideHighlightAtom);
  return request && <GuideHighlightOverlay key={request.requestId} request={request} {...props} />;
}
