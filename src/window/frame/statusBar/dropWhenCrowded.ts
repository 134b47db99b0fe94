import { type RefObject, useLayoutEffect } from 'react';

/**
 * Marks a row with how many of its droppable parts have to go until the rest fits, as `data-dropped`. The
 * stylesheet says which parts these are.
 */
export function useDropWhenCrowded(row: RefObject<HTMLElement | null>, steps: number): void {
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    const adjust = () => {
      for (let dropped = 0; dropped <= steps; dropped += 1) {
        element.dataset.dropped = String(dropped);
        if (element.scrollWidth <= element.clientWidth) break;
      }
    };
    // It also tells the first size, once the page has been laid out anyway.
    const size = new ResizeObserver(adjust);
    const content = new MutationObserver(adjust);
    size.observe(element);
    content.observe(element, { childList: true, characterData: true, subtree: true });
    return () => {
      size.disconnect();
      content.disconnect();
    };
  }, [row, steps]);
}
