import { type RefObject, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { useJustAsked } from './useJustAsked';

/**
 * Whether buttons have moved, changed their names or come up so shortly ago that a press on them was meant for what lay
 * there before. `group` is one button, or what holds several. Neither the first showing counts nor what the user scrolls.
 */
export function useJustMoved(group: RefObject<HTMLElement | null>): boolean {
  const [movedAt, setMovedAt] = useState<number>();
  useLayoutEffect(() => {
    const element = group.current;
    const view = element && scrollerOf(element);
    if (!view) return;
    let before = layoutOf(element, view);
    // Whatever changes in the same view can push them.
    const changes = new MutationObserver(() => {
      const now = layoutOf(element, view);
      // At once: the next press may be on its way.
      if (hasMoved(before, now)) flushSync(() => setMovedAt(Date.now()));
      before = now;
    });
    changes.observe(view, { subtree: true, childList: true, characterData: true, attributes: true });
    return () => changes.disconnect();
  }, [group]);
  return useJustAsked(movedAt);
}

interface Layout {
  places: Map<Element, { name: string | null; x: number; y: number }>;
  scrollTop: number;
  isAtEnd: boolean;
}

function layoutOf(group: HTMLElement, view: Element): Layout {
  const { scrollTop, scrollHeight, clientHeight } = view;
  const { left, top } = view.getBoundingClientRect();
  const buttons = group.matches('button') ? [group] : [...group.querySelectorAll('button')];
  const places: Layout['places'] = new Map();
  for (const button of buttons.filter((button) => button.checkVisibility())) {
    const { x, y } = button.getBoundingClientRect();
    places.set(button, { name: button.textContent, x: x - left, y: y - top });
  }
  return { places, scrollTop, isAtEnd: scrollTop + clientHeight >= scrollHeight - 1 };
}

function hasMoved(before: Layout, now: Layout): boolean {
  // A list that becomes shorter is pulled down where it was scrolled to its end. All other scrolling is the user's.
  const isPulled = now.isAtEnd && now.scrollTop < before.scrollTop;
  const scrolled = isPulled ? 0 : before.scrollTop - now.scrollTop;
  const isElsewhere = (distance: number) => Math.abs(distance) > 1;
  return [...now.places].some(([button, { name, x, y }]) => {
    const old = before.places.get(button);
    if (!old) return before.places.size > 0;
    const isScrolled = !isElsewhere(y - old.y - scrolled);
    return name !== old.name || isElsewhere(x - old.x) || (isElsewhere(y - old.y) && !isScrolled);
  });
}

function scrollerOf(element: Element): Element {
  const parent = element.parentElement;
  if (!parent || /auto|scroll/.test(getComputedStyle(element).overflowY)) return element;
  return scrollerOf(parent);
}
