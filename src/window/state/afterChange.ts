import type { Atom, createStore } from 'jotai';

/**
 * Reacts once after every turn in which one of the cells has changed, so that an operation of several steps is
 * seen as a whole. Returns what ends it.
 */
export function afterChange(
  store: ReturnType<typeof createStore>,
  cells: readonly Atom<unknown>[],
  react: () => void,
): () => void {
  let isWaiting = false;
  let hasEnded = false;
  const stops = cells.map((cell) =>
    store.sub(cell, () => {
      if (isWaiting) return;
      isWaiting = true;
      queueMicrotask(() => {
        isWaiting = false;
        if (!hasEnded) react();
      });
    }),
  );
  return () => {
    hasEnded = true;
    for (const stop of stops) stop();
  };
}
