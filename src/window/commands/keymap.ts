/*
 * Turns key strokes into commands from two sources. Keys of this window go through the
 * ChordDispatcher; those pressed in the hub page arrive as command ids at runFromHub, after
 * configureHub has told that page which keys to use. Both end in run, which holds commands back
 * from terminals behind a dialog. The constructor sets the bindings, but keys have no effect until
 * start is called, and its result must be called to end them.
 */
import { atom } from 'jotai';
import { ChordDispatcher } from '../../shared/keymap/chordDispatcher';
import type { KeymapConfiguration } from '../../shared/keymap/embeddedMessages';
import { handleKeyDown } from '../../shared/keymap/pageKeys';
import { detectIsMacPlatform } from '../../shared/keymap/platform';
import { chordMessageAtom } from '../frame/cells';
import { findTopmostOpenModalDialog } from '../guide/pointing/modalStack';
import type { HubLink } from '../hub/hubLink';
import { afterChange } from '../state/afterChange';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { keybindingsAtom, ownKeysAtom } from '../state/keybindings';

/** On while the settings screen records a key sequence: keys then run no command. */
export const keymapRecordingAtom = atom(false);

/** What each command does. */
export type Commands = Readonly<Record<string, () => void>>;

/**
 * In characters; longer status texts from the hub page are cut.
 */
const LONGEST_HUB_STATUS = 300;
/** What they take away cannot be seen behind a dialog. */
const ON_TERMINALS = new Set(['workbench.action.terminal.kill', 'workbench.action.terminal.clear']);

/** Turns the keys of the window, and those pressed in its hub page, into commands. */
export class Keymap {
  private readonly isMac = detectIsMacPlatform();
  private readonly dispatcher: ChordDispatcher;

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
    // The subscription in start reports later changes alone, so the present bindings have to be
    // set here.
    this.bind();
  }

  /** Returns what takes the keys off again. */
  start(): () => void {
    const { store, core } = this.window;
    const press = (event: KeyboardEvent) => handleKeyDown(event, this.dispatcher);
    // A key sequence begun before the window lost focus is dropped, so the first key after
    // returning does not complete it.
    const blur = () => this.dispatcher.resetPending();
    // Capturing on the window lets the dispatcher see a key before the element that has the focus
    // does. The removal has to name the same capture flag, or the listener stays.
    globalThis.addEventListener('keydown', press, { capture: true });
    globalThis.addEventListener('blur', blur);
    const stops = [
      store.sub(keybindingsAtom, () => this.bind()),
      store.sub(keymapRecordingAtom, () => {
        // Recording stops the dispatcher here and is passed on to the core as well, so both sides
        // know that keys are being recorded.
        const recording = store.get(keymapRecordingAtom);
        this.dispatcher.setSuspended(recording);
        core.setKeymapRecording(recording);
      }),
      afterChange(store, [ownKeysAtom, keymapRecordingAtom, workbenchViewAtom], () => this.configureHub()),
    ];
    // Listeners and subscriptions go first and the dispatcher last, so nothing can hand it a key
    // or new bindings once it is disposed.
    return () => {
      globalThis.removeEventListener('keydown', press, { capture: true });
      globalThis.removeEventListener('blur', blur);
      for (const stop of stops) stop();
      this.dispatcher.dispose();
    };
  }

  /**
   * Sends the whole configuration each time, not a difference. The overrides are the user's own
   * keys, not the resolved bindings.
   */
  configureHub(): void {
    const configuration: KeymapConfiguration = {
      type: 'keymap-configuration',
      isMac: this.isMac,
      enabled: this.hubKeysWork(),
      overrides: this.window.store.get(ownKeysAtom),
    };
    this.hub.postToStudioHub(configuration);
    // With its keys turned off, the hub page should not go on holding the focus.
    if (!configuration.enabled) this.hub.releaseFocus();
  }

  runFromHub(commandId: string): void {
    // The id comes from another page, so it is checked against the current bindings. It runs if it
    // has a valid chord and the hub keys work at this moment: a command without a key is ignored
    // even when the table knows it.
    const bindings = this.window.store.get(keybindingsAtom);
    const binding = bindings.find(({ command }) => command.id === commandId);
    if (binding && !binding.invalid && binding.chord.length > 0 && this.hubKeysWork()) this.run(commandId);
  }

  showHubStatus(message: unknown): void {
    const { store } = this.window;
    // Clearing is allowed even when the hub keys are off, so a status left over from the hub can
    // still go away. Values that are neither null nor text are ignored.
    if (message === null) store.set(chordMessageAtom, null);
    else if (typeof message === 'string' && this.hubKeysWork()) {
      store.set(chordMessageAtom, message.slice(0, LONGEST_HUB_STATUS));
    }
  }

  private run(commandId: string): void {
    // The dialog check sits here so that it covers both sources of keys. An id without an entry in
    // the table does nothing.
    if (!ON_TERMINALS.has(commandId) || !findTopmostOpenModalDialog()) this.commands[commandId]?.();
  }

  private bind(): void {
    this.dispatcher.setBindings(this.window.store.get(keybindingsAtom));
  }

  private hubKeysWork(): boolean {
    const { store } = this.window;
    const view = store.get(workbenchViewAtom);
    // The two views that show the hub page. In 'coding-area', or while a sequence is recorded,
    // this is false.
    return !store.get(keymapRecordingAtom) && (view === 'projects-hub' || view === 'board-doctor');
  }
}
