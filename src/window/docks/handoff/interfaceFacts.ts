/*
 * Reads the draft of the active target at once and returns a function that joins the screenshot to
 * it later. The `kest-arm` persona uses the simulator's draft and capture, every other persona
 * those of the desktop inspect tab. Selection, error and visibility therefore stay as they were at
 * the call, while the picture shows the moment at which the returned function runs.
 */
import type { DebugContextRequest } from '../../debugContext/debugContext';
import { allowedDockTabsAtom, dockStateAtom } from '../../frame/docks/dockCells';
import { isDockPanelVisibleOnStage } from '../../frame/docks/dockLayout';
import type { WindowContext } from '../../state/context';
import { dockProjectAtom } from '../cells';
import { captureActiveDesktopInspectPng, captureActiveGuiPreviewPng } from './captureSlots';
import { desktopInspectDraft, guiSimulatorDraft, selectionToSend, WHOLE_SIMULATOR_SCREEN } from './drafts';

export type InterfaceFacts = Pick<DebugContextRequest, 'ui_selection' | 'ui_error' | 'screenshot_b64'>;

const WHOLE_WINDOW = { component_id: 'desktop-ui-viewport', selector: 'window', tag_name: 'window' };

/**
 * Notes what the user has picked, written and in sight of the active target's interface. The function that it
 * answers adds the picture, where one is worth taking.
 */
export function noteInterfaceFacts({ store, persona }: WindowContext): () => Promise<InterfaceFacts> {
  const { key } = store.get(dockProjectAtom);
  const allowed = store.get(allowedDockTabsAtom);
  const isInSight = isDockPanelVisibleOnStage(store.get(dockStateAtom), allowed, 'preview');
  // A selection, an error or a preview in sight is enough for a picture; without any of them
  // `capture` is not called. A missing selection leaves its key out, whereas `ui_error` is passed
  // on as it stands.
  const facts =
    ({ ui_selection, ui_error }: InterfaceFacts, capture: () => Promise<string>) =>
    async () => ({
      ...(ui_selection && { ui_selection }),
      ui_error,
      screenshot_b64: ui_selection || ui_error || isInSight ? await capture() : '',
    });
  if (persona === 'kest-arm') {
    const draft = store.get(guiSimulatorDraft(key));
    const ui_selection = selectionToSend(draft, WHOLE_SIMULATOR_SCREEN);
    return facts({ ui_selection, ui_error: draft.uiError }, captureActiveGuiPreviewPng);
  }
  const draft = store.get(desktopInspectDraft(key));
  // Where the preview tab is not allowed, the selection is dropped, but an error in the draft
  // still goes along and brings a picture with it.
  const ui_selection = allowed.includes('preview') ? selectionToSend(draft, WHOLE_WINDOW) : null;
  return facts({ ui_selection, ui_error: draft.uiError }, captureActiveDesktopInspectPng);
}
