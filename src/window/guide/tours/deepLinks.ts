/*
 * Maps the name of a place to the call that opens it, through the window's store, its core or the
 * hub link, so that tour steps can name their destination as plain data.
 */
import { openAutopilot } from '../../autopilot/state/dialog';
import type { HubLink } from '../../hub/hubLink';
import { isQuickActionsDialogOpenAtom } from '../../quickActions/editing';
import { openVavSettings } from '../../settings/opening';
import { workbenchViewAtom } from '../../state/cells';
import type { WindowContext } from '../../state/context';
import { newSessionPresetAtom } from '../../state/sessions/newSession';

/**
 * `satisfies` checks the handlers but keeps the literal keys, from which TourDeepLinkAction is
 * derived. A new entry here is at once a valid action.
 */
const DEEP_LINKS = {
  'open-hub': (_, hub) => hub.handleOpenProjectHub(),
  'open-new-project': (_, hub) => hub.handleOpenProjectHub('add-project'),
  'open-import-project': (_, hub) => hub.handleOpenProjectHub('import-project'),
  'open-workspace': ({ store }) => store.set(workbenchViewAtom, 'coding-area'),
  'open-new-session': ({ store }) => store.set(newSessionPresetAtom, {}),
  'open-dashboard': ({ store }) => store.set(workbenchViewAtom, 'agent-dashboard'),
  'open-autopilot': ({ store }) => openAutopilot(store),
  'open-quick-actions': ({ store }) => store.set(isQuickActionsDialogOpenAtom, true),
  'open-board-doctor': ({ persona, core }, hub) => {
    // Only the kest-arm window switches its own view. Another persona asks the core for a kest-arm
    // window, and a failure there is dropped, so the user sees no error.
    if (persona === 'kest-arm') hub.handleSwitchStudioSubView('board-doctor');
    else core.openPersonaWindow('kest-arm', { menuAction: 'board-doctor' }).catch(() => {});
  },
  'open-settings': (window) => openVavSettings(window),
} satisfies Record<string, (window: WindowContext, hub: HubLink) => void>;

/** A place of the workbench that a tour or the tours dialog leads to. */
export type TourDeepLinkAction = keyof typeof DEEP_LINKS;

export function handleTourDeepLink(window: WindowContext, hub: HubLink, action: TourDeepLinkAction): void {
  DEEP_LINKS[action](window, hub);
}
