/*
 * Reads, upgrades and replaces the JSON file of quick actions, and finds its path. Saving,
 * resetting, upgrading and creating the file share one write path, which first sets a broken file
 * aside, then replaces it, then reports the replacement. Reading falls back to the defaults on
 * failure, whereas saving and resetting return the error as a result.
 */
import { constants, copyFileSync, existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { replaceFileSync } from '../../node/replaceFile';
import { type Environment, readVariable } from '../../shared/environment';
import { errorText } from '../../shared/errorText';
import { formatJson, parseJsonc } from '../../shared/settings/jsonc';
import { deepClone } from '../../shared/settings/plainObjects';
import {
  DEFAULT_QUICK_ACTIONS_CONFIG,
  normalizeQuickActionsConfig,
} from '../../shared/settings/quickActions';
import type {
  QuickActionsConfig,
  QuickActionsSnapshot,
  QuickActionsWriteResult,
} from '../../shared/settings/records';
import { copyAside } from '../files/brokenFiles';
import type { FileProblems } from '../files/fileProblems';

/** The file of quick actions, which people edit in the workbench or in an editor of their own. */
export class QuickActionsFile {
  constructor(
    readonly path: string,
    private readonly problems: FileProblems,
  ) {}

  /** Never fails: while the file is broken the defaults serve, and the file stays as it is. */
  snapshot(): QuickActionsSnapshot {
    try {
      // If this first write fails, the catch below still answers with the defaults.
      if (!existsSync(this.path)) return this.#write(defaults());
      const { text, root, config } = this.problems.watch('quickActions', this.path, () => this.#read());
      // Normalizing sets the current version, so equal versions mean that the person's text can be
      // returned as it is, comments included. A file without a version differs and is upgraded.
      if (config.version === root.version) return { path: this.path, config, rawText: text };
      this.#upgrade(config);
      // The upgraded list is served even when it could not be written.
      return this.#snapshotOf(config);
    } catch {
      return this.#snapshotOf(defaults());
    }
  }

  saveRaw(rawText: string): QuickActionsWriteResult {
    // Parsing happens inside the callback, so that #store turns its errors into a result too.
    return this.#store(() => normalizeQuickActionsConfig(parse(rawText)));
  }

  reset(): QuickActionsWriteResult {
    return this.#store(defaults);
  }

  #read() {
    const text = readFileSync(this.path, 'utf8');
    const root = parse(text);
    return { text, root, config: normalizeQuickActionsConfig(root) };
  }

  #store(makeConfig: () => QuickActionsConfig): QuickActionsWriteResult {
    try {
      // The config is made before #write starts, so a refused text touches neither the file nor
      // its copies.
      return { ok: true, snapshot: this.#write(makeConfig()) };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  }

  #write(config: QuickActionsConfig): QuickActionsSnapshot {
    // This must come before the replacement: if the copy throws, the old file stays in place.
    const kept = this.#keepBrokenFile();
    const snapshot = this.#snapshotOf(config);
    replaceFileSync(this.path, snapshot.rawText, { mode: 0o600 });
    this.problems.replaced('quickActions', kept);
    return snapshot;
  }

  /** Tried again at the next snapshot when it fails; without a copy of the old file nothing is written. */
  #upgrade(config: QuickActionsConfig): void {
    try {
      const backup = `${this.path}.v1.backup`;
      // An existing backup is left alone, and the flag makes the copy fail if one appears after
      // the check.
      if (!existsSync(backup)) copyFileSync(this.path, backup, constants.COPYFILE_EXCL);
      this.#write(config);
    } catch (error) {
      console.error('[SessionStore] Failed to upgrade the quick actions file:', error);
    }
  }

  #keepBrokenFile(): string | undefined {
    if (!existsSync(this.path)) return undefined;
    try {
      // Readable means that the text also parses and normalizes, not just that the bytes can be
      // read.
      this.#read();
      return undefined;
    } catch (error) {
      const kept = copyAside(this.path);
      console.error(`[SessionStore] The quick actions file was not readable and is kept as ${kept}:`, error);
      return kept;
    }
  }

  #snapshotOf(config: QuickActionsConfig): QuickActionsSnapshot {
    return { path: this.path, config, rawText: formatJson(config) };
  }
}

export interface QuickActionsPlace {
  userDataDir: string;
  /** Folder of the running program, given only while its pages are being developed: the source tree's list is edited. */
  sourceProgramDir?: string;
  environment?: Environment;
}

/**
 * The environment variable wins, then the source tree's list if it exists, then the user's folder.
 */
export function resolveQuickActionsPath({
  userDataDir,
  sourceProgramDir,
  environment = {},
}: QuickActionsPlace): string {
  const chosen = readVariable(environment, 'KEST_QUICK_ACTIONS_PATH');
  if (chosen) return resolve(chosen);
  if (sourceProgramDir) {
    // From /work/dist/core this leads to /work/src/shared/quickActions.json.
    const shipped = join(sourceProgramDir, '../../src/shared/quickActions.json');
    if (existsSync(shipped)) return shipped;
  }
  return join(userDataDir, 'quick-actions.json');
}

const parse = (text: string) => parseJsonc(text, 'the quick actions file');
/**
 * A fresh copy each time keeps changes to a returned config out of the shared defaults.
 */
const defaults = () => deepClone(DEFAULT_QUICK_ACTIONS_CONFIG);
