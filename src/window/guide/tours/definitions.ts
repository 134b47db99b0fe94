/*
 * Holds the tours as tables of rows and turns a table into a definition with ids and text keys. A
 * row joins the place to point at, the view that must be shown for it and the ways it moves on.
 * TourRun asks for a definition once, applies each step's syncView as it shows the step, and
 * follows its advanceOnHubModal; the modal reads the remaining flags.
 */
import type { UiViewSync } from '../../../shared/guide/uiDocs';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { GuidedTourId } from '../../../shared/settings/onboarding';
import type { HubModalState } from '../../hub/hubLink';
import type { Anchor } from '../pointing/geometry';
import { compTarget, inHubDialog, marked } from './anchors';
import type { TourDeepLinkAction } from './deepLinks';

export interface GuidedTourDefinition {
  id: GuidedTourId;
  titleKey: string;
  subtitleKey: string;
  steps: GuidedTourStep[];
}

/**
 * A row with its generated names. The tables hold only rows, so ids and text keys are not written
 * by hand.
 */
export interface GuidedTourStep extends StepRow {
  id: string;
  titleKey: string;
  bodyKey: string;
}

interface StepRow extends Anchor {
  syncView: UiViewSync;
  /** A click on the control goes on to the next step. */
  interactiveAction?: boolean;
  /** The step asks to fill in or send a form, so that stays in reach. */
  isForm?: boolean;
  /** The step is done when the hub's dialog comes into this mode. */
  advanceOnHubModal?: HubModalState['mode'];
  /** Leaves the tour for a place in the workbench. */
  cta?: { labelKey: string; action: TourDeepLinkAction };
}

export function getGuidedTourDefinition(id: GuidedTourId, persona: WorkbenchPersona): GuidedTourDefinition {
  // Only 'first-project' looks at the persona; the other tours are the same in every window.
  const { name, group, rows } = id === 'first-project' ? FIRST_PROJECT[persona] : OTHER_TOURS[id];
  // Numbers come from the position: the first row of the kest-arm table becomes 'first-arm-1' with
  // the title key 'guides.step.firstArm.s1.title'. Inserting or moving a row therefore renumbers
  // the texts of those after it. Each call builds new step objects, so steps of two definitions
  // are not identical.
  const steps = rows.map((row, index) => ({
    ...row,
    id: `${name}-${index + 1}`,
    titleKey: `guides.step.${group}.s${index + 1}.title`,
    bodyKey: `guides.step.${group}.s${index + 1}.body`,
  }));
  return { id, titleKey: `guides.tour.${id}.title`, subtitleKey: `guides.tour.${id}.subtitle`, steps };
}

/** The first project differs by persona, so each has its own mark. */
export function tourPersistenceKey(id: GuidedTourId, persona: WorkbenchPersona): string {
  // On kest-arm this gives 'first-project:kest-arm', so finishing there leaves the kest-desktop
  // tour unseen. The key is looked up in seenTours, so changing its form would make finished tours
  // count as new.
  return id === 'first-project' ? `${id}:${persona}` : id;
}

/** `name` begins the ids of the steps, `group` is the place of their texts. */
interface TourTable {
  name: string;
  group: string;
  rows: StepRow[];
}

const WORKSPACE: UiViewSync = { workbenchView: 'coding-area', ensureSidebar: true };
/**
 * Names the hub's dialog as 'none', where WORKSPACE leaves it unmentioned.
 */
const WORKSPACE_ALONE: UiViewSync = { ...WORKSPACE, hubModal: 'none' };
const HUB: UiViewSync = { workbenchView: 'projects-hub', ensureSidebar: true, hubModal: 'none' };
/**
 * These values are views to ask for, and differ from the modes the hub reports: a step that waits
 * for this dialog names 'new', not 'add-project'.
 */
const NEW_PROJECT: UiViewSync = { ...HUB, hubModal: 'add-project' };
const IMPORT: UiViewSync = { ...HUB, hubModal: 'import-project' };

/**
 * A string is looked up in the catalogue, while an anchor object is taken as it is. `more` is
 * spread last, so it can also replace selectors or the view.
 */
const step = (anchor: string | Anchor, syncView: UiViewSync, more?: Partial<StepRow>): StepRow => ({
  ...(typeof anchor === 'string' ? compTarget(anchor) : anchor),
  syncView,
  ...more,
});
const CLICK = { interactiveAction: true };
const FORM = { isForm: true };
const leadsTo = (action: TourDeepLinkAction, label: string) => ({
  cta: { action, labelKey: `guides.cta.${label}` },
});

/**
 * The first step goes on by a click in the window, the second when the hub's dialog reaches 'new',
 * the third by Next. The fourth waits for 'closed' and looks at the mode alone, so cancelling the
 * dialog moves on just as sending the form does.
 */
const CREATE_PROJECT = [
  step('sidebar.hub-btn', WORKSPACE_ALONE, CLICK),
  step('hub.new-project', HUB, { ...CLICK, advanceOnHubModal: 'new' }),
  step(inHubDialog('new-project.config'), NEW_PROJECT, FORM),
  step(inHubDialog('new-project.submit'), NEW_PROJECT, { ...FORM, advanceOnHubModal: 'closed' }),
];

/**
 * Each persona adds one closing row to the shared four, which makes five steps.
 */
const FIRST_PROJECT: Record<WorkbenchPersona, TourTable> = {
  'kest-desktop': {
    name: 'first-desktop',
    group: 'firstDesktop',
    rows: [
      ...CREATE_PROJECT,
      step(
        'dock.toggles',
        { ...WORKSPACE_ALONE, ensureBottomDock: true },
        leadsTo('open-new-project', 'openNewProject'),
      ),
    ],
  },
  'kest-arm': {
    name: 'first-arm',
    group: 'firstArm',
    rows: [
      ...CREATE_PROJECT,
      step(
        'topbar.doctor-tab',
        { ...HUB, workbenchView: 'board-doctor' },
        leadsTo('open-board-doctor', 'openBoardDoctor'),
      ),
    ],
  },
};

/**
 * The Record type demands a table for each remaining tour id, so an id added to GuidedTourId does
 * not compile until it has one here.
 */
const OTHER_TOURS: Record<Exclude<GuidedTourId, 'first-project'>, TourTable> = {
  'import-project': {
    name: 'import',
    group: 'import',
    rows: [
      step('hub.import-project', HUB, { ...CLICK, advanceOnHubModal: 'import' }),
      step(inHubDialog('import-project.path-scan'), IMPORT, FORM),
      step(inHubDialog('import-project.options'), IMPORT, FORM),
      step('topbar.project-target', WORKSPACE_ALONE),
      step('sidebar.projects-list', WORKSPACE_ALONE, leadsTo('open-import-project', 'importProject')),
    ],
  },
  'quick-start': {
    name: 'quick-start',
    group: 'quickStart',
    rows: [
      step('terminals.new-terminal', WORKSPACE),
      step('topbar.dashboard-tab', WORKSPACE, CLICK),
      step(
        'topbar.alerts',
        { ...WORKSPACE, workbenchView: 'agent-dashboard' },
        leadsTo('open-new-session', 'openNewSession'),
      ),
    ],
  },
  'autopilot-guide': {
    name: 'autopilot',
    group: 'autopilot',
    rows: [
      step('statusbar.autopilot-goals', WORKSPACE),
      step('topbar.alerts', WORKSPACE),
      step('statusbar.llm-tier', WORKSPACE, leadsTo('open-autopilot', 'openAutopilot')),
    ],
  },
  'manage-agents': {
    name: 'manage-agents',
    group: 'manageAgents',
    rows: [
      step('terminals.layout-switcher', WORKSPACE, CLICK),
      step('terminals.new-session', WORKSPACE),
      step('sidebar.projects-list', WORKSPACE, leadsTo('open-dashboard', 'openDashboard')),
    ],
  },
  'quick-actions': {
    name: 'quick-actions',
    group: 'quickActions',
    rows: [
      step('sidebar.quick-actions', WORKSPACE),
      step('sidebar.quick-actions-edit', WORKSPACE, leadsTo('open-quick-actions', 'openQuickActions')),
    ],
  },
  'product-layout': {
    name: 'layout',
    group: 'layout',
    rows: [
      step({ targetSelector: marked('top-bar') }, WORKSPACE),
      step({ targetSelector: marked('sidebar') }, WORKSPACE),
      step('terminals.stage', { ...WORKSPACE, ensureBottomDock: true }),
      step('statusbar.bar', WORKSPACE, leadsTo('open-settings', 'openSettings')),
    ],
  },
};
