import type { Session } from '../protocol/connection';
import type { LayerWorlds } from './layerWorlds';

const ZOOM_KEYS = {
  '-1': { key: '-', code: 'Minus', windowsVirtualKeyCode: 189 },
  '0': { key: '0', code: 'Digit0', windowsVirtualKeyCode: 48 },
  '1': { key: '=', code: 'Equal', windowsVirtualKeyCode: 187 },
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
    const keys = ZOOM_KEYS[step];
    await this.#press({
      ...keys,
      nativeVirtualKeyCode: keys.windowsVirtualKeyCode,
      modifiers: process.platform === 'darwin' ? META : CTRL,
    });
  }

  /** Such as "copy" or "selectAll", in whatever has the focus. */
  async edit(command: string): Promise<void> {
    await this.#press({ commands: [command] });
  }

  async #press(key: object): Promise<void> {
    await this.layer.letNextKeyThrough();
    await this.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  }
}
