import type { Session } from '../protocol/connection';
import type { Bounds, WindowState } from '../types';

/** Place and state of a window on the screen. */
export class WindowFrame {
  lastBounds: Partial<Bounds> = {};

  constructor(
    private readonly browser: Session,
    private readonly targetId: string,
    private readonly minSize = { width: 0, height: 0 },
  ) {}

  async bounds(): Promise<Bounds> {
    const { left = 0, top = 0, width = 0, height = 0 } = (await this.#window()).bounds;
    const bounds = { x: left, y: top, width, height };
    this.lastBounds = bounds;
    return bounds;
  }

  async setBounds({ x, y, width, height }: Partial<Bounds>): Promise<void> {
    const { windowId } = await this.#window();
    await this.browser.send('Browser.setWindowBounds', {
      windowId,
      bounds: { left: x, top: y, width, height },
    });
  }

  /** The window manager knows no smallest size for the window, so it grows back. */
  async keepMinimum(): Promise<void> {
    try {
      const { width, height } = await this.bounds();
      const { minSize } = this;
      if ((width >= minSize.width && height >= minSize.height) || (await this.state()) !== 'normal') return;
      await this.setBounds({
        width: Math.max(width, minSize.width),
        height: Math.max(height, minSize.height),
      });
    } catch {
      // It has just been closed.
    }
  }

  async state(): Promise<WindowState> {
    return (await this.#window()).bounds.windowState ?? 'normal';
  }

  async setState(windowState: WindowState): Promise<void> {
    const { windowId } = await this.#window();
    const wasFullscreen = (await this.state()) === 'fullscreen';
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    // The first step out of full screen may lead to a maximised window.
    if (wasFullscreen && windowState === 'normal') {
      await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    }
  }

  async restore(): Promise<void> {
    if ((await this.state()) === 'minimized') await this.setState('normal');
  }

  #window() {
    return this.browser.send('Browser.getWindowForTarget', { targetId: this.targetId });
  }
}
