import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { UNREAD_MS, useJustAsked } from './useJustAsked';

/**
 * Whether buttons have moved, changed their names or come up so shortly ago that a press on them was meant for what lay
 * there before. `group` is one button, or what holds several. Neither the first showing counts nor what the user scrolls.
 */
export function useJustMoved(group: RefObject<HTMLElement | null>): boolean {
  const [movedAt, setMovedAt] = useState<number>();
  useMoves(group, () => setMovedAt(Date.now()));
  return useJustAsked(movedAt);
}

const NONE: ReadonlySet<HTMLElement> = new Set();

/**
 * Lets those of a group's buttons rest that this holds for; a press on another one was meant for it. Answers whether any
 * does.
 */
export function useRestOfMoved(group: RefObject<HTMLElement | null>): boolean {
  const [moved, setMoved] = useState(NONE);
  useMoves(group, (buttons) => setMoved((before) => new Set([...before, ...buttons])));
  useLayoutEffect(() => {
    if (moved === NONE) return;
    for (const button of moved) button.inert = true;
    const timer = setTimeout(() => setMoved(NONE), UNREAD_MS);
    return () => {
      clearTimeout(timer);
      for (const button of moved) button.inert = false;
    };
  }, [moved]);
  return moved !== NONE;
}

function useMoves(group: RefObject<HTMLElement | null>, tell: (moved: HTMLElement[]) => void): void {
  const tellNow = useEffectEvent(tell);
  useLayoutEffect(() => {
    const element = group.current;
    const view = element && scrollerOf(element);
    if (!view) return;
    let before = layoutOf(element, view);
    // Whatever changes in the same view can push them.
    const changes = new MutationObserver(() => {
      const now = layoutOf(element, view);
      const moved = movedButtons(before, now);
      // At once: the next press may be on its way.
      if (moved.length > 0) flushSync(() => tellNow(moved));
      before = now;
    });
    changes.observe(view, { subtree: true, childList: true, characterData: true, attributes: true });
    return () => changes.disconnect();
  }, [group]);
}

interface Place {
  name: string | null;
  x: number;
  y: number;
}

interface Layout {
  places: Map<HTMLElement, Place>;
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

function movedButtons(before: Layout, now: Layout): HTMLElement[] {
  // A list that becomes shorter is pulled down where it was scrolled to its end. All other scrolling is the user's.
  const isPulled = now.isAtEnd && now.scrollTop < before.scrollTop;
  const scrolled = isPulled ? 0 : before.scrollTop - now.scrollTop;
  const isElsewhere = (distance: number) => Math.abs(distance) > 1;
  const hasMoved = ([button, { name, x, y }]: [HTMLElement, Place]) => {
    const old = before.places.get(button);
    if (!old) return before.places.size > 0;
    const isScrolled = !isElsewhere(y - old.y - scrolled);
    return name !== old.name || isElsewhere(x - old.x) || (isElsewhere(y - old.y) && !isScrolled);
  };
  return [...now.places].filter(hasMoved).map(([button]) => button);
}

function scrollerOf(element: Element): Element {
  const parent = element.parentElement;
  if (!parent || /auto|scroll/.test(getComputedStyle(element).overflowY)) return element;
  return scrollerOf(parent);
}
