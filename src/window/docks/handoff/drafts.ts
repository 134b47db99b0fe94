import { atom, type PrimitiveAtom, type WritableAtom } from 'jotai';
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

/** One draft of a store; it is written by naming what changes. */
export type DraftCell<Draft> = WritableAtom<Draft, [Partial<Draft> | Partial<DesktopInspectDraft>], void>;

export const guiSimulatorDraft = (key: string) =>
  cellOf(guiSimulatorDraftByTargetAtom, key, EMPTY_GUI_SIMULATOR_DRAFT);
export const desktopInspectDraft = (key: string) =>
  cellOf(desktopInspectDraftByProjectAtom, key, EMPTY_DESKTOP_INSPECT_DRAFT);

function cellOf<Draft>(
  drafts: PrimitiveAtom<Record<string, Draft>>,
  key: string,
  empty: Draft,
): DraftCell<Draft> {
  return atom(
    (get) => get(drafts)[key] ?? empty,
    (_, set, change) => set(drafts, (all) => ({ ...all, [key]: { ...(all[key] ?? empty), ...change } })),
  );
}

export const hasSomethingToSend = ({ selection, userNote, uiError }: DesktopInspectDraft) =>
  Boolean(selection || userNote.trim() || uiError);

export const WHOLE_SIMULATOR_SCREEN = {
  component_id: 'gui-preview-screen',
  selector: 'body',
  tag_name: 'body',
};

/** The picked element with the user's note. A note without an element is about the `whole`. */
export function selectionToSend(
  draft: DesktopInspectDraft | GuiSimulatorDraft,
  whole: PickedElement,
): PickedElement | null {
  const user_note = draft.userNote.trim();
  if (!draft.selection && !user_note) return null;
  return {
    ...(draft.selection ?? whole),
    user_note,
    ...('scenario' in draft && { scenario: draft.scenario }),
  };
}
