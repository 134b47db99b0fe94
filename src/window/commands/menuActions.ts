/*
 * Maps the action names of the native menu to what they do in this window. The returned function
 * closes the open menu and then runs the entry, and a name without an entry has no further effect.
 */
import { aboutInfoAtom, isAboutOpenAtom, openMenuAtom } from '../frame/cells';
import { openGuideTours } from '../guide/layers';
import type { HubLink } from '../hub/hubLink';
import { openSetup } from '../onboarding/startup';
import { openVavSettings } from '../settings/opening';
import type { WindowContext } from '../state/context';
import { newSessionPresetAtom } from '../state/sessions/newSession';

/** What the entries of the native menu do in this window. */
export function menuActions(window: WindowContext, hub: HubLink): (action: string) => void {
  const { store, core } = window;
  const openAbout = () => {
    // The dialog opens at once and its details follow when the core answers. If the call fails, it
    // stays open with what aboutInfoAtom already held.
    store.set(isAboutOpenAtom, true);
    core.getAppAboutInfo().then(
      (info) => store.set(aboutInfoAtom, info),
      () => {},
    );
  };
  const actions = new Map([
    ['initial-setup', () => openSetup(window)],
    ['guided-tours', () => openGuideTours(store)],
    ['about', openAbout],
    ['settings', () => openVavSettings(window)],
    ['new-session', () => store.set(newSessionPresetAtom, {})],
    ['projects-hub', () => hub.handleOpenProjectHub()],
    ['board-doctor', () => hub.handleSwitchStudioSubView('board-doctor')],
    ['open-kest-arm', () => void core.openPersonaWindow('kest-arm').catch(() => {})],
    ['open-kest-desktop', () => void core.openPersonaWindow('kest-desktop').catch(() => {})],
  ]);
  return (action) => {
    // Comes before the lookup, so the menu closes even for an unknown action.
    store.set(openMenuAtom, null);
    actions.get(action)?.();
  };
}
