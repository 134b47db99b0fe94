/*
 * Reads, changes and resets settings, and opens the choosers and editors that belong to them. A
 * write goes through settle, which applies the result to menu and terminals, tells the other
 * windows and answers with the snapshot and provider status. Reading applies the settings as well,
 * and passes them on when their text is news. Only the change of a single path is recorded in the
 * audit log.
 */
import type { SettingsAnswer } from '../../shared/contract/records';
import { settingAt } from '../../shared/settings/keyPaths';
import type { Settings, SettingsWriteResult } from '../../shared/settings/records';
import { openJsonFile } from '../app/fileOpener';
import type { AppMenu } from '../app/menu/appMenu';
import type { Caller, RequestHandlers } from '../app/requests';
import type { Desktop } from '../desktop/types';
import type { OperationAuditLog } from '../guide/auditLog';
import type { SessionStore } from '../settings/sessionStore';
import { chooserLabels } from './chooserLabels';
import type { SettingsNews } from './settingsNews';

export interface SettingsServices {
  store: SessionStore;
  menu: Pick<AppMenu, 'syncKeybindingMenu'>;
  terminals: { setDesktopNotifyEnabled(enabled: boolean): void };
  news: SettingsNews;
  audit: OperationAuditLog;
  desktop: Pick<Desktop, 'chooseFile' | 'openExternal'>;
}

export function settingsRequests(services: SettingsServices): RequestHandlers {
  const { store, menu, terminals, news, audit, desktop } = services;

  // Brings the menu and the terminals in line with the given settings. It may run repeatedly with
  // the same settings, since each read of them calls it too.
  const apply = (settings: Settings) => {
    menu.syncKeybindingMenu(settings);
    terminals.setDesktopNotifyEnabled(areDesktopNotificationsOn(settings));
  };

  /** Lets a change take effect everywhere; a refused one brings the settings that still hold. */
  const settle = (caller: Caller, result: SettingsWriteResult): SettingsAnswer => {
    // The current news is spread last, so its snapshot and status win over fields of the same name
    // in the refusal. Nothing is applied and no window is told.
    if (!result.ok) return { ...result, ...news.current() };
    apply(result.snapshot.settings);
    return { ok: true, ...news.tellOthers(caller, result.snapshot) };
  };

  return {
    getSettings: (caller) => {
      const snapshot = store.getSettingsSnapshot();
      apply(snapshot.settings);
      // A read can be the first to notice a file edited elsewhere. Comparing with the text told
      // last keeps repeated reads of an unchanged file from sending an event each time.
      if (news.isNews(snapshot)) news.tellOthers(caller, snapshot);
      return snapshot;
    },
    // A value left out is written as null. The default stands in for undefined only, so false, 0
    // and an empty string pass through.
    updateSettingPath: (caller, { path, value = null }) => {
      // A refused change is no operation; one that cannot be written is, and has failed.
      const preview = store.previewUpdateSettingByPath(path, value);
      // Leaves before both the write and the audit entry.
      if (!preview.ok) return { ...preview, ...news.current() };
      const result = store.updateSettingByPath(path, value);
      audit.record({
        persona: caller.persona,
        category: 'settings',
        action: 'settings.update',
        targetId: path.join('.'),
        status: result.ok ? 'ok' : 'error',
        detail: result.ok ? undefined : result.error,
      });
      return settle(caller, result);
    },
    resetSettingPath: (caller, { path }) => settle(caller, store.resetSettingByPath(path)),
    saveRawSettings: (caller, { rawText }) => settle(caller, store.saveRawSettingsJson(rawText)),
    openSettingsFile: () =>
      openJsonFile(store.getSettingsPath(), store.getSettings(), (path) => desktop.openExternal(path)),
    chooseExternalEditor: async ({ window }) => {
      // Without filters, as on platforms other than Windows, the choice is not narrowed to an
      // extension.
      const filters =
        process.platform === 'win32' ? [{ name: 'Applications', extensions: ['exe'] }] : undefined;
      const file = await desktop.chooseFile({
        title: 'Choose application',
        filters,
        parent: window,
        labels: chooserLabels(),
      });
      // The answer for no chosen file is null, not undefined.
      return file ?? null;
    },
  };
}

export function areDesktopNotificationsOn(settings: Settings): boolean {
  // Notifications are on unless the setting is exactly false: a missing value or null counts as
  // on.
  return settingAt(settings, 'notifications', 'desktop_enabled') !== false;
}
