import type { HubDialog } from '../hubMessages';
import type { WorkbenchPersona } from '../persona';
import type { GuidedTourId } from '../settings/onboarding';

/** The view that a window brings up before it points at something. */
export interface UiViewSync {
  workbenchView: 'projects-hub' | 'coding-area' | 'agent-dashboard' | 'board-doctor' | 'settings';
  ensureSidebar?: boolean;
  ensureBottomDock?: boolean;
  ensureRightDock?: boolean;
  /** Without it the hub page's dialog stays as it is. */
  hubModal?: HubDialog | 'none';
}

/** A panel of the workbench. Where a text has an `arm` variant, board windows and their guide take that. */
export interface UiPanelDoc {
  id: string;
  /** Without a list: all. */
  personas?: readonly WorkbenchPersona[];
  titleKey: string;
  armTitleKey?: string;
  summaryKey: string;
  armSummaryKey?: string;
  relatedTourId: GuidedTourId;
  relatedTourStartStep: number;
  defaultSyncView: UiViewSync;
  components: readonly UiComponentDoc[];
}

export interface UiComponentDoc {
  id: string;
  panelId: string;
  personas?: readonly WorkbenchPersona[];
  titleKey: string;
  armTitleKey?: string;
  descriptionKey: string;
  armDescriptionKey?: string;
  /** What the guide's model is told in place of the description's English. */
  enDescription?: string;
  /** The commands that do the same, whose keys are shown as they are on the user's computer. */
  commands?: readonly string[];
  targetSelector: string;
  /** Of a component inside the hub page: its element there. */
  iframeSelector?: string;
  /** What to point at when the target is not to be seen. */
  fallbackSelector: string;
  syncView: UiViewSync;
}
