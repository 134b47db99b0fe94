/*
 * Builds the application menu, sends the chosen actions to a window, and rebuilds the menu when
 * keys or language change. A rebuild replaces the whole menu from the keys kept here and the
 * language in use at that moment, so both must be up to date before it starts.
 */
import { languages } from '../../../shared/language';
import type { LanguagePack } from '../../../shared/language/messages';
import type { Settings } from '../../../shared/settings/records';
import type { AppWindow, Desktop } from '../../desktop/types';
import type { PersonaWindow, PersonaWindows } from '../windows/personaWindows';
import { getWindowTitleForPersona } from '../windows/windowIdentity';
import { buildMenuItems } from './menuItems';

/** The application menu, kept in step with the user's language and keys. */
export class AppMenu {
  /**
   * Kept so that a change of language can rebuild the menu without the settings, and so that new
   * settings can be compared with those in use.
   */
  #keybindings: Settings[string] | undefined;

  constructor(
    private readonly desktop: Pick<Desktop, 'setMenu'>,
    private readonly windows: Pick<PersonaWindows, 'open' | 'find' | 'createWindow' | 'raisePrimaryWindow'>,
  ) {}

  setupApplicationMenu(settings: Settings): void {
    this.#keybindings = settings.keybindings;
    this.#build();
  }

  syncKeybindingMenu(settings: Settings): void {
    // Compares by content, since equal keys may come in a new object. Before the first setup,
    // settings without keybindings count as unchanged and build nothing.
    if (JSON.stringify(settings.keybindings) === JSON.stringify(this.#keybindings)) return;
    this.setupApplicationMenu(settings);
  }

  /** Takes over a window's language, for the core's own texts too. False, and nothing changes, for an invalid pack. */
  setLanguage(pack: LanguagePack): boolean {
    try {
      languages.useParentPack(pack);
    } catch {
      return false;
    }
    // Must follow the new pack, because labels are fixed when the items are built.
    this.#build();
    for (const { window, persona } of this.windows.open) window.setTitle(getWindowTitleForPersona(persona));
    return true;
  }

  async dispatchMenuAction(action: string, chosenIn?: AppWindow): Promise<void> {
    if (action === 'open-kest-arm') await this.windows.createWindow('kest-arm');
    else if (action === 'open-kest-desktop') await this.windows.createWindow('kest-desktop');
    else (await this.#targetOf(action, chosenIn)).actions.queueOrSendMenuAction(action);
  }

  /** The hardware doctor belongs to the board window, wherever it was asked for. */
  async #targetOf(action: string, chosenIn?: AppWindow): Promise<PersonaWindow> {
    if (action === 'board-doctor') return this.windows.createWindow('kest-arm');
    // A click without a window, or from one that is not among the persona windows, goes to the
    // primary window.
    return (chosenIn && this.windows.find(chosenIn)) ?? this.windows.raisePrimaryWindow();
  }

  #build(): void {
    const choose = (action: string, window?: AppWindow) => {
      // The click handler returns nothing to wait for, so a rejection has to be caught here or it
      // would go unhandled.
      this.dispatchMenuAction(action, window).catch((error: unknown) => console.error('[Menu]', error));
    };
    this.desktop.setMenu(buildMenuItems(this.#keybindings, choose));
  }
}
