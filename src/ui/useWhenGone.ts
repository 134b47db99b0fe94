import { useEffect, useRef } from 'react';

/** Runs when the component goes away. A field that is removed while it has the focus is never left. */
export function useWhenGone(run: () => void): void {
  const latest = useRef(run);
  latest.current = run;
  useEffect(() => () => latest.current(), []);
}
