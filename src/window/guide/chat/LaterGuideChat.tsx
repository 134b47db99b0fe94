import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { later } from '../../frame/later';
import type { WindowContext } from '../../state/context';
import { isGuideChatShownAtom } from '../layers';

const GuideChatPanel = later(async () => (await import('./GuideChatPanel')).GuideChatPanel);

/** The chat, from the moment that it is first shown. It then stays, for its conversation outlives closing. */
export function LaterGuideChat({ window }: { window: WindowContext }) {
  const isShown = useAtomValue(isGuideChatShownAtom);
  const [wasShown, setWasShown] = useState(false);
  if (isShown && !wasShown) setWasShown(true);
  return wasShown && <GuideChatPanel window={window} />;
}
