import { atom } from 'jotai';
import type { SettingsAnswer } from '../../shared/contract/records';
import { errorText } from '../../shared/errorText';
import { say, t } from '../../shared/language';
import { settingAt } from '../../shared/settings/keyPaths';
import type { JsonValue } from '../../shared/settings/records';
import type { WindowContext } from '../state/context';
import { changeSetting, handleSettingsSnapshotUpdated, settingsAtom } from '../state/settings';

export interface StatusBanner {
  type: 'ok' | 'err' | 'run';
  text: string;
}

/** Makes a setting's new value from the one that is stored when its turn comes. */
export type Change = (stored: JsonValue | undefined) => JsonValue;

/** A change may wait for a model that is asked whether it answers. */
const UNTOLD_WAIT_MS = 500;

/** What one opening of the settings screen writes, one write after the other, and what it says about it. */
export class SettingsEditing {
  readonly bannerAtom = atom<StatusBanner | null>(null);
  /** Settles when all changes so far have been answered. */
  lastWrite: Promise<unknown> = Promise.resolve();

  constructor(readonly window: WindowContext) {}

  handleUpdatePath(path: string[], value: JsonValue): Promise<boolean> {
    return this.change(path, () => value);
  }

  change(path: string[], change: Change): Promise<boolean> {
    return this.write(
      () => changeSetting(this.window, path, (settings) => change(settingAt(settings, ...path))),
      say('Saved {p0} to settings.json', { p0: path.join('.') }),
    );
  }

  /** Without a path, the whole file. */
  handleResetPath(path?: string[]): Promise<boolean> {
    return this.write(
      () => this.window.core.resetSettingPath(path),
      path
        ? say('Reset {p0} to default in settings.json', { p0: path.join('.') })
        : say('Reset all settings in settings.json to defaults'),
    );
  }

  handleSaveRawJson(text: string): Promise<boolean> {
    return this.write(
      () => this.window.core.saveRawSettings(text),
      say('Validated and saved raw settings.json'),
      say('Invalid JSON in settings.json'),
    );
  }

  async openExternalJson(): Promise<void> {
    await this.attempt(async () => {
      const answer = await this.window.core.openSettingsFile();
      if (answer.ok) this.show('ok', t('editor.opened'));
      else this.show('err', answer.error || t('editor.failed'));
    });
  }

  /** Asks when the writes before it have been answered, and tells whether the core took it. */
  write(ask: () => Promise<SettingsAnswer>, done: string, refused = ''): Promise<boolean> {
    const seen = this.banner;
    const run = async () => {
      const tellOfWait = setTimeout(() => {
        if (this.banner?.type !== 'err') this.show('run', t('onboarding.env.checking'));
      }, UNTOLD_WAIT_MS);
      const answer = await ask().finally(() => clearTimeout(tellOfWait));
      if (!answer.ok) {
        this.show('err', answer.error || refused);
        return false;
      }
      handleSettingsSnapshotUpdated(this.window, answer.snapshot, answer.providerStatus);
      const kept = answer.keptAs && say('The previous file is kept as {path}', { path: answer.keptAs });
      if (this.banner?.type !== 'err') this.show('ok', kept ? `${done} · ${kept}` : done);
      return true;
    };
    const written = this.lastWrite.then(async () => (await this.attempt(run, seen)) ?? false);
    this.lastWrite = written;
    return written;
  }

  /**
   * Clears the banner that the user has seen, and shows there what the work throws. What was refused while this waited
   * for its turn stays in sight.
   */
  async attempt<T>(work: () => Promise<T>, seen = this.banner): Promise<T | undefined> {
    if (this.banner === seen) this.window.store.set(this.bannerAtom, null);
    try {
      return await work();
    } catch (error) {
      this.show('err', errorText(error));
      return undefined;
    }
  }

  private get banner(): StatusBanner | null {
    return this.window.store.get(this.bannerAtom);
  }

  show(type: StatusBanner['type'], text: string): void {
    this.window.store.set(this.bannerAtom, text ? { type, text } : null);
  }

  stored(path: string[]): JsonValue | undefined {
    return settingAt(this.window.store.get(settingsAtom), ...path);
  }
}
