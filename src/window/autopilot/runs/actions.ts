import { atom } from 'jotai';
import { localErrorAtom, showReport } from '../state/dialog';
import type { AutopilotWindow } from '../state/lists';
import { handleContinueAutopilotGoal, handleStopAutopilotGoal } from '../state/requests';

export const stoppingIdAtom = atom<string | null>(null);
export const continuingIdAtom = atom<string | null>(null);

/** One stop at a time; it leads to the run's report. */
export async function handleStopGoal(window: AutopilotWindow, id: string): Promise<void> {
  const { store } = window;
  if (store.get(stoppingIdAtom)) return;
  store.set(stoppingIdAtom, id);
  if (await handleStopAutopilotGoal(window, id)) showReport(store, id);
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
