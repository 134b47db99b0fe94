import { useEffect, useState } from 'react';

const UNREAD_MS = 500;

/**
 * Whether a question came up so shortly ago that nobody has read it. A press on its buttons was then meant for what
 * lay under the pointer before.
 */
export function useJustAsked(since: number | undefined): boolean {
  const [seen, setSeen] = useState<number>();
  const isNew = since !== undefined && since !== seen && Date.now() - since < UNREAD_MS;
  useEffect(() => {
    if (!isNew) return;
    const timer = setTimeout(() => setSeen(since), UNREAD_MS);
    return () => clearTimeout(timer);
  }, [isNew, since]);
  return isNew;
}
