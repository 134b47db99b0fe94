/*
 * Works out which hint is due from the state of the window. Both atoms start from `hintOfPlace`,
 * which maps the current view to a hint and looks further into the hub's dialog or the workspace
 * where the view alone does not settle it. The first atom adds the conditions for showing; the
 * second ignores them and only answers where the user is. As derived atoms they follow their
 * sources, so a dismissal recorded in the onboarding state takes the hint away by itself.
 */
import { atom, type Getter } from 'jotai';
import { isAutopilotOpenAtom } from '../../autopilot/state/dialog';
import { isAboutOpenAtom, isGuidePanelOpenAtom, isSidebarCollapsedAtom } from '../../frame/cells';
import { dockStateAtom } from '../../frame/docks/dockCells';
import { hubModalStateAtom } from '../../hub/hubLink';
import { onboardingStateAtom, setupAtom } from '../../onboarding/startup';
import { isQuickActionsDialogOpenAtom } from '../../quickActions/editing';
import { isWorkspaceLoadedAtom, workbenchViewAtom } from '../../state/cells';
import { projectsAtom } from '../../state/projects/projects';
import { newSessionPresetAtom } from '../../state/sessions/newSession';
import { registeredIdsAtom } from '../../state/sessions/sessionLists';
import {
  activePanelOverviewAtom,
  forcedPanelHintAtom,
  guideHighlightAtom,
  isToursDialogOpenAtom,
  runningTourAtom,
} from '../layers';
import type { HintId } from './contextualHints';

/** The hint that shows now. */
export const activeContextualHintIdAtom = atom((get): HintId | null => {
  if (!get(isWorkspaceLoadedAtom) || isSomethingInFront(get)) return null;
  // A hint that was asked for skips the checks on setup, setting and dismissal below, but not the
  // one above: while the about dialog is open it does not show either.
  const forced = get(forcedPanelHintAtom);
  if (forced) return forced;
  const { environmentCompletedAt, contextualHintsEnabled, dismissedHints } = get(onboardingStateAtom);
  if (!environmentCompletedAt || !contextualHintsEnabled) return null;
  // A dock may stay open for good, and would keep the other hints of the workspace away.
  const hint = hintOfPlace(get, !('dock-run-logs-first-visit' in dismissedHints));
  // `hintOfPlace` gives `hub-empty` whenever the hub's dialog is closed, with or without projects.
  // Projects are checked only here, so the other atom still offers it.
  if (hint === 'hub-empty' && get(projectsAtom).length > 0) return null;
  // The key alone counts as a dismissal, whatever value it holds.
  return hint && !(hint in dismissedHints) ? hint : null;
});

/** The hint that belongs to where the user is, whether or not it was dismissed. */
export const currentPanelHintIdAtom = atom((get): HintId | null => {
  // `hintOfPlace` can be null in the workspace, for instance with one terminal and a collapsed
  // sidebar, and the terminal hint then stands in. Elsewhere null stays null.
  const isWorkspace = get(workbenchViewAtom) === 'coding-area';
  return hintOfPlace(get, true) ?? (isWorkspace ? 'workspace-first-terminal' : null);
});

function isSomethingInFront(get: Getter): boolean {
  // Flags, ids and objects all count by being truthy. Reading stops at the first one that is, and
  // the atom then depends only on what it has read so far, until that changes.
  return Boolean(
    get(setupAtom) ||
      get(isGuidePanelOpenAtom) ||
      get(isToursDialogOpenAtom) ||
      get(runningTourAtom) ||
      get(activePanelOverviewAtom) ||
      get(guideHighlightAtom) ||
      get(newSessionPresetAtom) ||
      get(isAutopilotOpenAtom) ||
      get(isQuickActionsDialogOpenAtom) ||
      get(isAboutOpenAtom),
  );
}

const HINT_OF_HUB_DIALOG = {
  closed: 'hub-empty',
  new: 'hub-new-project',
  import: 'hub-import-project',
  edit: null,
} as const;

function hintOfPlace(get: Getter, countsDocks: boolean): HintId | null {
  // There is no default case, so under strict null checks a new view without a case fails to
  // compile.
  switch (get(workbenchViewAtom)) {
    case 'projects-hub':
      return HINT_OF_HUB_DIALOG[get(hubModalStateAtom).mode];
    case 'agent-dashboard':
      return 'dashboard-first-visit';
    case 'board-doctor':
      return 'board-doctor-first-visit';
    case 'settings':
      return 'settings-first-visit';
    case 'coding-area':
      return hintOfWorkspace(get, countsDocks);
  }
}

function hintOfWorkspace(get: Getter, countsDocks: boolean): HintId | null {
  const { open } = get(dockStateAtom);
  // An open dock outranks the terminals: with two of them and the bottom dock open this gives the
  // dock hint, but the autopilot hint when `countsDocks` is false.
  if (countsDocks && (open.bottom || open.right)) return 'dock-run-logs-first-visit';
  const terminals = get(registeredIdsAtom).length;
  if (terminals === 0) return get(projectsAtom).length > 0 ? 'workspace-first-terminal' : null;
  if (terminals > 1) return 'autopilot-first-visit';
  // Reached with exactly one terminal. The quick actions hint points into the sidebar, so a
  // collapsed one leaves nothing to show.
  return get(isSidebarCollapsedAtom) ? null : 'quick-actions-first-visit';
}
