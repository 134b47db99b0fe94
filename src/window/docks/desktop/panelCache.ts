import { atom } from 'jotai';
import type { HostRunnerState, HostTaskKind } from '../../../shared/answers/host';
import { isSameJson } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import type { WindowContext } from '../../state/context';

/** What the desktop docks know of one project and target, and do there. It goes on while another one is shown. */
export interface HostPanelCacheEntry {
  runnerState: HostRunnerState | null;
  debugContext: JsonObject | null;
  hasCapturedError: boolean;
  customRunCmd: string;
  /** Once the user has edited the command, answers no longer replace it. */
  customCmdTouched: boolean;
  /** Presses that start or stop the program, builds before a start included. */
  processActions: number;
  check: HostTaskKind | null;
  actionError: string;
  /** The runner's last answer, where that was an error. */
  refusal: string;
}

export const NOTHING_KNOWN: HostPanelCacheEntry = {
  runnerState: null,
  debugContext: null,
  hasCapturedError: false,
  customRunCmd: '',
  customCmdTouched: false,
  processActions: 0,
  check: null,
  actionError: '',
  refusal: '',
};

/** By project key. Both docks draw from it, so a late answer can only change what stands under its own project. */
export const hostProjectPanelCache = atom<Record<string, HostPanelCacheEntry>>({});

/** A change that says nothing new draws nothing. */
export function changeEntry(
  store: WindowContext['store'],
  key: string,
  change: Partial<HostPanelCacheEntry>,
): void {
  store.set(hostProjectPanelCache, (cache) => {
    const entry = { ...(cache[key] ?? NOTHING_KNOWN), ...change };
    return isSameJson(entry, cache[key]) ? cache : { ...cache, [key]: entry };
  });
}

/** Does something to a project's program, whose buttons wait meanwhile. */
export async function duringProcessAction<Result>(
  store: WindowContext['store'],
  key: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const count = (step: number) => {
    const { processActions } = store.get(hostProjectPanelCache)[key] ?? NOTHING_KNOWN;
    changeEntry(store, key, { processActions: processActions + step });
  };
  count(1);
  try {
    return await work();
  } finally {
    count(-1);
  }
}
