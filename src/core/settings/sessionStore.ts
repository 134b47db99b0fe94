import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type LlmConfig, readLlmConfig } from '../../shared/agents/modelTiers';
import type { Environment } from '../../shared/environment';
import { t } from '../../shared/language';
import { normalizeWorkbenchPersona, type WorkbenchPersona } from '../../shared/persona';
import { DEFAULT_SETTINGS_JSON } from '../../shared/settings/defaults';
import { settingAt } from '../../shared/settings/keyPaths';
import { patchOnboardingState, readOnboardingState, withoutTours } from '../../shared/settings/onboarding';
import { deepClone, isPlainObject } from '../../shared/settings/plainObjects';
import type {
  JsonValue,
  OnboardingState,
  QuickActionsSnapshot,
  QuickActionsWriteResult,
  Settings,
  SettingsPreviewResult,
  SettingsSnapshot,
  SettingsWriteResult,
} from '../../shared/settings/records';
import {
  GOAL_MAX_CHARS,
  type WorkspaceSaveOptions,
  type WorkspaceSession,
  type WorkspaceState,
} from '../../shared/workspace';
import { FileProblems } from '../files/fileProblems';
import { KeyValueFile } from '../files/keyValueFile';
import { QuickActionsFile, resolveQuickActionsPath } from './quickActionsFile';
import { repairWorkspaces } from './repairWorkspaces';
import { SettingsFile, withLlmConfig } from './settingsFile';
import { WorkspaceRecords } from './workspaceRecords';
import { type AlertSwitches, Workspaces } from './workspaces';

export interface SessionStorePlace {
  userDataDir: string;
  /** Folder of the running program, given only when it runs from a source tree. */
  sourceProgramDir?: string;
  environment?: Environment;
}

/**
 * The front of everything that the workbench remembers: settings, the workspace of each persona, quick actions
 * and what a user has seen. It answers rather than throws; only `load` fails while the workspace file cannot be
 * read, so that no window starts empty and saves that.
 */
export class SessionStore {
  /** What the windows are to say about the files. */
  readonly problems = new FileProblems();
  readonly #file: KeyValueFile;
  readonly #records: WorkspaceRecords;
  readonly #workspaces: Workspaces;
  readonly #settings: SettingsFile;
  readonly #quickActions: QuickActionsFile;

  /** What the user is to be told once notifications can be shown. */
  notice: { title: string; body: string } | undefined;

  // The order matters: a new settings file takes its model tiers from the workspace file.
  constructor(place: SessionStorePlace) {
    this.#file = new KeyValueFile(join(place.userDataDir, 'coding-area-workspace.json'), {
      setAside: (path, error) => this.#workspaceSetAside(path, error),
      repair: repairWorkspaces,
      repaired: (path) => this.problems.note('workspaceRepaired', path),
      writeFailed: (error) => {
        complain('Failed to save workspace state', error);
        this.problems.note('workspaceUnsaved', this.#file.path, error);
      },
      wrote: () => this.problems.clear('workspaceUnsaved'),
    });
    this.#records = new WorkspaceRecords(this.#file);
    this.#workspaces = new Workspaces(this.#records, () => alertSwitches(this.#settings.cachedSettings));
    orElse(undefined, () => this.#records.migrateLegacyPersonaKeys());
    this.#quickActions = new QuickActionsFile(resolveQuickActionsPath(place), this.problems);
    this.#settings = new SettingsFile(
      join(place.userDataDir, 'settings.json'),
      () => this.#firstSettings(),
      this.problems,
    );
  }

  /** Resolves when all changes are on disk, with false when that failed. */
  written(): Promise<boolean> {
    return this.#file.written().then(
      () => true,
      () => false,
    );
  }

  /** Quitting waits for it: an older version, which may be started next, reads only the one file. */
  async writtenWhole(): Promise<void> {
    await this.#file.writtenWhole().catch(() => {});
  }

  // Settings

  getSettingsPath(): string {
    return this.#settings.path;
  }

  /** Reads the file: not for every chunk of output. */
  getSettings(): Settings {
    return this.#settings.snapshot().settings;
  }

  getSettingsSnapshot(): SettingsSnapshot {
    return this.#settings.snapshot();
  }

  previewUpdateSettingByPath(keyPath: string[], value: JsonValue): SettingsPreviewResult {
    return this.#settings.previewUpdate(keyPath, value);
  }

  updateSettingByPath(keyPath: string[], value: JsonValue): SettingsWriteResult {
    return this.#settings.update(keyPath, value);
  }

  /** Without a key path the whole file goes back to its defaults. */
  resetSettingByPath(keyPath?: string[]): SettingsWriteResult {
    return this.#settings.reset(keyPath);
  }

  previewRawSettingsJson(rawText: string): SettingsPreviewResult {
    return this.#settings.previewRaw(rawText);
  }

  saveRawSettingsJson(rawText: string): SettingsWriteResult {
    return this.#settings.saveRaw(rawText);
  }

  loadLlmConfig(): LlmConfig {
    return this.#settings.loadLlmConfig();
  }

  saveLlmConfig(config: LlmConfig): boolean {
    return attempt('Failed to save LLM config', () => {
      this.#settings.saveLlmConfig(config);
      this.#file.set('llmConfig', deepClone(config));
    });
  }

  // Workspaces

  /** Throws while the workspace file exists and cannot be read. */
  load(persona?: WorkbenchPersona): WorkspaceState | null {
    try {
      return this.#workspaces.load(persona);
    } catch (error) {
      complain('Failed to load workspace state', error);
      throw error;
    }
  }

  /** The new state holds at once; the answer comes when it is on disk. */
  async save(
    state: WorkspaceState,
    persona?: WorkbenchPersona,
    options?: WorkspaceSaveOptions,
  ): Promise<boolean> {
    const saved = attempt('Failed to save workspace state', () => {
      if (options?.keepsCopy && existsSync(this.#file.path)) this.#file.copyAside('discarded');
      this.#workspaces.save(state, persona, options);
    });
    return saved && this.written();
  }

  findSessionPersona(sessionId: string): WorkbenchPersona | undefined {
    return orElse(undefined, () => this.#workspaces.findSessionPersona(sessionId));
  }

  /** The stored sessions themselves: not to be changed. */
  getScopedSessions(persona: WorkbenchPersona): WorkspaceSession[] {
    return orElse([], () => this.#workspaces.sessionsOf(persona));
  }

  /** What each terminal had printed when it was last saved, by session id. */
  storedTexts(): ReadonlyMap<string, string> {
    return orElse<ReadonlyMap<string, string>>(new Map(), () => this.#workspaces.storedTexts());
  }

  /** The sessions that were moved to this persona since the last call. */
  drainNotifiableCompanionSessions(persona: WorkbenchPersona): WorkspaceSession[] {
    return this.#workspaces.takeMovedSessions(persona);
  }

  acknowledgeSessionClosed(sessionId?: string): void {
    if (sessionId) this.#workspaces.sessionClosed(sessionId);
  }

  clearRecentlyClosed(sessionId?: string): void {
    if (sessionId) this.#workspaces.recentlyClosedIds.delete(sessionId);
  }

  isSessionRecentlyClosed(sessionId: string): boolean {
    return this.#workspaces.recentlyClosedIds.has(sessionId);
  }

  getLastActivePersona(): WorkbenchPersona | undefined {
    return orElse(undefined, () => this.#records.lastActivePersona);
  }

  setLastActivePersona(persona: string): void {
    orElse(undefined, () => {
      this.#records.lastActivePersona = normalizeWorkbenchPersona(persona);
    });
  }

  // Autopilot goals and switches

  getGlobalAutopilotGoal(): string {
    return orElse('', () => this.#workspaces.globalGoal);
  }

  setGlobalAutopilotGoal(goal: string): boolean {
    if (!isGoal(goal)) return false;
    return attempt('Failed to save global autopilot goal', () => {
      this.#workspaces.globalGoal = goal;
    });
  }

  setSessionAutopilotEnabled(sessionId: string, enabled: boolean): boolean {
    if (!sessionId || typeof enabled !== 'boolean') return false;
    return attempt('Failed to save session autopilot enabled state', () =>
      this.#workspaces.setSessionEnabled(sessionId, enabled),
    );
  }

  setSessionAutopilotGoal(sessionId: string, goal: string): boolean {
    if (!sessionId || !isGoal(goal)) return false;
    return attempt('Failed to save session autopilot goal', () =>
      this.#workspaces.setSessionGoal(sessionId, goal),
    );
  }

  getAllSessionAutopilotGoals(): Record<string, string> {
    const stored = orElse({}, () => this.#workspaces.storedSessionGoals());
    return { ...stored, ...this.#workspaces.chosenSessionGoals };
  }

  // Quick actions

  getQuickActionsPath(): string {
    return this.#quickActions.path;
  }

  getQuickActionsSnapshot(): QuickActionsSnapshot {
    return this.#quickActions.snapshot();
  }

  saveRawQuickActionsJson(rawText: string): QuickActionsWriteResult {
    return this.#quickActions.saveRaw(rawText);
  }

  resetQuickActionsJson(): QuickActionsWriteResult {
    return this.#quickActions.reset();
  }

  // Onboarding

  getOnboardingState(): OnboardingState {
    return orElse(readOnboardingState(undefined), () =>
      readOnboardingState(this.#file.get('onboardingState')),
    );
  }

  updateOnboardingState(patch: Partial<OnboardingState>): OnboardingState {
    return this.#storeOnboarding(patchOnboardingState(this.getOnboardingState(), patch));
  }

  markTourSeen(tourKey: string): OnboardingState {
    const key = String(tourKey ?? '').trim();
    return key ? this.updateOnboardingState({ seenTours: { [key]: Date.now() } }) : this.getOnboardingState();
  }

  /** Any scope but "all" lets only the tours and hints begin again. */
  resetOnboardingState(scope = 'tours'): OnboardingState {
    const state = scope === 'all' ? readOnboardingState(undefined) : withoutTours(this.getOnboardingState());
    return this.#storeOnboarding(state);
  }

  #storeOnboarding(state: OnboardingState): OnboardingState {
    attempt('Failed to persist onboardingState', () => this.#file.set('onboardingState', state));
    return this.getOnboardingState();
  }

  /** Model tiers were kept in the workspace file before there was a settings file. */
  #firstSettings(): Settings {
    const stored = this.#file.get('llmConfig');
    const former = isPlainObject(stored) ? stored : {};
    return withLlmConfig(DEFAULT_SETTINGS_JSON, readLlmConfig(former.defaultTier, former.modelProfiles));
  }

  #workspaceSetAside(path: string, error: unknown): void {
    complain(`The workspace file was not readable and is kept as ${path}`, error);
    this.problems.note('workspaceSetAside', path, error);
    this.notice = { title: t('workspace.setAside.title'), body: t('workspace.setAside.body', { path }) };
  }
}

function alertSwitches(settings: Settings): AlertSwitches {
  const sound = settingAt(settings, 'notifications', 'sound_enabled');
  const desktop = settingAt(settings, 'notifications', 'desktop_enabled');
  return {
    sound: typeof sound === 'boolean' ? sound : undefined,
    desktop: typeof desktop === 'boolean' ? desktop : undefined,
  };
}

function isGoal(goal: unknown): boolean {
  return typeof goal === 'string' && goal.length <= GOAL_MAX_CHARS;
}

function attempt(complaint: string, work: () => void): boolean {
  try {
    work();
    return true;
  } catch (error) {
    complain(complaint, error);
    return false;
  }
}

function orElse<T>(fallback: T, work: () => T): T {
  try {
    return work();
  } catch {
    return fallback;
  }
}

function complain(what: string, error: unknown): void {
  console.error(`[SessionStore] ${what}:`, error);
}
