import { createContext, useContext } from 'react';
import { Permissions } from './cards/permissions';
import type { DashboardWindow } from './liveRows';
import { pollRows } from './liveRows';
import type { ConsentStorage } from './summaries/consent';
import { Summaries } from './summaries/summaries';

/** What the dashboard's screens call, besides the actions of the frame. It lives as long as the window. */
export class DashboardServices {
  readonly permissions: Permissions;
  readonly summaries: Summaries;

  constructor(
    readonly window: DashboardWindow,
    reachStorage: () => ConsentStorage,
  ) {
    this.permissions = new Permissions(window);
    this.summaries = new Summaries(window, reachStorage);
  }

  /** Starts what runs only while the dashboard is shown; returns what ends it. */
  show(): () => void {
    const stops = [pollRows(this.window), this.permissions.watch(), this.summaries.watch()];
    return () => {
      for (const stop of stops) stop();
    };
  }
}

const DashboardContext = createContext<DashboardServices | null>(null);

export const DashboardProvider = DashboardContext.Provider;

export function useDashboard(): DashboardServices {
  const services = useContext(DashboardContext);
  if (!services) throw new Error('A part of the dashboard is drawn without its services');
  return services;
}
