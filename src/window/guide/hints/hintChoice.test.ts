/*
 * Runs both hint atoms through a table of situations, each in a fresh store with a loaded
 * workspace and one project. A row names only what differs from the usual case, then the hint that
 * should show and the hint that belongs to the place. Atoms are set directly and read once at the
 * end, without rendering a component.
 */
import { createStore } from 'jotai';
import { expect, test } from 'vitest';
import { DEFAULT_ONBOARDING_STATE } from '../../../shared/settings/onboarding';
import type { OnboardingState } from '../../../shared/settings/records';
import { isAboutOpenAtom, isSidebarCollapsedAtom } from '../../frame/cells';
import { hubModalStateAtom } from '../../hub/hubLink';
import { onboardingStateAtom } from '../../onboarding/startup';
import {
  bottomDockOpenAtom,
  isWorkspaceLoadedAtom,
  sessionsAtom,
  type WorkbenchView,
  workbenchViewAtom,
} from '../../state/cells';
import { projectsAtom } from '../../state/projects/projects';
import { project, session } from '../../state/testWindow';
import { forcedPanelHintAtom } from '../layers';
import type { HintId } from './contextualHints';
import { activeContextualHintIdAtom, currentPanelHintIdAtom } from './hintChoice';

interface Situation extends Partial<OnboardingState> {
  view?: WorkbenchView;
  terminals?: number;
  dock?: true;
  collapsed?: true;
  editing?: true;
  about?: true;
  forced?: HintId;
}

const DOCK = 'dock-run-logs-first-visit';
const TERMINAL = 'workspace-first-terminal';
const AUTOPILOT = 'autopilot-first-visit';

// With two terminals and an open dock whose hint is dismissed, the shown hint moves on to the
// autopilot one while the place keeps the dock's. With one terminal and a collapsed sidebar the
// place has no hint of its own, so the second atom falls back to the terminal hint.
test.each<[Situation, shown: HintId | null, ofThePanel: HintId | null]>([
  [{ environmentCompletedAt: undefined }, null, TERMINAL],
  [{ contextualHintsEnabled: false }, null, TERMINAL],
  [{ contextualHintsEnabled: false, dismissedHints: { [DOCK]: 1 }, forced: DOCK }, DOCK, TERMINAL],
  [{ about: true, forced: DOCK }, null, TERMINAL],
  [{ terminals: 1, collapsed: true }, null, TERMINAL],
  [{ terminals: 2, dock: true }, DOCK, DOCK],
  [{ terminals: 2, dock: true, dismissedHints: { [DOCK]: 1 } }, AUTOPILOT, DOCK],
  [{ terminals: 2, dismissedHints: { [AUTOPILOT]: 1 } }, null, AUTOPILOT],
  [{ view: 'projects-hub' }, null, 'hub-empty'],
  [{ view: 'projects-hub', editing: true }, null, null],
])('with one project and %j', (situation, shown, ofThePanel) => {
  // Whatever is not picked out by name here is onboarding state and is collected in `state`.
  const {
    view = 'coding-area',
    terminals = 0,
    dock,
    collapsed,
    editing,
    about,
    forced,
    ...state
  } = situation;
  const store = createStore();
  store.set(isWorkspaceLoadedAtom, true);
  // `state` is spread last so that a row can override what comes before it:
  // `environmentCompletedAt: undefined` in the first row really replaces the 1.
  store.set(onboardingStateAtom, { ...DEFAULT_ONBOARDING_STATE, environmentCompletedAt: 1, ...state });
  store.set(projectsAtom, [project('one')]);
  store.set(
    sessionsAtom,
    Array.from({ length: terminals }, (_, index) => session(`s${index}`, 'one')),
  );
  store.set(workbenchViewAtom, view);
  store.set(bottomDockOpenAtom, !!dock);
  store.set(isSidebarCollapsedAtom, !!collapsed);
  store.set(isAboutOpenAtom, !!about);
  store.set(forcedPanelHintAtom, forced ?? null);
  // Other rows leave the dialog at its initial value, which the `hub-empty` row relies on being
  // `closed`. The `edit` mode has no hint, hence null twice.
  if (editing) store.set(hubModalStateAtom, { open: true, mode: 'edit' });
  expect([store.get(activeContextualHintIdAtom), store.get(currentPanelHintIdAtom)]).toEqual([
    shown,
    ofThePanel,
  ]);
});
