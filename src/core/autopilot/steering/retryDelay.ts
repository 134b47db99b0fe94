const FIRST_MS = 2000;
const LONGEST_MS = 60_000;

/** The wait after a model call that has brought nothing. It doubles, so that a model that is down costs little. */
export class RetryDelay {
  private delayMs = 0;
  private until = 0;

  get remainingMs(): number {
    return Math.max(0, this.until - Date.now());
  }

  failed(): void {
    this.delayMs = Math.min(2 * this.delayMs || FIRST_MS, LONGEST_MS);
    this.until = Date.now() + this.delayMs;
  }

  reset(): void {
    this.delayMs = 0;
    this.until = 0;
  }
}
