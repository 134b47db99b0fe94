import { isPlainObject } from '../settings/plainObjects';
import { resolveKeybindings } from './bindings';
import { ChordDispatcher } from './chordDispatcher';
import type { KeymapConfiguration, KeymapPageMessage } from './embeddedMessages';
import { handleKeyDown } from './pageKeys';

/**
 * Lets the window's commands answer to keys that are pressed inside this page, which the window shows in a
 * frame. Does nothing when the page stands alone.
 */
export function installEmbeddedKeybindings(): void {
  const query = new URLSearchParams(location.search);
  const parentOrigin = query.get('keybindingParentOrigin');
  if (window.parent === window || query.get('embed') !== '1' || !parentOrigin) return;

  const post = (message: KeymapPageMessage) =>
    // The origin of a page from a file is "null", which cannot be named as a target.
    window.parent.postMessage(message, parentOrigin === 'null' ? '*' : parentOrigin);
  let dispatcher: ChordDispatcher | undefined;
  let dispatchesForMac: boolean | undefined;

  window.addEventListener('message', ({ source, origin, data }) => {
    if (source !== window.parent || origin !== parentOrigin || !isConfiguration(data)) return;
    if (!dispatcher || dispatchesForMac !== data.isMac) {
      dispatcher?.dispose();
      dispatchesForMac = data.isMac;
      dispatcher = new ChordDispatcher({
        isMac: data.isMac,
        onExecute: (commandId) => post({ type: 'keymap-command', commandId }),
        onStatusChange: (message) => post({ type: 'keymap-status', message }),
      });
    }
    dispatcher.setBindings(resolveKeybindings(data.overrides, data.isMac));
    dispatcher.setSuspended(!data.enabled);
  });
  window.addEventListener('keydown', (event) => handleKeyDown(event, dispatcher), { capture: true });
  window.addEventListener('blur', () => dispatcher?.resetPending());
  window.addEventListener('pagehide', () => dispatcher?.dispose());
  post({ type: 'keymap-request' });
}

function isConfiguration(data: unknown): data is KeymapConfiguration {
  return (
    isPlainObject(data) &&
    data.type === 'keymap-configuration' &&
    typeof data.isMac === 'boolean' &&
    typeof data.enabled === 'boolean'
  );
}
