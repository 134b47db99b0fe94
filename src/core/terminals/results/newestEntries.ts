/** Values by key, of which the oldest are dropped. What is stored again keeps its age. */
export class NewestEntries<T> {
  private readonly entries = new Map<string, T>();

  constructor(private readonly limit: number) {}

  get(key: string): T | undefined {
    return this.entries.get(key);
  }

  set(key: string, value: T): void {
    this.entries.set(key, value);
    const [oldest] = this.entries.keys();
    if (this.entries.size > this.limit && oldest !== undefined) this.entries.delete(oldest);
  }

  /** The oldest first. */
  values(): T[] {
    return [...this.entries.values()];
  }
}
