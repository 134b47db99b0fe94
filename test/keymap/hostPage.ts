import { resolveKeybindings } from '../../src/shared/keymap/bindings';
import { ChordDispatcher } from '../../src/shared/keymap/chordDispatcher';
import type { KeymapConfiguration, KeymapPageMessage } from '../../src/shared/keymap/embeddedMessages';
import { handleKeyDown } from '../../src/shared/keymap/pageKeys';

// A page that runs commands like a workbench window and shows the hub page in a frame.

/** Everything that the keymap said, here or in the frame. */
export const log: string[] = [];

const dispatcher = new ChordDispatcher({
  isMac: false,
  onExecute: (commandId) => log.push(commandId),
  onStatusChange: (text) => text && log.push(text),
});
dispatcher.setBindings(resolveKeybindings({}, false));
addEventListener('keydown', (event) => handleKeyDown(event, dispatcher), { capture: true });

let frameIsConfigured = () => {};

/** Settles when the frame follows the configuration, which clears its status text. */
export function configureFrame(configuration: Partial<KeymapConfiguration>): Promise<void> {
  const message = { type: 'keymap-configuration', isMac: false, overrides: {}, ...configuration };
  frames[0]?.postMessage(message, '*');
  return new Promise((resolve) => {
    frameIsConfigured = resolve;
  });
}

/** Settles once the frame has asked for its keymap and got it. */
export const frameIsReady = new Promise((resolve) => {
  addEventListener('message', ({ data }: MessageEvent<KeymapPageMessage>) => {
    if (data.type === 'keymap-request') resolve(configureFrame({ enabled: true }));
    else if (data.type === 'keymap-command') log.push(`frame: ${data.commandId}`);
    else if (data.message) log.push(`frame: ${data.message}`);
    else frameIsConfigured();
  });
});
