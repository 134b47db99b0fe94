import { atom } from 'jotai';
import { isModelTier, type ModelTier, readLlmConfig } from '../../shared/agents/modelTiers';
import { AGENT_PROFILES } from '../../shared/agents/profiles';
import type { ProviderStatus } from '../../shared/agents/providerStatus';
import type { SettingsAnswer } from '../../shared/contract/records';
import { DEFAULT_SETTINGS_JSON } from '../../shared/settings/defaults';
import { withSettingAt } from '../../shared/settings/keyPaths';
import { isPlainObject } from '../../shared/settings/plainObjects';
import type {
  JsonObject,
  JsonValue,
  QuickActionsSnapshot,
  Settings,
  SettingsSnapshot,
} from '../../shared/settings/records';
import type { AgentType } from '../../shared/terminals/records';
import { Turns } from '../../shared/turns';
import { desktopNotifyEnabledAtom, soundEnabledAtom } from './cells';
import type { WindowContext } from './context';

export const settingsSnapshotAtom = atom<SettingsSnapshot | null>(null);
export const settingsAtom = atom((get): Settings => get(settingsSnapshotAtom)?.settings ?? {});
export const quickActionsAtom = atom<QuickActionsSnapshot | null>(null);
/** The language models that the application's own work uses; null until the core has told. */
export const providerStatusAtom = atom<ProviderStatus | null>(null);

export const modelProfilesAtom = atom(
  (get) => readLlmConfig(undefined, get(settingsAtom).models).modelProfiles,
);
/** The tier whose model reviews and summarizes what agents do. */
export const autopilotTierAtom = atom((get): ModelTier => {
  const tier = sectionOf(get(settingsAtom), 'experimental').autopilot_tier;
  return isModelTier(tier) ? tier : 'medium';
});

/** What the dialog for a new terminal offers first. */
export const defaultAgentAtom = atom((get): AgentType => {
  const wish = sectionOf(get(settingsAtom), 'agent').default_agent;
  return Object.values(AGENT_PROFILES).find(({ id }) => id === wish)?.id ?? 'pi';
});

/** A section of the settings; a person may have written anything there. */
export function sectionOf(settings: Settings, name: string): JsonObject {
  const section = settings[name];
  return isPlainObject(section) ? section : {};
}

/** Shows settings that came from the core, wherever they take effect in this window. */
export function handleSettingsSnapshotUpdated(
  { store, widgets }: WindowContext,
  snapshot: SettingsSnapshot,
  providerStatus?: ProviderStatus,
): void {
  if (providerStatus) store.set(providerStatusAtom, providerStatus);
  // Every focus of the window reads them again, mostly as they were.
  if (JSON.stringify(store.get(settingsSnapshotAtom)) === JSON.stringify(snapshot)) return;
  store.set(settingsSnapshotAtom, snapshot);
  if (isPlainObject(snapshot.settings.terminal))
    widgets.applyTerminalSettingsToAllTermWraps(snapshot.settings.terminal);
  const notifications = snapshot.settings.notifications;
  if (!isPlainObject(notifications)) return;
  store.set(soundEnabledAtom, notifications.sound_enabled !== false);
  store.set(desktopNotifyEnabledAtom, notifications.desktop_enabled !== false);
}

/** Reads both files again when the window gets the focus: a person may have edited them in another program. */
export async function refreshSettings(window: WindowContext): Promise<void> {
  const isEditedHere = sectionOf(window.store.get(settingsAtom), 'workbench').json_editor === 'internal';
  if (!isEditedHere) await readSettings(window);
}

export async function readSettings(window: WindowContext): Promise<void> {
  const { core, store } = window;
  const [settings, quickActions] = await Promise.allSettled([core.getSettings(), core.getQuickActions()]);
  // A new copy of the same text would take the place of what somebody is editing.
  if (
    quickActions.status === 'fulfilled' &&
    quickActions.value.rawText !== store.get(quickActionsAtom)?.rawText
  )
    store.set(quickActionsAtom, quickActions.value);
  if (settings.status === 'rejected') return;
  const wasEdited = settings.value.rawText !== store.get(settingsSnapshotAtom)?.rawText;
  handleSettingsSnapshotUpdated(window, settings.value);
  // The edit may have changed a tier, and the core tells only the other windows.
  const providerStatus = wasEdited && (await core.getProviderStatus().catch(() => null));
  if (providerStatus) store.set(providerStatusAtom, providerStatus);
}

const turns = new Turns();

/** Changes one setting as the file holds it when its turn comes: agents and people write to that file too. */
export function changeSetting(
  { core }: Pick<WindowContext, 'core'>,
  path: string[],
  change: (settings: Settings) => JsonValue,
): Promise<SettingsAnswer> {
  return turns.take('', async () =>
    core.updateSettingPath(path, change((await core.getSettings()).settings)),
  );
}

/** The lists that a menu ticks off. */
export type WorkbenchList = 'status_bar_items' | 'terminal_card_items';

export function workbenchList(settings: Settings, key: WorkbenchList): readonly string[] {
  const items = sectionOf(settings, 'workbench')[key];
  return Array.isArray(items)
    ? items.filter((item) => typeof item === 'string')
    : DEFAULT_SETTINGS_JSON.workbench[key];
}

/** Shows a changed list of the workbench at once; what the core stores of it takes its place. */
export async function persistWorkbenchArraySetting(
  window: WindowContext,
  key: WorkbenchList,
  change: (items: readonly string[]) => readonly string[],
): Promise<void> {
  const keyPath = ['workbench', key];
  const changed = (settings: Settings) => [...change(workbenchList(settings, key))];
  window.store.set(
    settingsSnapshotAtom,
    (known) =>
      known && { ...known, settings: withSettingAt(known.settings, keyPath, changed(known.settings)) },
  );
  const answer = await changeSetting(window, keyPath, changed).catch(() => undefined);
  if (answer?.ok) window.store.set(settingsSnapshotAtom, answer.snapshot);
}
