/*
 * Holds the table of hints: for each id an anchor to point at, the name of its texts and the tour
 * that carries on from it. The keys of the table make up the `HintId` type, which the layers and
 * the choice of hints build on. When a hint shows is not decided here but by the atoms in
 * `hintChoice`. `hintTexts` turns an entry into a translated title and body for a persona.
 */
import { t } from '../../../shared/language';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { GuidedTourId } from '../../../shared/settings/onboarding';
import type { Anchor } from '../pointing/geometry';
import { compTarget, inHubDialog, marked } from '../tours/anchors';

/** A tip that belongs to one place of the workbench, and the step of a tour that says more. */
export interface ContextualHint extends Anchor {
  /** The place of its texts in the catalogues, and of those that board windows read instead. */
  texts: string;
  armTexts?: string;
  relatedTourId: GuidedTourId;
  /**
   * Counted from 0. Where it is left out, `startMicroTour` begins at step 0.
   */
  relatedTourStartStep?: number;
  /** It speaks of a part of the hub's dialog, for which the hub as a whole cannot stand. */
  waitsForHub?: boolean;
}

/**
 * The ids are also the keys looked up in `dismissedHints`, so after a rename the dismissal under
 * the old id is no longer found. `satisfies` checks each entry but keeps the literal keys; an
 * annotation as a record of strings would widen `HintId` to `string`.
 */
const HINTS = {
  'hub-empty': {
    ...compTarget('hub.new-project', {
      targetSelector: marked('projects-hub-btn'),
      fallbackSelector: marked('hub-canvas'),
    }),
    texts: 'hubEmpty',
    relatedTourId: 'first-project',
  },
  'hub-new-project': {
    ...inHubDialog('new-project.config'),
    texts: 'hubNewProjectDesktop',
    armTexts: 'hubNewProjectArm',
    relatedTourId: 'first-project',
    relatedTourStartStep: 2,
    waitsForHub: true,
  },
  'hub-import-project': {
    ...inHubDialog('import-project.path-scan'),
    texts: 'hubImportProject',
    relatedTourId: 'import-project',
    relatedTourStartStep: 1,
    waitsForHub: true,
  },
  'workspace-first-terminal': {
    ...compTarget('terminals.new-terminal'),
    texts: 'workspaceTerminal',
    relatedTourId: 'quick-start',
  },
  'dock-run-logs-first-visit': {
    ...compTarget('dock.panel'),
    texts: 'dockRunLogsDesktop',
    armTexts: 'dockRunLogsArm',
    relatedTourId: 'first-project',
    relatedTourStartStep: 4,
  },
  'dashboard-first-visit': {
    ...compTarget('topbar.dashboard-tab'),
    texts: 'dashboardVisit',
    relatedTourId: 'quick-start',
    relatedTourStartStep: 1,
  },
  'board-doctor-first-visit': {
    ...compTarget('doctor.run-all', {
      targetSelector: marked('doctor-tab'),
      fallbackSelector: marked('hub-canvas'),
    }),
    texts: 'boardDoctorVisit',
    relatedTourId: 'first-project',
    relatedTourStartStep: 4,
  },
  'settings-first-visit': {
    ...compTarget('settings.sidebar'),
    texts: 'settingsVisit',
    relatedTourId: 'product-layout',
    relatedTourStartStep: 3,
  },
  'autopilot-first-visit': {
    ...compTarget('statusbar.autopilot-goals'),
    texts: 'autopilotVisit',
    relatedTourId: 'autopilot-guide',
  },
  'quick-actions-first-visit': {
    ...compTarget('sidebar.quick-actions', {
      targetSelector: marked('quick-actions-header'),
      fallbackSelector: marked('sidebar'),
    }),
    texts: 'quickActionsVisit',
    relatedTourId: 'quick-actions',
  },
} satisfies Record<string, ContextualHint>;

export type HintId = keyof typeof HINTS;

/**
 * The same object under the common entry type, so that optional fields such as `armTexts` can be
 * read from whichever entry an id selects.
 */
export const CONTEXTUAL_HINTS: Record<HintId, ContextualHint> = HINTS;

export function hintTexts(hint: ContextualHint, persona: WorkbenchPersona) {
  // For `kest-arm`, `hub-new-project` reads `guides.hint.hubNewProjectArm.title`.
  // `hub-import-project` has no `armTexts` and reads `guides.hint.hubImportProject.title` for
  // every persona.
  const name = (persona === 'kest-arm' && hint.armTexts) || hint.texts;
  return { title: t(`guides.hint.${name}.title`), body: t(`guides.hint.${name}.body`) };
}
