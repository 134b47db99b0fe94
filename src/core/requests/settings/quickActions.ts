/*
 * Reads, saves and resets the quick actions kept by the session store, and opens their file in an
 * editor. Writes go through publish, which tells the other windows only of a success and answers
 * the caller either way.
 */
import { textOf } from '../../../shared/jsonValues';
import type { QuickActionsWriteResult } from '../../../shared/settings/records';
import { openJsonFile } from '../../app/fileOpener';
import type { Caller, RequestHandlers, WindowEventsOut } from '../../app/requests';
import type { Desktop } from '../../desktop/types';
import type { SessionStore } from '../../settings/sessionStore';

export interface QuickActionServices {
  store: SessionStore;
  windows: WindowEventsOut;
  desktop: Pick<Desktop, 'openExternal'>;
}

export function quickActionRequests({ store, windows, desktop }: QuickActionServices) {
  const publish = (caller: Caller, result: QuickActionsWriteResult) => {
    // A refused write has changed nothing worth telling; the caller alone gets the reason.
    if (result.ok) windows.toOthers(caller, 'onQuickActionsUpdated', result.snapshot);
    return result;
  };
  return {
    getQuickActions: () => store.getQuickActionsSnapshot(),
    // The store takes raw JSON text, so textOf stands between it and a payload of another type.
    saveQuickActions: (caller, { rawText }) =>
      publish(caller, store.saveRawQuickActionsJson(textOf(rawText))),
    resetQuickActions: (caller) => publish(caller, store.resetQuickActionsJson()),
    // The settings are read at each call, so a newly chosen editor is used at once.
    openQuickActionsFile: () =>
      openJsonFile(store.getQuickActionsPath(), store.getSettings(), (path) => desktop.openExternal(path)),
  } satisfies RequestHandlers;
}
