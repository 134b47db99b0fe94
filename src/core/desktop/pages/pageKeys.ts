/*
 * Makes the browser zoom or edit by sending it a key press over the session. Each press is first
 * announced to the layer's scripts in the window's frames, then dispatched.
 */
import type { Session } from '../protocol/connection';
import type { LayerWorlds } from './layerWorlds';

const ZOOM_KEYS = {
  '-1': {
    key: '-',
    code: 'Minus',
    windowsVirtualKeyCode: 189,
    onMac: { text: '-', nativeVirtualKeyCode: 27 },
  },
  '0': {
    key: '0',
    code: 'Digit0',
    windowsVirtualKeyCode: 48,
    onMac: { text: '0', nativeVirtualKeyCode: 29 },
  },
  '1': {
    key: '=',
    code: 'Equal',
    windowsVirtualKeyCode: 187,
    onMac: { text: '+', nativeVirtualKeyCode: 24 },
  },
};
const CTRL = 2;
const META = 4;

/** Some things the browser does only when a key asks for them. */
export class PageKeys {
  constructor(
    private readonly session: Session,
    private readonly layer: LayerWorlds,
  ) {}

  async zoom(step: -1 | 0 | 1): Promise<void> {
    await this.#press(zoomKey(step));
  }

  /** Such as "copy" or "selectAll", in whatever has the focus. */
  async edit(command: string): Promise<void> {
    // Names no key: the event just carries the editing command.
    await this.#press({ commands: [command] });
  }

  async #press(key: object): Promise<void> {
    // Must be awaited: a key that arrives before the frames know of it would be treated like any
    // other.
    await this.layer.letNextKeyThrough();
    await this.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  }
}

/**
 * `onMac` is split off so that it never reaches the protocol as a field. Step 1 gives native code
 * 24 with META on a Mac, and 187 with CTRL elsewhere.
 */
export function zoomKey(step: -1 | 0 | 1, platform = process.platform) {
  const { onMac, ...key } = ZOOM_KEYS[step];
  return platform === 'darwin'
    ? { ...key, ...onMac, modifiers: META }
    : { ...key, nativeVirtualKeyCode: key.windowsVirtualKeyCode, modifiers: CTRL };
}
