import type { LanguagePack } from '../../shared/language/messages';
import type { Settings } from '../../shared/settings/records';
import type { AppWindow, Desktop } from '../desktop/types';
import { buildMenuItems } from './menuItems';
import type { PersonaWindow, PersonaWindows } from './personaWindows';
import { getWindowTitleForPersona } from './windowIdentity';

/** The language of the menu and the window titles: the last one that a window has sent. */
export interface MenuLanguage {
  t(key: string): string;
  /** Throws when the pack is not valid. */
  useParentPack(pack: LanguagePack): unknown;
}

export interface AppMenuParts {
  desktop: Pick<Desktop, 'setMenu'>;
  windows: Pick<PersonaWindows, 'open' | 'find' | 'createWindow' | 'raisePrimaryWindow'>;
  language: MenuLanguage;
  isMac: boolean;
  /** The accelerator of a keymap command under the user's own keys. */
  acceleratorOf(command: string, keybindings: Settings[string] | undefined): string | undefined;
}

/** The application menu, kept in step with the user's language and keys. */
export class AppMenu {
  #keybindings: Settings[string] | undefined;

  constructor(private readonly parts: AppMenuParts) {}

  setupApplicationMenu(settings: Settings): void {
    this.#keybindings = settings.keybindings;
    this.#build();
  }

  syncKeybindingMenu(settings: Settings): void {
    if (JSON.stringify(settings.keybindings) === JSON.stringify(this.#keybindings)) return;
    this.setupApplicationMenu(settings);
  }

  /** False, and nothing changes, for a pack that is not valid. */
  setLanguage(pack: LanguagePack): boolean {
    const { language, windows } = this.parts;
    try {
      language.useParentPack(pack);
    } catch {
      return false;
    }
    this.#build();
    for (const { window, persona } of windows.open) {
      window.setTitle(getWindowTitleForPersona(persona, (key) => language.t(key)));
    }
    return true;
  }

  async dispatchMenuAction(action: string, chosenIn?: AppWindow): Promise<void> {
    const { windows } = this.parts;
    if (action === 'open-kest-arm') await windows.createWindow('kest-arm');
    else if (action === 'open-kest-desktop') await windows.createWindow('kest-desktop');
    else (await this.#targetOf(action, chosenIn)).actions.queueOrSendMenuAction(action);
  }

  /** The hardware doctor belongs to the board window, wherever it was asked for. */
  async #targetOf(action: string, chosenIn?: AppWindow): Promise<PersonaWindow> {
    const { windows } = this.parts;
    if (action === 'board-doctor') return windows.createWindow('kest-arm');
    return (chosenIn && windows.find(chosenIn)) ?? windows.raisePrimaryWindow();
  }

  #build(): void {
    const { desktop, language, isMac, acceleratorOf } = this.parts;
    const items = buildMenuItems({
      isMac,
      text: (key) => language.t(key),
      acceleratorOf: (command) => acceleratorOf(command, this.#keybindings),
      choose: (action, window) => {
        this.dispatchMenuAction(action, window).catch((error: unknown) => console.error('[Menu]', error));
      },
    });
    desktop.setMenu(items);
  }
}
