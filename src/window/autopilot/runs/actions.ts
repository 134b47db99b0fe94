/*
 * Sends stop and continue requests for a goal and shows their outcome in the dialog. The two atoms
 * hold the id being worked on and double as locks: a pending stop blocks both actions, a pending
 * continue blocks another continue.
 */
import { atom } from 'jotai';
import { localErrorAtom, showReport } from '../state/dialog';
import type { AutopilotWindow } from '../state/lists';
import { handleContinueAutopilotGoal, handleStopAutopilotGoal } from '../state/requests';

export const stoppingIdAtom = atom<string | null>(null);
export const continuingIdAtom = atom<string | null>(null);

/** One stop at a time; it leads to the run's report whoever waits for that. */
export async function handleStopGoal(window: AutopilotWindow, id: string): Promise<void> {
  const { store } = window;
  if (store.get(stoppingIdAtom)) return;
  store.set(stoppingIdAtom, id);
  const waiting = new AbortController();
  // The first press, key or wheel turn aborts `waiting`, which cancels the jump to the report and,
  // through `signal`, removes all three listeners.
  for (const action of ['pointerdown', 'keydown', 'wheel'])
    addEventListener(action, () => waiting.abort(), { capture: true, signal: waiting.signal });
  const hasStopped = await handleStopAutopilotGoal(window, id);
  if (hasStopped && !waiting.signal.aborted) showReport(store, id);
  // Drops the listeners when the user did nothing meanwhile.
  waiting.abort();
  store.set(stoppingIdAtom, null);
}

export async function handleContinueGoal(window: AutopilotWindow, id: string): Promise<void> {
  const { store } = window;
  if (store.get(stoppingIdAtom) || store.get(continuingIdAtom)) return;
  store.set(localErrorAtom, null);
  store.set(continuingIdAtom, id);
  const answer = await handleContinueAutopilotGoal(window, id);
  if (!answer.ok && answer.error) store.set(localErrorAtom, answer.error);
  store.set(continuingIdAtom, null);
}
