import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/**
 * Arrow keys, Home and End inside a group that is one stop for the Tab key. Focuses the next part that can
 * be used and returns it; returns null when the key means nothing here.
 */
export function moveFocus(event: KeyboardEvent<HTMLElement>, parts: string): HTMLElement | null {
  const ends: Record<string, number> = { Home: 0, End: -1 };
  const step = STEPS[event.key];
  if (step === undefined && ends[event.key] === undefined) return null;
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(`${parts}:not(:disabled)`)];
  const focused = all.findIndex((part) => part.matches(':focus'));
  // While none has the focus, forwards leads to the first and backwards to the last.
  const wanted =
    step === undefined ? ends[event.key] : (Math.max(focused, step < 0 ? 0 : -1) + step) % all.length;
  const next = all.at(wanted ?? 0);
  if (!next) return null;
  event.preventDefault();
  next.focus();
  return next;
}
