/*
 * Handles what a page asks of its own window, the other persona's window and the desktop: opening
 * and focusing windows, menu language, folder choice and external addresses. The caller supplied
 * with each request identifies the window and persona, so a page need not name itself. Values from
 * the page are normalized or checked before they reach the desktop. `windowMessages` holds the
 * one-way counterparts that need no answer.
 */
import type { AppAboutInfo } from '../../../shared/appInfo';
import { textOf } from '../../../shared/jsonValues';
import { normalizeWorkbenchPersona } from '../../../shared/persona';
import type { BackendProcess } from '../../app/backend/backendProcess';
import type { AppMenu } from '../../app/menu/appMenu';
import type { MessageHandlers, RequestHandlers } from '../../app/requests';
import { isSafeExternalHttpUrl } from '../../app/trust/senderTrust';
import type { PersonaWindows } from '../../app/windows/personaWindows';
import type { Desktop } from '../../desktop/types';
import { chooserLabels } from './chooserLabels';

export interface WindowServices {
  windows: PersonaWindows;
  menu: Pick<AppMenu, 'setLanguage'>;
  desktop: Pick<Desktop, 'chooseFolder' | 'openExternal'>;
  backend: Pick<BackendProcess, 'ensureSetupBackendRunning'>;
  defaultCwd: string;
  /**
   * A function, so the information is gathered at each request and not once at registration.
   */
  aboutInfo(): AppAboutInfo;
}

/**
 * Longest title a page may give the folder dialog; a longer one is replaced as a whole, not cut.
 */
const MAX_TITLE_LENGTH = 200;
const DEFAULT_FOLDER_TITLE = 'Select Working Directory for Coding Agent';

export function windowRequests(services: WindowServices) {
  const { windows, menu, desktop, backend } = services;
  return {
    getWindowPersona: ({ persona }) => persona,
    openPersonaWindow: async (_caller, asked) => {
      // The normalized persona is used for the window and returned, so the page learns which one
      // was really opened.
      const persona = normalizeWorkbenchPersona(asked.persona);
      const opened = await windows.createWindow(persona, textOf(asked.projectId));
      const menuAction = textOf(asked.menuAction);
      // Must follow `createWindow`, whose result holds the action queue. The action may wait there
      // until the new window can receive it.
      if (menuAction) opened.actions.queueOrSendMenuAction(menuAction);
      return { ok: true, persona };
    },
    focusSessionWindow: async (_caller, sessionId) => {
      const id = textOf(sessionId).trim();
      if (!id) return false;
      // True tells the page that the focusing call went through without an error; a rejection
      // passes on to the request.
      await windows.focusPersonaSessionWindow(undefined, id);
      return true;
    },
    getAppAboutInfo: () => services.aboutInfo(),
    setAppMenuLanguage: (_caller, pack) => menu.setLanguage(pack),
    getDefaultCwd: () => services.defaultCwd,
    getStudioBackendUrl: () => backend.ensureSetupBackendRunning(),
    selectDirectory: async ({ window }, title) => {
      const asked = textOf(title);
      // A title of 200 characters is used as it stands, while one of 201 or an empty one gives way
      // to the default.
      const fits = asked !== '' && asked.length <= MAX_TITLE_LENGTH;
      const folder = await desktop.chooseFolder({
        title: fits ? asked : DEFAULT_FOLDER_TITLE,
        parent: window,
        labels: chooserLabels(),
      });
      // No chosen folder is reported as null, so the page sees a definite value instead of
      // undefined.
      return folder ?? null;
    },
    openExternalUrl: async (_caller, url) => {
      // Checked before the desktop is involved; a "file:" address, for instance, ends here.
      if (!isSafeExternalHttpUrl(url)) return { ok: false, error: 'Unsupported URL scheme.' };
      // Resolves to an error text when opening failed; an empty or missing value means success.
      const error = await desktop.openExternal(url.trim());
      return error ? { ok: false, error } : { ok: true };
    },
  } satisfies RequestHandlers;
}

export function windowMessages({ windows }: Pick<WindowServices, 'windows'>) {
  return {
    setKeymapRecording: ({ window }, recording) => {
      // Values other than true and false are ignored, leaving accelerators as they were.
      if (typeof recording === 'boolean') window.suppressAccelerators(recording);
    },
    // Goes to windows other than the caller, which already knows of its own change.
    notifyProjectsChanged: (caller) => windows.toOthers(caller, 'onProjectsChanged'),
  } satisfies MessageHandlers;
}
