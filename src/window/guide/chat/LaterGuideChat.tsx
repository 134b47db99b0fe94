import { useAtomValue } from 'jotai';
import { later, useEver } from '../../frame/later';
import type { WindowContext } from '../../state/context';
import { isGuideChatShownAtom } from '../layers';

const GuideChatPanel = later(async () => (await import('./GuideChatPanel')).GuideChatPanel);

/** The chat, from the moment that it is first shown. It then stays, for its conversation outlives closing. */
export function LaterGuideChat({ window }: { window: WindowContext }) {
  const wasShown = useEver(useAtomValue(isGuideChatShownAtom));
  return wasShown && <GuideChatPanel window={window} />;
}
