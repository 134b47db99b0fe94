import { useEffect, useState } from 'react';
import { restOfPress } from '../../state/presses';

const PAUSE_MS = 500;
const LONGEST_WAIT_MS = 2000;

/**
 * The terminals that have a pane by now. Those out of sight get theirs one by one, after a pause and when the window has
 * nothing else to do: dozens at once would hold up whoever opens something just after the start.
 */
export function useArrived(shown: readonly string[], registered: readonly string[]): ReadonlySet<string> {
  const [arrived, setArrived] = useState<ReadonlySet<string>>(() => new Set(shown));
  if (shown.some((id) => !arrived.has(id))) setArrived(new Set([...arrived, ...shown]));
  const next = registered.find((id) => !arrived.has(id));
  useEffect(() => {
    if (next === undefined) return;
    let pause: ReturnType<typeof setTimeout> | undefined;
    let waiting = 0;
    const comeAfter = (ms: number) => {
      pause = setTimeout(() => {
        waiting = requestIdleCallback(come, { timeout: LONGEST_WAIT_MS });
      }, ms);
    };
    const come = () => {
      const rest = restOfPress();
      if (rest > 0) comeAfter(rest);
      else setArrived((before) => new Set([...before, next]));
    };
    comeAfter(PAUSE_MS);
    return () => {
      clearTimeout(pause);
      cancelIdleCallback(waiting);
    };
  }, [next]);
  return arrived;
}
