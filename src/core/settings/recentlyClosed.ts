const LIMIT = 500;

/** Ids of the sessions that were closed last. An id that is already there keeps its place. */
export class RecentlyClosed {
  readonly #ids = new Set<string>();

  add(sessionId: string): void {
    this.#ids.add(sessionId);
    if (this.#ids.size <= LIMIT) return;
    for (const oldest of this.#ids) {
      this.#ids.delete(oldest);
      break;
    }
  }

  delete(sessionId: string): void {
    this.#ids.delete(sessionId);
  }

  has(sessionId: string): boolean {
    return this.#ids.has(sessionId);
  }
}
