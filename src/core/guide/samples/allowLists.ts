/*
 * Reduces audit entries and the current context to values found in fixed lists before they go into
 * the prompt for suggestions. An entry's action picks a rule in ACTIONS, the rule's list decides
 * whether the target may be named, and view and status are checked against lists of their own. A
 * value that is not listed becomes undefined, while an entry with an unknown action, or without a
 * target it needs, is dropped whole. Panels, tours and most control ids are derived from the
 * interface's own definitions, so additions there are allowed here without an edit.
 */
import type { OperationAuditEntry } from '../../../shared/audit';
import type { GuideContext } from '../../../shared/guide/chat';
import { UI_PANEL_DOCS } from '../../../shared/guide/uiPanels';
import { ALL_GUIDED_TOUR_IDS } from '../../../shared/settings/onboarding';
import type { AgentType, EachOnce } from '../../../shared/terminals/records';

// Suggestions are fetched without being asked for. So the model hears only words of Pelm's own, none of the user's.

const MAX_ENTRIES = 15;

const ALLOWED_SAMPLE_VIEWS = [
  'coding-area',
  'projects-hub',
  'board-doctor',
  'agent-dashboard',
  'settings',
  'workspace',
  'hub',
];
const ALLOWED_SAMPLE_PANELS = UI_PANEL_DOCS.map(({ id }) => id);
const ALLOWED_SAMPLE_TOURS = ALL_GUIDED_TOUR_IDS;
const ALLOWED_SAMPLE_PROJECT_TYPES = ['desktop-app', 'backend-service', 'arm-embedded-app', 'bsp-driver-dts'];
const ALLOWED_SAMPLE_DIALOGS = [
  'initial-setup',
  'guided-tours',
  'autopilot',
  'alerts-drawer',
  'new-session',
  'new-terminal-menu',
  'new-feature',
  'about',
  'provider-settings',
  'project-hub-add-project',
  'project-hub-import-project',
  'project-hub-new',
  'project-hub-import',
  'project-hub-manage',
];
const ALLOWED_SAMPLE_HUB_MODALS = [
  'add-project',
  'import-project',
  'new',
  'import',
  'manage',
  'closed',
  'none',
];
const ALLOWED_SAMPLE_DOCKS = ['sidebar', 'bottom-dock', 'right-dock'];
/**
 * Checked against AgentType at compile time, yet typed as plain strings so that it can be searched
 * for any string.
 */
const ALLOWED_SAMPLE_AGENTS: readonly string[] = [
  'pi',
  'claude',
  'codex',
  'agy',
  'shell',
] satisfies EachOnce<AgentType>;
const ALLOWED_SAMPLE_SETTINGS_ROOTS = [
  'agent',
  'models',
  'workbench',
  'notifications',
  'experimental',
  'terminal',
  'keybindings',
  'language',
];
const ALLOWED_SAMPLE_STATUSES = ['ok', 'error', 'info'];

/** Opening the guide says nothing of what the user needs help with. */
const GUIDE_SELF_AUDIT_TARGETS = [
  'pelm-guide',
  'topbar-guides-btn',
  'statusbar-guides-btn',
  'app-menu-guides-btn',
  'guide-open-tours-btn',
];

/**
 * Control ids come from several sources. A documented selector such as [data-testid="x"] yields
 * "x", and one without either attribute yields nothing. Four control names times five agents give
 * ids like "new-session-agent-claude", and the autopilot levels run from 0 to 3. The filter comes
 * last, so it also removes the guide's own controls that the panel docs brought in.
 */
const ALLOWED_SAMPLE_CONTROL_TARGETS = [
  'panel-overview-popover',
  'panel-overview-ask-guide-btn',
  'new-session-submit-btn',
  'new-session-cancel-btn',
  'autopilot-start-goal-btn',
  ...UI_PANEL_DOCS.flatMap(({ components }) => components)
    .flatMap(({ targetSelector, fallbackSelector }) => [targetSelector, fallbackSelector])
    .flatMap((selector) => /\[data-(?:tour-target|testid)="([^"]+)"\]/.exec(selector)?.[1] ?? []),
  ...ALLOWED_SAMPLE_PANELS.map((panel) => `panel-guide-${panel}`),
  ...[
    'new-session-agent',
    'onboarding-agent-card',
    'onboarding-select-agent',
    'onboarding-install-agent',
  ].flatMap((control) => ALLOWED_SAMPLE_AGENTS.map((agent) => `${control}-${agent}`)),
  ...ALLOWED_SAMPLE_TOURS.map((tour) => `guide-nav-${tour}`),
  ...[0, 1, 2, 3].map((level) => `autopilot-level-${level}`),
].filter((id) => !GUIDE_SELF_AUDIT_TARGETS.includes(id) && !id.startsWith('guide-chat-'));

/** The actions that may be told, and their targets. Some say nothing without one. */
const ACTIONS: { names: string[]; targets: readonly string[]; needsTarget?: true }[] = [
  { names: ['view.init', 'view.switch'], targets: ALLOWED_SAMPLE_VIEWS },
  { names: ['hub-modal.open', 'hub-modal.close'], targets: ALLOWED_SAMPLE_HUB_MODALS },
  { names: ['dock.toggle'], targets: ALLOWED_SAMPLE_DOCKS },
  { names: ['dialog.open', 'dialog.close'], targets: ALLOWED_SAMPLE_DIALOGS, needsTarget: true },
  { names: ['panel-overview.open'], targets: ALLOWED_SAMPLE_PANELS },
  {
    names: ['terminal.create', 'new-session.select-agent', 'env.install-agent'],
    targets: ALLOWED_SAMPLE_AGENTS,
  },
  {
    names: ['terminal.close', 'new-session.select-worktree', 'autopilot.start-goal', 'autopilot.stop-goal'],
    targets: [],
  },
  { names: ['settings.update'], targets: ALLOWED_SAMPLE_SETTINGS_ROOTS },
  { names: ['control.click'], targets: ALLOWED_SAMPLE_CONTROL_TARGETS, needsTarget: true },
];

/**
 * Only category and action are certain to be there. A missing optional field may mean that the
 * value was absent or that it was not on its list.
 */
export interface SanitizedAuditEntry {
  category: string;
  action: string;
  targetId?: string;
  view?: string;
  status?: string;
}

/**
 * Expects the oldest entry first. Dropped entries go before the cut, so the 15 kept are the newest
 * that may be told: of 40 entries with 10 allowed, all 10 remain.
 */
export function sanitizeAuditEntriesForSamples(
  entries: readonly OperationAuditEntry[],
): SanitizedAuditEntry[] {
  return entries.flatMap(sanitizeEntry).slice(-MAX_ENTRIES);
}

/**
 * Names its five fields one by one, so a field added to GuideContext stays out of the prompt until
 * it is added here with a list.
 */
export function sanitizeContextForSamples(context: GuideContext): GuideContext {
  return {
    view: ifListed(ALLOWED_SAMPLE_VIEWS, context.view),
    panelId: ifListed(ALLOWED_SAMPLE_PANELS, context.panelId),
    dialog: ifListed(ALLOWED_SAMPLE_DIALOGS, context.dialog),
    tourId: ifListed(ALLOWED_SAMPLE_TOURS, context.tourId),
    projectType: ifListed(ALLOWED_SAMPLE_PROJECT_TYPES, context.projectType),
  };
}

function sanitizeEntry(entry: OperationAuditEntry): SanitizedAuditEntry[] {
  const { category, action } = entry;
  const rule = ACTIONS.find(({ names }) => names.includes(action));
  // An action must be named in ACTIONS to be told at all, so a new kind of action is left out by
  // default.
  if (!rule) return [];
  // A settings path is cut to its root, so 'terminal.font.size' is told as 'terminal' and the rest
  // of the path is not. An empty target list, as for 'terminal.close', means that the action is
  // told but its target never is.
  const targetId = ifListed(
    rule.targets,
    action === 'settings.update' ? entry.targetId?.split('.')[0] : entry.targetId,
  );
  // A click on an unnamed control tells the model nothing, whereas 'dock.toggle' still says
  // something without its target.
  if (rule.needsTarget && !targetId) return [];
  const view = ifListed(ALLOWED_SAMPLE_VIEWS, entry.view);
  return [{ category, action, targetId, view, status: ifListed(ALLOWED_SAMPLE_STATUSES, entry.status) }];
}

/**
 * The match is exact, with no trimming or change of case. What comes back is the list's own entry.
 */
function ifListed(list: readonly string[], value: string | undefined): string | undefined {
  return list.find((allowed) => allowed === value);
}
