import { atom } from 'jotai';
import type { Scenario, UiSelection } from '../../../shared/inspectorMessages';

// The user's unsent work on the interface of a project and target, under `normalizeDesktopDraftProjectKey`.

/** A project's own code can report a selection, so all but its names may be missing. */
export type PickedElement = Pick<UiSelection, 'component_id' | 'selector' | 'tag_name'> &
  Partial<UiSelection>;

export interface DesktopInspectDraft {
  selection: PickedElement | null;
  userNote: string;
  uiError: string;
}

export interface GuiSimulatorDraft extends DesktopInspectDraft {
  scenario: Scenario;
}

export const EMPTY_DESKTOP_INSPECT_DRAFT: DesktopInspectDraft = {
  selection: null,
  userNote: '',
  uiError: '',
};
export const EMPTY_GUI_SIMULATOR_DRAFT: GuiSimulatorDraft = {
  ...EMPTY_DESKTOP_INSPECT_DRAFT,
  scenario: 'normal',
};

export const guiSimulatorDraftByTargetAtom = atom<Record<string, GuiSimulatorDraft>>({});
export const desktopInspectDraftByProjectAtom = atom<Record<string, DesktopInspectDraft>>({});

export const hasSomethingToSend = ({ selection, userNote, uiError }: DesktopInspectDraft) =>
  Boolean(selection || userNote.trim() || uiError);
