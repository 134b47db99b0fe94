import { atom } from 'jotai';
import type {
  JsonObject,
  JsonValue,
  QuickActionsSnapshot,
  Settings,
  SettingsSnapshot,
} from '../../shared/settings/records';
import { desktopNotifyEnabledAtom, soundEnabledAtom } from './cells';
import type { WindowContext } from './context';

export const settingsSnapshotAtom = atom<SettingsSnapshot | null>(null);
export const settingsAtom = atom((get): Settings => get(settingsSnapshotAtom)?.settings ?? {});
export const quickActionsAtom = atom<QuickActionsSnapshot | null>(null);

/** A section of the settings; a person may have written anything there. */
export function sectionOf(settings: Settings, name: string): JsonObject {
  const section = settings[name];
  return isObject(section) ? section : {};
}

export const isObject = (value: JsonValue | undefined): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Shows settings that came from the core, wherever they take effect in this window. */
export function adoptSettings({ store, widgets }: WindowContext, snapshot: SettingsSnapshot): void {
  store.set(settingsSnapshotAtom, snapshot);
  if (isObject(snapshot.settings.terminal)) widgets.applySettings(snapshot.settings.terminal);
  const notifications = snapshot.settings.notifications;
  if (!isObject(notifications)) return;
  store.set(soundEnabledAtom, notifications.sound_enabled !== false);
  store.set(desktopNotifyEnabledAtom, notifications.desktop_enabled !== false);
}

/** Reads both files again, since a person may have edited them in another program. */
export async function refreshSettings(window: WindowContext): Promise<void> {
  const { core, store } = window;
  if (sectionOf(store.get(settingsAtom), 'workbench').json_editor === 'internal') return;
  const [settings, quickActions] = await Promise.allSettled([core.getSettings(), core.getQuickActions()]);
  if (settings.status === 'fulfilled') adoptSettings(window, settings.value);
  if (quickActions.status === 'fulfilled') store.set(quickActionsAtom, quickActions.value);
}
