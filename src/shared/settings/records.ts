/**
 * Gives the shapes in which settings, quick actions and onboarding state are held and passed on.
 * Snapshots keep a file's path and raw text beside what was read from it. Types vanish at run
 * time, so file content has to go through functions such as normalizeQuickActionsConfig or
 * readOnboardingState before it can be relied on to fit.
 */
export type JsonValue = null | boolean | number | string | JsonValue[] | { [key: string]: JsonValue };
export type JsonObject = { [key: string]: JsonValue };

/** The merged settings: the user's file laid over the defaults. Sections may hold what the user wrote. */
export type Settings = JsonObject;

export interface SettingsSnapshot {
  path: string;
  settings: Settings;
  rawText: string;
}

/**
 * Test ok first; it decides whether settings or error is present.
 */
export type SettingsPreviewResult = { ok: true; settings: Settings } | { ok: false; error: string };
/** `keptAs` is the copy that a sweeping reset has made of the file. */
export type SettingsWriteResult =
  { ok: true; snapshot: SettingsSnapshot; keptAs?: string } | { ok: false; error: string };

export type QuickActionType =
  | 'workbench_new_feature'
  | 'workbench_deploy'
  | 'workbench_debug_fix'
  | 'workbench_doctor'
  | 'workbench_clean_git'
  | 'terminal_exec';

export type QuickActionIcon =
  | 'rocket'
  | 'bug'
  | 'check-circle'
  | 'git-pull-request'
  | 'git-merge'
  | 'git-branch'
  | 'trash-2'
  | 'cpu'
  | 'terminal';

/**
 * normalizeQuickActionsConfig sets either label or labelKey for an entry it reads, never both. Its
 * projectTypes is ['all'] when none were written, yet may be empty.
 */
export interface QuickAction {
  id: string;
  label?: string;
  labelKey?: string;
  description?: string;
  descriptionKey?: string;
  projectTypes: string[];
  actionType: QuickActionType;
  icon?: QuickActionIcon;
  accent?: 'primary' | 'default';
  shellCommand?: string;
  agentPrompt?: string;
}

export interface QuickActionsConfig {
  version: number;
  description: string;
  actions: QuickAction[];
}

export interface QuickActionsSnapshot {
  path: string;
  config: QuickActionsConfig;
  rawText: string;
}

export type QuickActionsWriteResult =
  { ok: true; snapshot: QuickActionsSnapshot } | { ok: false; error: string };

/**
 * As read by readOnboardingState, the optional members are missing rather than null, and both
 * dismissal flags are either true or absent.
 */
export interface OnboardingState {
  version: 1;
  providerVerifiedAt?: number;
  providerVerifiedKey?: string;
  environmentCompletedAt?: number;
  preferredAgent?: string;
  initialFlowCompletedAt?: number;
  seenTours: Record<string, number>;
  dismissedHints: Record<string, number>;
  contextualHintsEnabled: boolean;
  toursDismissed?: boolean;
  checklistDismissed?: boolean;
}

export type OnboardingResetScope = 'tours' | 'all';
