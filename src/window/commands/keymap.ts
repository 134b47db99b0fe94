import { atom } from 'jotai';
import { type ResolvedKeybinding, resolveKeybindings } from '../../shared/keymap/bindings';
import { ChordDispatcher } from '../../shared/keymap/chordDispatcher';
import { DEFAULT_KEYBINDING_COMMANDS } from '../../shared/keymap/commands';
import { formatKeybinding } from '../../shared/keymap/display';
import type { KeymapConfiguration } from '../../shared/keymap/embeddedMessages';
import { handleKeyDown } from '../../shared/keymap/pageKeys';
import { detectIsMacPlatform } from '../../shared/keymap/platform';
import { chordMessageAtom } from '../frame/cells';
import type { HubLink } from '../hub/hubLink';
import { afterChange } from '../state/afterChange';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { sectionOf, settingsAtom } from '../state/settings';

/** On while the settings screen records a key sequence: keys then run no command. */
export const keymapRecordingAtom = atom(false);

/** What each command does. A command without an entry has no keys in this window. */
export type Commands = Readonly<Partial<Record<string, () => void>>>;

const LONGEST_HUB_STATUS = 300;

/** Turns the keys of the window, and those pressed in its hub page, into commands. */
export class Keymap {
  private readonly isMac = detectIsMacPlatform();
  private readonly dispatcher: ChordDispatcher;
  private bindings: ResolvedKeybinding[] = [];

  constructor(
    private readonly window: WindowContext,
    private readonly hub: HubLink,
    private readonly commands: Commands,
  ) {
    this.dispatcher = new ChordDispatcher({
      isMac: this.isMac,
      onExecute: (commandId) => this.run(commandId),
      onStatusChange: (message) => window.store.set(chordMessageAtom, message),
    });
    this.bind();
  }

  /** Returns what takes the keys off again. */
  start(): () => void {
    const { store, core } = this.window;
    const press = (event: KeyboardEvent) => handleKeyDown(event, this.dispatcher);
    const blur = () => this.dispatcher.resetPending();
    globalThis.addEventListener('keydown', press, { capture: true });
    globalThis.addEventListener('blur', blur);
    const stops = [
      store.sub(settingsAtom, () => this.bind()),
      store.sub(keymapRecordingAtom, () => {
        const recording = store.get(keymapRecordingAtom);
        this.dispatcher.setSuspended(recording);
        core.setKeymapRecording(recording);
      }),
      afterChange(store, [settingsAtom, keymapRecordingAtom, workbenchViewAtom], () => this.configureHub()),
    ];
    return () => {
      globalThis.removeEventListener('keydown', press, { capture: true });
      globalThis.removeEventListener('blur', blur);
      for (const stop of stops) stop();
      this.dispatcher.dispose();
    };
  }

  /** The keys of a command as people read them; empty when it has none. */
  readonly labelOf = (commandId: string): string => {
    const rawKey = this.bindings.find(({ command }) => command.id === commandId)?.rawKey;
    return rawKey ? formatKeybinding(rawKey, this.isMac) : '';
  };

  configureHub(): void {
    const configuration: KeymapConfiguration = {
      type: 'keymap-configuration',
      isMac: this.isMac,
      enabled: this.hubKeysWork(),
      overrides: this.overrides(),
    };
    this.hub.postToStudioHub(configuration);
    if (!configuration.enabled) this.hub.releaseFocus();
  }

  runFromHub(commandId: string): void {
    const binding = this.bindings.find(({ command }) => command.id === commandId);
    if (binding && !binding.invalid && binding.chord.length > 0 && this.hubKeysWork()) this.run(commandId);
  }

  showHubStatus(message: unknown): void {
    const { store } = this.window;
    if (message === null) store.set(chordMessageAtom, null);
    else if (typeof message === 'string' && this.hubKeysWork()) {
      store.set(chordMessageAtom, message.slice(0, LONGEST_HUB_STATUS));
    }
  }

  private run(commandId: string): void {
    this.commands[commandId]?.();
  }

  private bind(): void {
    this.bindings = resolveKeybindings(this.overrides(), this.isMac);
    this.dispatcher.setBindings(this.bindings);
  }

  /** The user's own keys. Those of commands that this window lacks stay with the terminals. */
  private overrides(): Record<string, unknown> {
    const own = sectionOf(this.window.store.get(settingsAtom), 'keybindings');
    const lacking = DEFAULT_KEYBINDING_COMMANDS.filter(({ id }) => !this.commands[id]);
    return { ...own, ...Object.fromEntries(lacking.map(({ id }) => [id, ''])) };
  }

  private hubKeysWork(): boolean {
    const { store } = this.window;
    const view = store.get(workbenchViewAtom);
    return !store.get(keymapRecordingAtom) && (view === 'projects-hub' || view === 'board-doctor');
  }
}
