import { useEffect, useState } from 'react';

export const UNREAD_MS = 500;

/**
 * Whether a question came up so shortly ago that nobody has read it. A press on its buttons was then meant for what
 * lay under the pointer before.
 */
export function useJustAsked(since: number | undefined): boolean {
  return useRecent(since, UNREAD_MS);
}

/** Whether that moment is no longer ago than this. */
export function useRecent(since: number | undefined, ms: number): boolean {
  const [seen, setSeen] = useState<number>();
  const isRecent = since !== undefined && since !== seen && Date.now() - since < ms;
  useEffect(() => {
    if (!isRecent) return;
    const timer = setTimeout(() => setSeen(since), ms);
    return () => clearTimeout(timer);
  }, [isRecent, since, ms]);
  return isRecent;
}
