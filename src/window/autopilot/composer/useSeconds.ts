import { useEffect, useState } from 'react';

const TICK_MS = 200;

/** The seconds since a moment, counting up; 0 without one. */
export function useSeconds(since: number | undefined): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (since === undefined) return;
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, [since]);
  return Math.max(0, now - (since ?? now)) / 1000;
}
