/**
 * Keeps a set of listeners for each event, so a function added twice is called once and removed by
 * either returned function.
 */
type Listener<T> = (info: T) => void;

/** Who wants to hear of which event. */
export class Listeners<Events> {
  #byEvent: { [K in keyof Events]?: Set<Listener<Events[K]>> } = {};

  add<K extends keyof Events>(event: K, listener: Listener<Events[K]>): () => void {
    const listeners = this.#byEvent[event] ?? new Set<Listener<Events[K]>>();
    this.#byEvent[event] = listeners;
    listeners.add(listener);
    return () => listeners.delete(listener);
  }

  /** False when nobody listens. */
  emit<K extends keyof Events>(event: K, info: Events[K]): boolean {
    // A copy, so listeners added or removed during the calls count from the next event on.
    const listeners = [...(this.#byEvent[event] ?? [])];
    for (const listener of listeners) listener(info);
    return listeners.length > 0;
  }
}
