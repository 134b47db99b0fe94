/*
 * Turns the content of a quick actions file into a list that can be used as it stands. The shipped
 * JSON is first narrowed to known icons and action types and becomes the defaults. A user's file
 * then has its entries filtered and normalized one by one, gains the new-feature action if it is
 * old, and gets the default list when nothing is left.
 */
import shipped from '../quickActions.json';
import { deepClone, isPlainObject } from './plainObjects';
import type {
  JsonObject,
  JsonValue,
  QuickAction,
  QuickActionIcon,
  QuickActionsConfig,
  QuickActionType,
} from './records';

const ACTION_TYPES: readonly QuickActionType[] = [
  'workbench_new_feature',
  'workbench_deploy',
  'workbench_debug_fix',
  'workbench_doctor',
  'workbench_clean_git',
  'terminal_exec',
];

const ICONS: readonly QuickActionIcon[] = [
  'rocket',
  'bug',
  'check-circle',
  'git-pull-request',
  'git-merge',
  'git-branch',
  'trash-2',
  'cpu',
  'terminal',
];

/** What the first versions of the default "clean-git" action typed; it has its own dialog since. */
const OLD_CLEAN_GIT_COMMAND = 'git fetch --prune && git worktree list && git branch --merged';

const NEWEST_VERSION = 2;

/**
 * Computed while the module loads, so ICONS and ACTION_TYPES must stand above it; the helper
 * functions are hoisted and may follow. Cloning removes icons and accents that came out undefined.
 */
export const DEFAULT_QUICK_ACTIONS_CONFIG: QuickActionsConfig = deepClone({
  ...shipped,
  actions: shipped.actions.map((action) => ({
    ...action,
    icon: oneOf(ICONS, action.icon),
    actionType: actionType(action.actionType),
    accent: action.accent === 'primary' ? 'primary' : undefined,
  })),
});

/** The quick actions that a file's content stands for: whatever makes no sense falls back to something usable. */
export function normalizeQuickActionsConfig(root: JsonObject): QuickActionsConfig {
  const entries = Array.isArray(root.actions) ? root.actions : [];
  // Lists pass this filter too and are later read as empty entries. Numbers in fallback ids count
  // the entries that remain, not those in the file.
  const actions = entries.filter((entry) => typeof entry === 'object' && entry !== null).map(normalizeAction);

  const version = typeof root.version === 'number' ? root.version : 1;
  // A list of version 2 without new-feature is left alone, so whoever removed it there does not
  // get it back.
  if (version < NEWEST_VERSION && actions.length > 0 && !actions.some(isNewFeature)) {
    actions.unshift(...defaultActions().filter(isNewFeature));
  }
  return {
    version: Math.max(version, NEWEST_VERSION),
    description: text(root.description) ?? DEFAULT_QUICK_ACTIONS_CONFIG.description,
    actions: actions.length > 0 ? actions : defaultActions(),
  };
}

/**
 * A fresh copy for each call keeps the shared defaults out of reach of callers that change their
 * actions.
 */
const defaultActions = () => deepClone(DEFAULT_QUICK_ACTIONS_CONFIG.actions);
const isNewFeature = (action: QuickAction) => action.id === 'new-feature';

function normalizeAction(entry: JsonValue, index: number): QuickAction {
  const raw: JsonObject = isPlainObject(entry) ? entry : {};
  const label = text(raw.label);
  const labelKey = label === undefined ? text(raw.labelKey) : undefined;
  const description = text(raw.description);
  // A written label wins over labelKey, and a description over descriptionKey, so the result never
  // carries both of a pair. A blank id at index 1 becomes "action-2".
  return deepClone({
    id: text(raw.id)?.trim() || `action-${index + 1}`,
    label: label ?? (labelKey === undefined ? `Action ${index + 1}` : undefined),
    labelKey,
    description,
    descriptionKey: description === undefined ? text(raw.descriptionKey) : undefined,
    projectTypes: projectTypes(raw.projectTypes),
    actionType: isOldCleanGit(raw) ? 'workbench_clean_git' : actionType(raw.actionType),
    icon: oneOf(ICONS, raw.icon),
    accent: raw.accent === 'primary' ? 'primary' : 'default',
    shellCommand: text(raw.shellCommand),
    agentPrompt: text(raw.agentPrompt),
  });
}

function projectTypes(value: JsonValue | undefined): string[] {
  if (!Array.isArray(value) || value.length === 0) return ['all'];
  return value.filter((type) => typeof type === 'string');
}

/**
 * All three members must match exactly; a command that the user altered keeps running in the
 * terminal.
 */
function isOldCleanGit(raw: JsonObject): boolean {
  return (
    raw.id === 'clean-git' && raw.actionType === 'terminal_exec' && raw.shellCommand === OLD_CLEAN_GIT_COMMAND
  );
}

function actionType(value: unknown): QuickActionType {
  return oneOf(ACTION_TYPES, value) ?? 'terminal_exec';
}

function oneOf<T>(known: readonly T[], value: unknown): T | undefined {
  // Strict comparison lets values of unknown type in, and returning the known item gives the
  // result its narrow type.
  return known.find((item) => item === value);
}

function text(value: JsonValue | undefined): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
