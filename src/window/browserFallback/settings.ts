/*
 * Reads and changes the settings that the page keeps in its storage. Each change goes through
 * writeBrowserSettings, which fills gaps from the defaults, stores the result and answers with a
 * snapshot and the provider status that follows from it. Reads merge with the defaults too, so
 * callers get complete settings even from an empty storage.
 */
import type { CodingArea } from '../../shared/contract/codingArea';
import type { SettingsAnswer } from '../../shared/contract/records';
import { errorText } from '../../shared/errorText';
import { DEFAULT_SETTINGS_JSON } from '../../shared/settings/defaults';
import { formatJson, parseJsonc } from '../../shared/settings/jsonc';
import { settingAt, withSettingAt } from '../../shared/settings/keyPaths';
import { deepClone, mergeWithDefaults } from '../../shared/settings/plainObjects';
import type { JsonObject, SettingsSnapshot } from '../../shared/settings/records';
import { StoredText } from './pageStorage';
import { buildFallbackProviderStatus } from './providers';

export const SETTINGS_PATH = 'browser://localStorage/settings.json';

const stored = new StoredText('settings');

type SettingsMembers = Pick<
  CodingArea,
  'getSettings' | 'getProviderStatus' | 'updateSettingPath' | 'resetSettingPath' | 'saveRawSettings'
>;

export const settingsMembers: SettingsMembers = {
  getSettings: async () => snapshotOf(readBrowserSettings()),
  getProviderStatus: async () => buildFallbackProviderStatus(readBrowserSettings()),
  updateSettingPath: async (path, value) =>
    writeBrowserSettings(withSettingAt(readBrowserSettings(), path, value)),
  resetSettingPath: async (path = []) => {
    const settings = readBrowserSettings();
    // The default is copied so that the new settings do not share an object with
    // DEFAULT_SETTINGS_JSON.
    const initial = deepClone(settingAt(DEFAULT_SETTINGS_JSON, ...path));
    // An empty path resets everything: {} is merged with the defaults on writing and becomes
    // exactly them. With ['agent', 'default_tier'], that one value goes back and the others stay.
    const reset = path.length > 0 ? withSettingAt(settings, path, initial) : {};
    return writeBrowserSettings(reset);
  },
  saveRawSettings: async (rawText) => {
    try {
      // The object is stored and not the text, so comments in the JSONC are gone from the rawText
      // that comes back.
      return writeBrowserSettings(parseJsonc(rawText));
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  },
};

function readBrowserSettings(): JsonObject {
  try {
    return mergeWithDefaults(DEFAULT_SETTINGS_JSON, JSON.parse(stored.read() ?? '{}'));
  } catch {
    // Text that does not parse counts as no settings. The copy keeps callers from changing the
    // shared defaults.
    return deepClone(DEFAULT_SETTINGS_JSON);
  }
}

function writeBrowserSettings(settings: JsonObject): SettingsAnswer {
  const snapshot = snapshotOf(mergeWithDefaults(DEFAULT_SETTINGS_JSON, settings));
  try {
    // A failed write still answers ok, with the new settings in the snapshot. The next read takes
    // the older stored ones.
    stored.write(snapshot.rawText);
  } catch {
    // The page goes on with them until it is loaded again.
  }
  return { ok: true, snapshot, providerStatus: buildFallbackProviderStatus(snapshot.settings) };
}

function snapshotOf(settings: JsonObject): SettingsSnapshot {
  return { path: SETTINGS_PATH, settings, rawText: formatJson(settings) };
}
