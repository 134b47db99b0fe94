/*
 * Builds the catalogue of panels and components from compact rows. Each row gives ids, text stems,
 * selectors and the view to bring up; `toPanel` and `toComponent` expand it into full docs once,
 * when the module loads. Text keys are derived from the stems, and the `arm` variants are included
 * only where the English catalogue has them. Selectors and views that recur are constants, so
 * several entries share the same strings and objects.
 */
import { english } from '../language/catalogues';
import type { GuidedTourId } from '../settings/onboarding';
import type { UiComponentDoc, UiPanelDoc, UiViewSync } from './uiDocs';

/** `stem` names the texts: "guides.panel.", the stem, and ".title" or ".summary". */
interface PanelRow extends Pick<UiPanelDoc, 'id' | 'personas'> {
  /**
   * Independent of the id: the panel "agent-dashboard" has the stem "dashboard", and its title is
   * therefore at "guides.panel.dashboard.title".
   */
  stem: string;
  /**
   * Step 0 is a valid start, as for the sidebar, so a reader must not take it for a missing one.
   */
  tour: [id: GuidedTourId, startStep: number];
  /**
   * Serves as the panel's own view, and as that of its components unless `componentView` replaces
   * it.
   */
  view: UiViewSync;
  /** Where the components need less than their panel. */
  componentView?: UiViewSync;
  /**
   * Their order here is the order in which the guide lists them.
   */
  components: ComponentRow[];
}

/** `stem` names the texts: "guides.comp.", the stem, and ".title" or ".desc". */
type ComponentRow = [
  id: string,
  stem: string,
  targetSelector: string,
  fallbackSelector: string,
  more?: Pick<UiComponentDoc, 'personas' | 'enDescription' | 'commands' | 'iframeSelector'>,
];

/**
 * The name goes into the selector unescaped, so it must not contain a double quote.
 */
const marked = (name: string) => `[data-tour-target="${name}"]`;
const testId = (name: string) => `[data-testid="${name}"]`;
/**
 * For a component inside the hub page. It fills the last place of a row, or is spread into it when
 * there is more to say, while the row's target remains the hub's element in the window itself.
 */
const inHub = (name: string) => ({ iframeSelector: marked(name) });
/**
 * The default "none" is a request for no dialog, which differs from leaving `hubModal` out:
 * without it an open dialog would stay. The panels for a new and an imported project pass their
 * dialog instead, which matters because both point at the same mode switcher and submit button.
 */
const withSidebar = (
  workbenchView: UiViewSync['workbenchView'],
  hubModal: UiViewSync['hubModal'] = 'none',
) => ({
  workbenchView,
  ensureSidebar: true,
  hubModal,
});

/**
 * The target of every component that has an `iframeSelector`, and often its fallback too.
 */
const HUB = marked('hub-canvas');
const SIDEBAR = marked('sidebar');
const STAGE = marked('main-stage');
const DASHBOARD = testId('agent-dashboard');
const SETTINGS = marked('settings-workbench');
const TOP_BAR = marked('top-bar');
const VIEW_TABS = marked('view-tabs');
const STATUS_BAR = marked('status-bar');
/**
 * Two components point here, one listed under the dock and one under the status bar.
 */
const DOCK_TOGGLES = marked('statusbar-dock-toggles');

/**
 * `as const` keeps "kest-arm" a literal type; as a plain string it would not fit the list of
 * personas. It is spread into a panel or a component, or stands alone as the last place of a row.
 */
const BOARDS_ONLY = { personas: ['kest-arm'] } as const;
/**
 * The order is visible to the user: the labels are joined as listed, the panel's key before that
 * of the auxiliary bar.
 */
const DOCK_KEYS = { commands: ['workbench.action.togglePanel', 'workbench.action.toggleAuxiliaryBar'] };
const SETTINGS_KEYS = { commands: ['workbench.action.openSettings'] };
/**
 * Leaves the sidebar as it is, for components of the top bar and the status bar, which do not need
 * it, and for the dock, which adds `ensureBottomDock`.
 */
const WORKSPACE: UiViewSync = { workbenchView: 'coding-area', hubModal: 'none' };

/**
 * Panel ids and component ids must each be unique over all rows, since lookups keep one entry per
 * id. Stems may repeat: "newProjMode" serves the mode switcher of both project dialogs, and
 * "dockToggles" the switches in the dock and status bar panels. Where a shared text does not suit
 * the model in one of the places, `enDescription` replaces it there. A new stem needs its texts in
 * the English catalogue.
 */
const ROWS: PanelRow[] = [
  {
    id: 'projects-hub',
    stem: 'projectsHub',
    tour: ['first-project', 1],
    view: withSidebar('projects-hub'),
    components: [
      ['hub.new-project', 'hubNewProject', HUB, marked('projects-hub-btn'), inHub('hub-new-project-btn')],
      [
        'hub.import-project',
        'hubImportProject',
        HUB,
        marked('projects-hub-btn'),
        inHub('hub-import-project-btn'),
      ],
      ['hub.projects-grid', 'hubProjectsGrid', HUB, HUB, { iframeSelector: '#projectsGrid' }],
      ['hub.downloads-catalog', 'hubDownloads', HUB, HUB, { iframeSelector: '#btnHeroDownloads' }],
    ],
  },
  {
    id: 'hub-new-project',
    stem: 'newProject',
    tour: ['first-project', 2],
    view: withSidebar('projects-hub', 'add-project'),
    components: [
      ['new-project.mode-switcher', 'newProjMode', HUB, HUB, inHub('new-project-mode-switcher')],
      ['new-project.config', 'newProjConfig', HUB, HUB, inHub('new-project-config')],
      ['new-project.submit', 'newProjSubmit', HUB, HUB, inHub('new-project-submit-btn')],
    ],
  },
  {
    id: 'hub-import-project',
    stem: 'importProject',
    tour: ['import-project', 1],
    view: withSidebar('projects-hub', 'import-project'),
    components: [
      [
        'import-project.mode-switcher',
        'newProjMode',
        HUB,
        HUB,
        {
          ...inHub('new-project-mode-switcher'),
          enDescription:
            'Choose Create New from Configuration here to leave the import and start from a template.',
        },
      ],
      ['import-project.path-scan', 'importPathScan', HUB, HUB, inHub('import-project-path-scan')],
      ['import-project.options', 'importOptions', HUB, HUB, inHub('import-project-options')],
      ['import-project.submit', 'importSubmit', HUB, HUB, inHub('new-project-submit-btn')],
    ],
  },
  {
    id: 'sidebar',
    stem: 'sidebar',
    tour: ['quick-actions', 0],
    view: withSidebar('coding-area'),
    components: [
      ['sidebar.hub-btn', 'sidebarHub', marked('projects-hub-btn'), SIDEBAR],
      ['sidebar.projects-list', 'sidebarProjects', marked('sidebar-projects-list'), SIDEBAR],
      [
        'sidebar.quick-actions',
        'sidebarQuickActions',
        marked('quick-actions-grid'),
        marked('quick-actions-header'),
      ],
      [
        'sidebar.quick-actions-edit',
        'sidebarQuickActionsEdit',
        marked('quick-actions-edit-btn'),
        marked('quick-actions-header'),
      ],
    ],
  },
  {
    id: 'terminals',
    stem: 'terminals',
    tour: ['manage-agents', 0],
    view: withSidebar('coding-area'),
    components: [
      ['terminals.new-terminal', 'terminalsNewBtn', marked('new-terminal-btn'), TOP_BAR],
      [
        'terminals.new-session',
        'terminalsNewSession',
        marked('new-agent-session-btn'),
        marked('sidebar-projects'),
        { commands: ['workbench.action.terminal.new'] },
      ],
      [
        'terminals.layout-switcher',
        'terminalsLayout',
        marked('layout-switcher'),
        STAGE,
        { commands: ['workbench.action.splitEditor'] },
      ],
      ['terminals.stage', 'terminalsStage', STAGE, STAGE],
    ],
  },
  {
    id: 'dock',
    stem: 'dock',
    tour: ['first-project', 4],
    view: { ...WORKSPACE, ensureBottomDock: true },
    components: [
      ['dock.tabs', 'dockTabs', marked('dock-tabs'), marked('bottom-dock')],
      ['dock.panel', 'dockPanel', marked('bottom-dock'), marked('right-dock')],
      ['dock.toggles', 'dockToggles', DOCK_TOGGLES, STATUS_BAR, DOCK_KEYS],
    ],
  },
  {
    id: 'agent-dashboard',
    stem: 'dashboard',
    tour: ['quick-start', 1],
    view: withSidebar('agent-dashboard'),
    components: [
      ['dashboard.header', 'dashboardHeader', marked('dashboard-header'), DASHBOARD],
      ['dashboard.goal-bar', 'dashboardGoalBar', testId('dashboard-autopilot-goal'), DASHBOARD],
      ['dashboard.attention', 'dashboardAttention', testId('dashboard-attention'), DASHBOARD],
      ['dashboard.projects', 'dashboardProjects', marked('dashboard-projects'), DASHBOARD],
    ],
  },
  {
    id: 'board-doctor',
    ...BOARDS_ONLY,
    stem: 'doctor',
    tour: ['first-project', 4],
    view: withSidebar('board-doctor'),
    components: [
      [
        'doctor.run-all',
        'doctorRunAll',
        HUB,
        marked('doctor-tab'),
        { ...BOARDS_ONLY, iframeSelector: '#btnRunAll' },
      ],
      [
        'doctor.toolchains',
        'doctorToolchains',
        HUB,
        HUB,
        { ...BOARDS_ONLY, iframeSelector: '#btnSetupToolchain' },
      ],
    ],
  },
  {
    id: 'settings',
    stem: 'settings',
    tour: ['product-layout', 3],
    view: withSidebar('settings'),
    components: [
      ['settings.sidebar', 'settingsSidebar', marked('settings-sidebar'), SETTINGS],
      ['settings.search', 'settingsSearch', marked('settings-search'), marked('settings-sidebar')],
      ['settings.mode-toggle', 'settingsModeToggle', marked('settings-mode-toggle'), SETTINGS, SETTINGS_KEYS],
      ['settings.workbench', 'settingsContent', marked('settings-content'), SETTINGS],
    ],
  },
  {
    id: 'top-bar',
    stem: 'topBar',
    tour: ['product-layout', 0],
    view: withSidebar('coding-area'),
    componentView: WORKSPACE,
    components: [
      ['topbar.persona-menu', 'topbarPersonaMenu', marked('persona-menu'), TOP_BAR],
      ['topbar.sidebar-toggle', 'topbarSidebarToggle', marked('sidebar-toggle-btn'), TOP_BAR],
      ['topbar.project-target', 'topbarProjectTarget', marked('project-target-selector'), TOP_BAR],
      ['topbar.view-tabs', 'topbarViewTabs', VIEW_TABS, TOP_BAR],
      ['topbar.projects-hub-tab', 'topbarProjectsHubTab', marked('topbar-projects-hub-tab'), VIEW_TABS],
      ['topbar.workspace-tab', 'topbarWorkspaceTab', marked('workspace-tab'), VIEW_TABS],
      ['topbar.dashboard-tab', 'topbarDashboardTab', marked('dashboard-tab'), VIEW_TABS],
      ['topbar.doctor-tab', 'topbarDoctorTab', marked('doctor-tab'), VIEW_TABS, BOARDS_ONLY],
      ['topbar.alerts', 'topbarAlerts', marked('alerts-drawer-btn'), TOP_BAR],
      ['topbar.guides', 'topbarGuides', testId('topbar-guides-btn'), TOP_BAR],
      ['topbar.settings', 'topbarSettings', marked('topbar-settings-btn'), TOP_BAR, SETTINGS_KEYS],
    ],
  },
  {
    id: 'status-bar',
    stem: 'statusBar',
    tour: ['autopilot-guide', 0],
    view: withSidebar('coding-area'),
    componentView: WORKSPACE,
    components: [
      ['statusbar.autopilot-goals', 'statusbarAutopilot', testId('autopilot-goals-btn'), STATUS_BAR],
      ['statusbar.llm-tier', 'statusbarLlm', marked('statusbar-llm-btn'), STATUS_BAR],
      [
        'statusbar.docks',
        'dockToggles',
        DOCK_TOGGLES,
        STATUS_BAR,
        {
          ...DOCK_KEYS,
          enDescription:
            'One switch in the status bar for the terminals and one for each dock panel; each shows or hides its panel.',
        },
      ],
      ['statusbar.bar', 'statusbarFull', STATUS_BAR, STATUS_BAR],
    ],
  },
];

/** What is where in a workbench window. */
export const UI_PANEL_DOCS: readonly UiPanelDoc[] = ROWS.map(toPanel);

/**
 * `componentView` defaults to `view`, which works only because `view` stands before it in the
 * pattern. This function and the two below must stay function declarations: `ROWS.map` above runs
 * while the module loads, when a `const` down here would not be set yet.
 */
function toPanel({ id, personas, stem, tour, view, componentView = view, components }: PanelRow): UiPanelDoc {
  // The title and summary keys are taken on trust from the stem; only the `arm` keys are checked,
  // because only they are optional.
  const name = `guides.panel.${stem}`;
  return {
    id,
    personas,
    titleKey: `${name}.title`,
    armTitleKey: ifWritten(`${name}.armTitle`),
    summaryKey: `${name}.summary`,
    armSummaryKey: ifWritten(`${name}.armSummary`),
    relatedTourId: tour[0],
    relatedTourStartStep: tour[1],
    defaultSyncView: view,
    components: components.map((row) => toComponent(row, id, componentView)),
  };
}

/**
 * A panel's personas are not handed down, so components of a panel for boards name them again.
 * That keeps them hidden even where only the component's own list is looked at.
 */
function toComponent(row: ComponentRow, panelId: string, syncView: UiViewSync): UiComponentDoc {
  // Four of the places are plain strings, so the compiler does not notice when the target and the
  // fallback are swapped.
  const [id, stem, targetSelector, fallbackSelector, more] = row;
  // For "dock.toggles" the stem "dockToggles" gives "guides.comp.dockToggles.title" and, unlike a
  // panel's summary, a text key ending in ".desc".
  const name = `guides.comp.${stem}`;
  return {
    id,
    panelId,
    titleKey: `${name}.title`,
    armTitleKey: ifWritten(`${name}.armTitle`),
    descriptionKey: `${name}.desc`,
    armDescriptionKey: ifWritten(`${name}.armDesc`),
    targetSelector,
    fallbackSelector,
    syncView,
    ...more,
  };
}

/**
 * Undefined makes `textKeysOf` fall back to the common text. Returning the key regardless would
 * give board windows a key without a text. Only the English catalogue decides, whatever language
 * is in use.
 */
function ifWritten(key: string): string | undefined {
  return Object.hasOwn(english.messages, key) ? key : undefined;
}
