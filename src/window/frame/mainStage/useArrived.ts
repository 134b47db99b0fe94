import { useEffect, useState } from 'react';
import { restOfPress } from '../../state/presses';

const PAUSE_MS = 500;
const LONGEST_WAIT_MS = 2000;

/**
 * The terminals that have a pane by now. All but the prompt ones get theirs one by one, after a pause, when the window
 * has nothing else to do, and after one press at most: dozens at once would hold up whoever opens something just after
 * the start.
 */
export function useArrived(prompt: readonly string[], registered: readonly string[]): ReadonlySet<string> {
  const [arrived, setArrived] = useState<ReadonlySet<string>>(() => new Set(prompt));
  if (prompt.some((id) => !arrived.has(id))) setArrived(new Set([...arrived, ...prompt]));
  const next = registered.find((id) => !arrived.has(id));
  useEffect(() => {
    if (next === undefined) return;
    let waiting = 0;
    const come = () => setArrived((before) => new Set([...before, next]));
    const comeAfterPress = () => {
      pause = setTimeout(come, restOfPress());
    };
    let pause = setTimeout(() => {
      waiting = requestIdleCallback(comeAfterPress, { timeout: LONGEST_WAIT_MS });
    }, PAUSE_MS);
    return () => {
      clearTimeout(pause);
      cancelIdleCallback(waiting);
    };
  }, [next]);
  return arrived;
}
