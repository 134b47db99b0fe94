import type { Session } from '../protocol/connection';
import type { Bounds, WindowState } from '../types';

/** Place and state of a window on the screen. */
export class WindowFrame {
  constructor(
    private readonly browser: Session,
    private readonly targetId: string,
  ) {}

  async bounds(): Promise<Bounds> {
    const { left = 0, top = 0, width = 0, height = 0 } = (await this.#window()).bounds;
    return { x: left, y: top, width, height };
  }

  async setBounds({ x, y, width, height }: Partial<Bounds>): Promise<void> {
    const { windowId } = await this.#window();
    await this.browser.send('Browser.setWindowBounds', {
      windowId,
      bounds: { left: x, top: y, width, height },
    });
  }

  async state(): Promise<WindowState> {
    return (await this.#window()).bounds.windowState ?? 'normal';
  }

  async setState(windowState: WindowState): Promise<void> {
    const { windowId } = await this.#window();
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  }

  #window() {
    return this.browser.send('Browser.getWindowForTarget', { targetId: this.targetId });
  }
}
