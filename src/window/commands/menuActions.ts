import { openMenuAtom } from '../frame/cells';
import type { HubLink } from '../hub/hubLink';
import type { WindowContext } from '../state/context';
import { newSessionPresetAtom } from '../state/sessions/newSession';

/** What the entries of the native menu do in this window. */
export function menuActions({ store, core }: WindowContext, hub: HubLink): (action: string) => void {
  const actions = new Map([
    ['new-session', () => store.set(newSessionPresetAtom, {})],
    ['projects-hub', () => hub.handleOpenProjectHub()],
    ['board-doctor', () => hub.handleSwitchStudioSubView('board-doctor')],
    ['open-kest-arm', () => void core.openPersonaWindow('kest-arm').catch(() => {})],
    ['open-kest-desktop', () => void core.openPersonaWindow('kest-desktop').catch(() => {})],
  ]);
  return (action) => {
    store.set(openMenuAtom, null);
    actions.get(action)?.();
  };
}
