import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/**
 * Arrow keys, Home and End inside a group that is one stop for the Tab key. Focuses the next part that can
 * be used and returns it; returns null when the key means nothing here.
 */
export function moveFocus(event: KeyboardEvent<HTMLElement>, parts: string): HTMLElement | null {
  const step = STEPS[event.key];
  if (step === undefined && event.key !== 'Home' && event.key !== 'End') return null;
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(`${parts}:not(:disabled)`)];
  const current = all.findIndex((part) => part === document.activeElement);
  const next =
    event.key === 'Home'
      ? all[0]
      : event.key === 'End'
        ? all.at(-1)
        : current < 0 && step === -1
          ? all.at(-1)
          : all[(current + (step ?? 0) + all.length) % all.length];
  if (!next) return null;
  event.preventDefault();
  next.focus();
  return next;
}
