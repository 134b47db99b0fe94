/*
 * Reads and changes settings, with a check of the Autopilot's model in front of writes. A change
 * is previewed without writing, checked, written and then settled: applied to menu and terminals
 * and told to the other windows. A refusal at any of these stages reaches the caller with the
 * settings that still hold. Resets skip the preview and the check and go straight to settling.
 */
import type { SettingsAnswer } from '../../../shared/contract/records';
import { textOf } from '../../../shared/jsonValues';
import { settingAt } from '../../../shared/settings/keyPaths';
import type { Settings, SettingsPreviewResult, SettingsWriteResult } from '../../../shared/settings/records';
import { openJsonFile } from '../../app/fileOpener';
import type { AppMenu } from '../../app/menu/appMenu';
import type { Caller, RequestHandlers } from '../../app/requests';
import type { Desktop } from '../../desktop/types';
import type { OperationAuditLog } from '../../guide/auditLog';
import type { SessionStore } from '../../settings/sessionStore';
import type { PtyManager } from '../../terminals/ptyManager';
import {
  type AutopilotModelCheck,
  checkAutopilotSettingsTransition,
  hasAutopilotSwitched,
} from '../autopilot/autopilotGate';
import { chooserLabels } from '../windows/chooserLabels';
import type { SettingsNews } from './settingsNews';

export interface SettingsServices {
  store: SessionStore;
  menu: Pick<AppMenu, 'syncKeybindingMenu'>;
  /**
   * The terminals need two signals: the notification switch with each applied settings object, and
   * a separate call when the Autopilot configuration may have changed.
   */
  terminals: Pick<PtyManager, 'setDesktopNotifyEnabled' | 'notifyAutopilotConfigChanged'>;
  models: AutopilotModelCheck;
  news: SettingsNews;
  audit: OperationAuditLog;
  desktop: Pick<Desktop, 'chooseFile' | 'openExternal'>;
}

export function settingsRequests(services: SettingsServices) {
  const { store, menu, terminals, models, news, audit, desktop } = services;

  // Used for reads as well as writes, so an edit made outside the application takes effect when a
  // window next asks for the settings.
  const apply = (settings: Settings) => {
    menu.syncKeybindingMenu(settings);
    terminals.setDesktopNotifyEnabled(areDesktopNotificationsOn(settings));
  };

  /** Lets a change take effect everywhere; a refused one brings the settings that still hold. */
  const settle = (caller: Caller, result: SettingsWriteResult): SettingsAnswer => {
    // Nothing is applied or announced here. The current snapshot is spread last and so replaces
    // any that the refusal carries.
    if (!result.ok) return { ...result, ...news.current() };
    apply(result.snapshot.settings);
    return { ...result, ...news.tellOthers(caller, result.snapshot) };
  };

  /** The Autopilot's model has to answer before a change that counts on it is written. */
  const change = async (caller: Caller, preview: SettingsPreviewResult, write: () => SettingsWriteResult) => {
    // Has to be read before write() runs: both the check and the later comparison need the old
    // settings.
    const before = store.getSettings();
    // A preview that already failed is passed along as it is, so the model is not asked about a
    // change that cannot be made.
    const allowed = preview.ok
      ? await checkAutopilotSettingsTransition(models, before, preview.settings)
      : preview;
    // write runs at most once, and only after preview and check have both agreed.
    const result = allowed.ok ? write() : allowed;
    // Compared with what was actually stored, not with the preview. A change of some other setting
    // leaves the terminals undisturbed.
    if (result.ok && hasAutopilotSwitched(before, result.snapshot.settings))
      terminals.notifyAutopilotConfigChanged();
    return settle(caller, result);
  };

  return {
    getSettings: (caller) => {
      const snapshot = store.getSettingsSnapshot();
      apply(snapshot.settings);
      if (news.isNews(snapshot)) news.tellOthers(caller, snapshot);
      return snapshot;
    },
    // The preview is computed before change is called. The audit entry sits inside the write
    // callback, so it appears only for changes that were let through; a path such as ['a', 'b'] is
    // logged as 'a.b'.
    updateSettingPath: (caller, { path, value = null }) =>
      change(caller, store.previewUpdateSettingByPath(path, value), () => {
        // A refused change is no operation; one that cannot be written is, and has failed.
        const result = store.updateSettingByPath(path, value);
        audit.record({
          persona: caller.persona,
          category: 'settings',
          action: 'settings.update',
          targetId: path.join('.'),
          status: result.ok ? 'ok' : 'error',
          detail: result.ok ? undefined : result.error,
        });
        return result;
      }),
    resetSettingPath: (caller, { path }) => {
      const result = store.resetSettingByPath(path);
      // No comparison of before and after is made here, so any successful reset notifies the
      // terminals.
      if (result.ok) terminals.notifyAutopilotConfigChanged();
      return settle(caller, result);
    },
    saveRawSettings: (caller, sent) => {
      // Converted once, so the text that is previewed and checked is also the text that is
      // written.
      const rawText = textOf(sent.rawText);
      return change(caller, store.previewRawSettingsJson(rawText), () => store.saveRawSettingsJson(rawText));
    },
    openSettingsFile: () =>
      openJsonFile(store.getSettingsPath(), store.getSettings(), (path) => desktop.openExternal(path)),
    chooseExternalEditor: async ({ window }) => {
      // The exe filter applies on Windows only; elsewhere no filter is given.
      const filters =
        process.platform === 'win32' ? [{ name: 'Applications', extensions: ['exe'] }] : undefined;
      const file = await desktop.chooseFile({
        title: 'Choose application',
        filters,
        parent: window,
        labels: chooserLabels(),
      });
      return file ?? null;
    },
  } satisfies RequestHandlers;
}

export function areDesktopNotificationsOn(settings: Settings): boolean {
  // Only an explicit false turns notifications off, so settings without this entry have them on.
  return settingAt(settings, 'notifications', 'desktop_enabled') !== false;
}
