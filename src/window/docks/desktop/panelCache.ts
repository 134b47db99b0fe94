import { atom } from 'jotai';
import type { HostRunnerState } from '../../../shared/answers/host';
import { isSameJson } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import type { WindowContext } from '../../state/context';

/** What the desktop docks know of one project and target. */
export interface HostPanelCacheEntry {
  runnerState: HostRunnerState | null;
  debugContext: JsonObject | null;
  hasCapturedError: boolean;
  customRunCmd: string;
  /** Once the user has edited the command, answers no longer replace it. */
  customCmdTouched: boolean;
}

export const NOTHING_KNOWN: HostPanelCacheEntry = {
  runnerState: null,
  debugContext: null,
  hasCapturedError: false,
  customRunCmd: '',
  customCmdTouched: false,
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
