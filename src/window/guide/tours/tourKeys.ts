/*
 * Picks an action for a key press and takes the key only if there is one, so other keys go on to
 * the window.
 */
import { getFocusableElements, isControlFocusable } from '../../../ui';
import { isFieldFocused, takeKey } from '../keys';
import type { TourRun } from './tourRun';

/** The keys of a tour. Tab stays with the step's `control`, where that may be used, and its `card`. */
export function answerTourKey(
  event: KeyboardEvent,
  run: TourRun,
  control: Element | null | undefined,
  card: Element | null,
): void {
  const action = actionOf(event, run, () => [...stopsOf(control), ...getFocusableElements(card)]);
  if (!action) return;
  takeKey(event);
  action();
}

function actionOf({ key, shiftKey }: KeyboardEvent, run: TourRun, stops: () => HTMLElement[]) {
  if (key === 'Escape') return run.handleCloseCleanly;
  if (key === 'Tab') return () => nextStop(stops(), shiftKey)?.focus();
  // Arrows move the caret in a field, so there they do not turn steps; Escape and Tab are decided
  // above.
  if (isFieldFocused()) return undefined;
  if (key === 'ArrowRight') return run.advanceStepOrFinish;
  return key === 'ArrowLeft' ? run.back : undefined;
}

function stopsOf(control: Element | null | undefined): HTMLElement[] {
  if (!(control instanceof HTMLElement)) return [];
  const isStop = control instanceof HTMLIFrameElement || isControlFocusable(control);
  return [...(isStop ? [control] : []), ...getFocusableElements(control)];
}

function nextStop(stops: HTMLElement[], backwards: boolean): HTMLElement | undefined {
  // Without a focused stop this is -1: of three stops, Tab goes to index 0 and Shift+Tab to the
  // last. An empty list yields undefined.
  const at = stops.findIndex((stop) => stop.matches(':focus'));
  return backwards ? stops.at(Math.max(at, 0) - 1) : stops[(at + 1) % stops.length];
}
