/** A timer that runs once, can be moved, and does not keep the process alive. */
export class OneShot {
  private handle: NodeJS.Timeout | undefined;

  get isArmed(): boolean {
    return this.handle !== undefined;
  }

  start(delayMs: number, run: () => void): void {
    this.stop();
    this.handle = setTimeout(() => {
      this.handle = undefined;
      run();
    }, delayMs);
    this.handle.unref();
  }

  stop(): void {
    clearTimeout(this.handle);
    this.handle = undefined;
  }
}
