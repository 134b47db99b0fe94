import { useEffect, useRef, useState } from 'react';

const LOCKED_MS = 60_000;

/**
 * For a dialog that makes a worktree. That runs the project's own hooks, which may take half an hour, while agents in
 * the terminals wait for their user: after a minute the dialog can be left, and the work goes on.
 */
export function useLongWork(isBusy: boolean) {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    if (!isBusy) return;
    const timer = setTimeout(() => setLong(true), LOCKED_MS);
    return () => {
      clearTimeout(timer);
      setLong(false);
    };
  }, [isBusy]);

  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  return { isLocked: isBusy && !isLong, hasLeft: () => !isOpen.current };
}
