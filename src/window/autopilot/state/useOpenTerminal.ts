import type { PrimitiveAtom } from 'jotai';
import { useFrameActions } from '../../frame/actions';
import { sessionsAtom } from '../../state/cells';
import { useAutopilot } from './context';

/** Closes the dialog or the drawer and shows a terminal. Both windows list every goal, so it may be the other's. */
export function useOpenTerminal(isOpenAtom: PrimitiveAtom<boolean>) {
  const { store, core } = useAutopilot();
  const { openSession } = useFrameActions();
  return (sessionId: string) => {
    store.set(isOpenAtom, false);
    if (store.get(sessionsAtom).some(({ id }) => id === sessionId)) openSession(sessionId);
    else void core.focusSessionWindow(sessionId).catch(() => {});
  };
}
