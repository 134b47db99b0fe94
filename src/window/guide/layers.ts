import { atom } from 'jotai';
import type { GuidedTourId } from '../../shared/settings/onboarding';
import { isGuidePanelOpenAtom } from '../frame/cells';
import { hubModalStateAtom } from '../hub/hubLink';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import type { HintId } from './hints/contextualHints';

// Which of the guide's layers are shown, and which one yields to which. Nothing here draws.

type Store = WindowContext['store'];

/** What the chat is about, when it was opened from a panel's overview. */
export interface GuideSeed {
  panelId?: string;
  tourId?: string;
}

export interface GuideHighlightRequest {
  requestId: string;
  sessionId: string;
  /** An id of the UI catalogue, or the reference of a live control. */
  componentId: string;
  title?: string;
  message?: string;
  focus?: true;
}

export const guideSeedAtom = atom<GuideSeed | undefined>(undefined);
/** The component whose step the user has done, until the chat has told the guide. */
export const completedStepAtom = atom<string | null>(null);
export const isToursDialogOpenAtom = atom(false);
export const runningTourAtom = atom<{ tourId: GuidedTourId; initialStepIndex: number } | null>(null);
export const guideHighlightAtom = atom<GuideHighlightRequest | null>(null);
/** The id of the panel whose overview is open. */
export const activePanelOverviewAtom = atom<string | null>(null);
/** The id of a hint that the user has asked to see. */
export const forcedPanelHintAtom = atom<HintId | null>(null);

/** A running tour hides the chat, which comes back with its conversation. */
export const isGuideChatShownAtom = atom((get) => get(isGuidePanelOpenAtom) && !get(runningTourAtom));

const placeAtom = atom((get) => {
  const { open, mode } = get(hubModalStateAtom);
  return `${get(workbenchViewAtom)} ${open} ${mode}`;
});

/** An overview and an asked-for hint belong to the view and the hub's dialog that they were opened over. */
export function closeLayersWithTheirPlace(store: Store): void {
  store.sub(placeAtom, () => {
    store.set(activePanelOverviewAtom, null);
    store.set(forcedPanelHintAtom, null);
  });
}

export function openGuide(store: Store, seed?: GuideSeed): void {
  store.set(runningTourAtom, null);
  store.set(guideSeedAtom, seed);
  store.set(isGuidePanelOpenAtom, true);
}

export function toggleGuidePanel(store: Store): void {
  store.set(runningTourAtom, null);
  store.set(isGuidePanelOpenAtom, (isOpen) => !isOpen);
}

export function handleGuideStepDone(store: Store, componentId: string): void {
  store.set(isGuidePanelOpenAtom, true);
  store.set(completedStepAtom, componentId);
}

export function openGuideTours(store: Store): void {
  store.set(runningTourAtom, null);
  // It would lie over the tour that is chosen there.
  store.set(activePanelOverviewAtom, null);
  store.set(isToursDialogOpenAtom, true);
}

export function startMicroTour(store: Store, tourId: GuidedTourId, initialStepIndex = 0): void {
  store.set(isToursDialogOpenAtom, false);
  // It would lie over the tour, with a ring and a card of its own.
  store.set(guideHighlightAtom, null);
  store.set(runningTourAtom, { tourId, initialStepIndex });
}

export function handleShowPanelGuide(store: Store, hintId: HintId): void {
  store.set(runningTourAtom, null);
  store.set(isGuidePanelOpenAtom, false);
  store.set(activePanelOverviewAtom, null);
  store.set(forcedPanelHintAtom, hintId);
}

/** Opens a panel's overview, or closes it when it is open. */
export function handleOpenPanelOverview(
  { store, core }: Pick<WindowContext, 'store' | 'core'>,
  panelId: string,
): void {
  store.set(runningTourAtom, null);
  store.set(forcedPanelHintAtom, null);
  store.set(guideHighlightAtom, null);
  const opens = store.get(activePanelOverviewAtom) !== panelId;
  store.set(activePanelOverviewAtom, opens ? panelId : null);
  if (opens) core.recordGuidePanelVisit(panelId).catch(() => {});
}
