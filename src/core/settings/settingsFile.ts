/*
 * Keeps the settings in a JSON file that people may also edit, and in a cached copy. Reading
 * parses the text, merges it with the defaults and brings the autopilot fields in line. A change
 * is first worked out as a preview, which checks it without storing it; a good preview then goes
 * through one atomic write that renews the cache and returns a snapshot. Errors in previews,
 * updates and resets come back as results that are not ok instead of being thrown.
 */
import { isDeepStrictEqual } from 'node:util';
import { readIfThere } from '../../node/readIfThere';
import { replaceFileSync } from '../../node/replaceFile';
import { type LlmConfig, readLlmConfig } from '../../shared/agents/modelTiers';
import { errorText } from '../../shared/errorText';
import { t } from '../../shared/language';
import { syncAutopilotFields } from '../../shared/settings/autopilotFields';
import { DEFAULT_SETTINGS_JSON } from '../../shared/settings/defaults';
import { formatJson, parseJsonc } from '../../shared/settings/jsonc';
import { isUnsafeKey, settingAt, withSettingAt } from '../../shared/settings/keyPaths';
import { deepClone, mergeWithDefaults } from '../../shared/settings/plainObjects';
import type {
  JsonObject,
  JsonValue,
  Settings,
  SettingsPreviewResult,
  SettingsSnapshot,
  SettingsWriteResult,
} from '../../shared/settings/records';
import { copyAside } from '../files/brokenFiles';
import type { FileProblems } from '../files/fileProblems';

/**
 * The user's settings file. People edit it in any editor, so every read looks at the file itself; the settings
 * of the last good read serve while it is missing or broken.
 */
export class SettingsFile {
  #cachedSettings: Settings;

  /** `firstSettings` fills a new file. */
  constructor(
    readonly path: string,
    firstSettings: () => Settings,
    private readonly problems: FileProblems,
  ) {
    this.#cachedSettings = this.#initSingleSettingsFile(firstSettings);
  }

  /**
   * The first settings are asked for only when there is no file. A broken file makes the read
   * throw, so it stays as it is and the defaults hold in memory alone.
   */
  #initSingleSettingsFile(firstSettings: () => Settings): Settings {
    try {
      return this.#read()?.settings ?? this.#writeSettingsFileAtomically(firstSettings()).settings;
    } catch (error) {
      console.error('[SessionStore] Failed to read settings.json, using defaults:', error);
      return deepClone(DEFAULT_SETTINGS_JSON);
    }
  }

  /** The settings of the last read or write, for callers that must not wait for the disk. Read-only. */
  get cachedSettings(): Settings {
    return this.#cachedSettings;
  }

  /**
   * Answers even when the disk does not: a missing file is written again from the cache, so
   * deleting it does not bring back the defaults, and a broken one yields the last good settings
   * with text formatted from them.
   */
  snapshot(): SettingsSnapshot {
    try {
      const file = this.#read();
      if (!file) return this.#writeSettingsFileAtomically(this.#cachedSettings);
      this.#cachedSettings = file.settings;
      return this.#snapshotOf(file.text);
    } catch {
      return this.#snapshotOf(formatJson(this.#cachedSettings));
    }
  }

  previewUpdate(keyPath: string[], value: JsonValue | undefined): SettingsPreviewResult {
    return attempt(() => {
      checkKeyPath(keyPath);
      // The change starts from the file as it is now, so an edit made by hand in the meantime is
      // kept.
      const previous = this.snapshot().settings;
      const raw = withSettingAt(previous, keyPath, value);
      const merged = mergeWithDefaults(DEFAULT_SETTINGS_JSON, raw);
      return { ok: true, settings: syncAutopilotFields(merged, { raw, previous, keyPath }) };
    });
  }

  update(keyPath: string[], value: JsonValue | undefined): SettingsWriteResult {
    return this.#store(this.previewUpdate(keyPath, value));
  }

  /** Without a key path the whole file goes back to its defaults. */
  reset(keyPath?: string[] | null): SettingsWriteResult {
    return attempt(() => {
      const isWhole = !keyPath || keyPath.length === 0;
      if (!isWhole) checkKeyPath(keyPath);
      // The copy has to come before the write. Resetting all of notifications keeps one, resetting
      // only sound_enabled within it does not; if copying throws, nothing is reset.
      const keptAs = isWhole || keyPath.length === 1 ? this.#keepChangedFile() : undefined;
      const result = isWhole
        ? this.#store({ ok: true, settings: deepClone(DEFAULT_SETTINGS_JSON) })
        : this.update(keyPath, deepClone(settingAt(DEFAULT_SETTINGS_JSON, ...keyPath)));
      return result.ok && keptAs ? { ...result, keptAs } : result;
    });
  }

  /** One click resets the file or a whole section, so there has to be a way back. */
  #keepChangedFile(): string | undefined {
    const isChanged = !isDeepStrictEqual(this.snapshot().settings, DEFAULT_SETTINGS_JSON);
    return isChanged ? copyAside(this.path, 'reset') : undefined;
  }

  previewRaw(rawText: string): SettingsPreviewResult {
    return attempt(() => {
      const previous = this.snapshot().settings;
      const raw = parseJsonc(rawText);
      const merged = mergeWithDefaults(DEFAULT_SETTINGS_JSON, raw);
      return { ok: true, settings: syncAutopilotFields(merged, { raw, previous }) };
    });
  }

  saveRaw(rawText: string): SettingsWriteResult {
    // What is stored is the parsed and merged settings, formatted anew, not the text as typed.
    return this.#store(this.previewRaw(rawText));
  }

  loadLlmConfig(): LlmConfig {
    const { settings } = this.snapshot();
    return readLlmConfig(settingAt(settings, 'agent', 'default_tier'), settings.models);
  }

  /** Throws when the file cannot be written. */
  saveLlmConfig(config: LlmConfig): void {
    this.#writeSettingsFileAtomically(withLlmConfig(this.snapshot().settings, config));
  }

  /**
   * Undefined means that there is no file; an unreadable or malformed one throws, and callers rely
   * on that difference.
   */
  #read(): { text: string; settings: Settings } | undefined {
    return this.problems.watch('settings', this.path, () => {
      const text = readIfThere(this.path);
      if (text === undefined) return undefined;
      const raw = parseJsonc(text);
      return { text, settings: syncAutopilotFields(mergeWithDefaults(DEFAULT_SETTINGS_JSON, raw), { raw }) };
    });
  }

  #store(preview: SettingsPreviewResult): SettingsWriteResult {
    return preview.ok
      ? attempt(() => ({ ok: true, snapshot: this.#writeSettingsFileAtomically(preview.settings) }))
      : preview;
  }

  /**
   * The order matters: a broken file is copied aside before it is replaced, and the cache changes
   * only once the new file is in place, so a failed write leaves the former settings in force.
   */
  #writeSettingsFileAtomically(settings: Settings): SettingsSnapshot {
    const kept = this.#keepBrokenFile();
    const text = formatJson(settings);
    replaceFileSync(this.path, text, { mode: 0o600 });
    this.problems.replaced('settings', kept);
    this.#cachedSettings = deepClone(settings);
    return this.#snapshotOf(text);
  }

  /** What a typing error hides from us is still what a person wrote: it must survive the write. */
  #keepBrokenFile(): string | undefined {
    try {
      this.#read();
      return undefined;
    } catch (error) {
      const kept = copyAside(this.path);
      console.error(`[SessionStore] settings.json was not readable and is kept as ${kept}:`, error);
      return kept;
    }
  }

  /**
   * Callers get a copy, so changing it cannot alter the cache.
   */
  #snapshotOf(rawText: string): SettingsSnapshot {
    return { path: this.path, settings: deepClone(this.#cachedSettings), rawText };
  }
}

/** The settings with these model tiers; whatever else `models` held is gone. */
export function withLlmConfig(settings: Settings, { defaultTier, modelProfiles }: LlmConfig): Settings {
  const { high, medium, low } = modelProfiles;
  const models: JsonObject = deepClone({ high, medium, low });
  // The models come after the spread and replace the section as a whole instead of being merged
  // into it.
  return { ...withSettingAt(settings, ['agent', 'default_tier'], defaultTier), models };
}

function checkKeyPath(keyPath: unknown): void {
  if (!Array.isArray(keyPath) || keyPath.length === 0) throw new Error('Key path must be non-empty.');
  const unsafe = keyPath.find((name) => typeof name !== 'string' || isUnsafeKey(name));
  if (unsafe !== undefined) throw new Error(t('settings.unsafeKey', { name: String(unsafe) }));
}

/**
 * Turns a throw into a result with the error text; a result that the work returns itself passes
 * through.
 */
function attempt<T>(work: () => T): T | { ok: false; error: string } {
  try {
    return work();
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}
