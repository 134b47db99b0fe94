import type { Session } from '../protocol/connection';

interface Frame {
  parentId: string | undefined;
  url: string;
}

/** The frames of all windows, whichever process of the browser draws them. */
export class FrameTree {
  #frames = new Map<string, Frame>();
  #awaited = new Map<string, (() => void)[]>();

  /** Keeps the tree true to what the session of a page, or of a frame in another process, tells. */
  follow(session: Session): void {
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
      this.add(frameId, { parentId: parentFrameId, url: 'about:blank' });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      const parentId = frame.parentId ?? this.#frames.get(frame.id)?.parentId;
      this.add(frame.id, { parentId, url: frame.url });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const frame = this.#frames.get(frameId);
      if (frame) frame.url = url;
    });
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      // A swapped frame lives on in another process.
      if (reason === 'remove') this.#frames.delete(frameId);
    });
  }

  add(id: string, frame: Frame): void {
    this.#frames.set(id, frame);
    for (const tell of this.#awaited.get(id) ?? []) tell();
    this.#awaited.delete(id);
  }

  removeWindow(mainId: string): void {
    const gone = [...this.#frames.keys()].filter((id) => this.path(id).at(-1) === mainId);
    for (const id of gone) this.#frames.delete(id);
  }

  /** The frame and those that hold it, up to the main one; empty for a frame that is gone. */
  path(id: string): string[] {
    const frame = this.#frames.get(id);
    if (!frame) return [];
    return [id, ...(frame.parentId === undefined ? [] : this.path(frame.parentId))];
  }

  url(id: string): string {
    return this.#frames.get(id)?.url ?? '';
  }

  /** Pages tell of their frames, the browser of requests: a request can be known before its frame is. */
  known(id: string): Promise<void> {
    if (this.#frames.has(id)) return Promise.resolve();
    return new Promise((resolve) => {
      this.#awaited.set(id, [...(this.#awaited.get(id) ?? []), resolve]);
    });
  }
}
