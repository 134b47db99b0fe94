import { isSameSignature } from '../screen/signature';

const FIRST_MS = 2000;
/** After three failures in a row. */
const LONG_MS = 8000;
const LONGEST_MS = 60_000;

/** Keeps a model that is down, or a screen that changes by itself, from costing calls all night. */
export class RetryDelay {
  private delayMs = 0;
  private until = 0;
  private request: string | undefined;

  get isLong(): boolean {
    return this.delayMs >= LONG_MS;
  }

  /** Another permission request than the one that has failed does not wait. */
  remainingMs(request?: string): number {
    return this.isAnother(request) ? 0 : Math.max(0, this.until - Date.now());
  }

  noteFailure(request?: string): void {
    if (this.isAnother(request)) this.reset();
    this.delayMs = Math.min(LONGEST_MS, this.delayMs * 2 || FIRST_MS);
    this.until = Date.now() + this.delayMs;
    this.request = request;
  }

  reset(): void {
    this.delayMs = 0;
    this.until = 0;
  }

  private isAnother(request: string | undefined): boolean {
    return request !== undefined && !isSameSignature(request, this.request);
  }
}
