/*
 * Derives the list of ids of whatever is open over the workbench from the atoms of several
 * features. The values differ in kind, being flags, ids or objects, and count as open when truthy.
 * The guide's snapshot passes the list on as it is.
 */
import { atom } from 'jotai';
import { isAutopilotOpenAtom } from '../autopilot/state/dialog';
import {
  isAboutOpenAtom,
  isGuidePanelOpenAtom,
  isProjectMenuOpenAtom,
  openMenuAtom,
  showNotificationDrawerAtom,
} from '../frame/cells';
import { hubModalStateAtom } from '../hub/hubLink';
import { setupAtom } from '../onboarding/startup';
import { newSessionPresetAtom } from '../state/sessions/newSession';
import { newFeatureProjectAtom } from '../worktrees/dialogs';
import { activePanelOverviewAtom, isToursDialogOpenAtom, runningTourAtom } from './layers';

/** What is open over the workbench, by the names that the guide knows. */
export const openDialogsAtom = atom((get) => {
  const hubModal = get(hubModalStateAtom);
  // The hub's key is built from its mode: open in mode `new` it yields `hub-new-project`, and when
  // not open the entry drops out.
  const dialogs = {
    'initial-setup': get(setupAtom),
    'pelm-guide': get(isGuidePanelOpenAtom),
    'guided-tours': get(isToursDialogOpenAtom) || get(runningTourAtom),
    'panel-overview': get(activePanelOverviewAtom),
    autopilot: get(isAutopilotOpenAtom),
    'alerts-drawer': get(showNotificationDrawerAtom),
    'new-session': get(newSessionPresetAtom) || get(isProjectMenuOpenAtom),
    'new-terminal-menu': get(openMenuAtom) === 'new-terminal',
    'new-feature': get(newFeatureProjectAtom),
    about: get(isAboutOpenAtom),
    [`hub-${hubModal.mode}-project`]: hubModal.open,
  };
  // Ids come out in the order in which the literal above lists them, not in the order of opening.
  return Object.entries(dialogs).flatMap(([id, isOpen]) => (isOpen ? [id] : []));
});
