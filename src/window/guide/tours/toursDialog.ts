import { atom } from 'jotai';
import type { HubLink } from '../../hub/hubLink';
import { onboardingStateAtom, openSetup } from '../../onboarding/startup';
import type { WindowContext } from '../../state/context';
import { projectsAtom } from '../../state/projects/projects';
import { registeredIdsAtom } from '../../state/sessions/sessionLists';
import { providerStatusAtom } from '../../state/settings';
import { isToursDialogOpenAtom } from '../layers';
import { dismissTours } from '../progress';
import { handleTourDeepLink } from './deepLinks';

export const CHECKLIST_ROWS = ['model', 'agent', 'project', 'terminal'] as const;
export type ChecklistRow = (typeof CHECKLIST_ROWS)[number];

/** Which of the first steps are done. */
export const checklistAtom = atom(
  (get): Record<ChecklistRow, boolean> => ({
    model: get(providerStatusAtom)?.ready ?? false,
    agent: Boolean(get(onboardingStateAtom).environmentCompletedAt),
    project: get(projectsAtom).length > 0,
    terminal: get(registeredIdsAtom).length > 0,
  }),
);

/** Every way out of the dialog, the start of a tour included. */
export function closeToursDialog(window: WindowContext): void {
  void dismissTours(window);
  window.store.set(isToursDialogOpenAtom, false);
}

/** Leads to where the step is done. A terminal needs a project first. */
export function followChecklistRow(window: WindowContext, hub: HubLink, row: ChecklistRow): void {
  closeToursDialog(window);
  if (row === 'model' || row === 'agent') openSetup(window);
  else if (row === 'terminal' && window.store.get(checklistAtom).project)
    handleTourDeepLink(window, hub, 'open-new-session');
  else handleTourDeepLink(window, hub, 'open-new-project');
}
