/*
 * Hands the terminals and the few session actions that panes need down the React tree through a
 * context.
 */
import { createContext, useContext } from 'react';
import type { Sessions } from '../state/sessions/sessions';
import type { Terminals } from './terminals';

/** What the panes work with, besides the actions of the frame. */
export interface TerminalServices {
  terminals: Terminals;
  sessions: Pick<
    Sessions,
    'handleRestartSession' | 'handleLaunchAgentInSession' | 'noteStart' | 'changeFolder'
  >;
}

const TerminalServicesContext = createContext<TerminalServices | null>(null);

export const TerminalServicesProvider = TerminalServicesContext.Provider;

export function useTerminalServices(): TerminalServices {
  const services = useContext(TerminalServicesContext);
  // The context starts as null, so a pane outside the provider fails here with a clear message and
  // not at some later call.
  if (!services) throw new Error('A terminal pane is drawn without its services');
  return services;
}
