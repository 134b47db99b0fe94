/*
 * Passes the Autopilot's window object down the React tree and throws when a component reads it
 * without a provider.
 */
import { createContext, useContext } from 'react';
import type { AutopilotWindow } from './lists';

const Context = createContext<AutopilotWindow | null>(null);

export const AutopilotProvider = Context.Provider;

export function useAutopilot(): AutopilotWindow {
  const window = useContext(Context);
  if (!window) throw new Error('A screen of the Autopilot is drawn outside its window');
  return window;
}
