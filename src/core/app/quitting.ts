import { spawnChild } from '../../node/process/spawnChild';

export interface QuitSteps {
  /** Hands over the arguments of each later launch, also of those that wait for the first window. */
  takeLaunches(listener: (args: string[]) => void): void;
  /** Ends when no process of a terminal is left. */
  endTerminals(): Promise<void>;
  /** Ends when every page has saved and the browser is gone. */
  closeWindows(): Promise<void>;
  saveFiles(): Promise<unknown>;
  shutDownBackend(): Promise<void>;
  /** From now on another launch is a first one. */
  releaseInstance(): Promise<void>;
  exit(): void;
}

/** The way out of the application: once begun it is walked to its end, in this order. */
export class Quitting {
  #begun = false;
  #nextLaunch: string[] | undefined;

  constructor(private readonly steps: QuitSteps) {}

  get begun(): boolean {
    return this.#begun;
  }

  async begin(): Promise<void> {
    if (this.#begun) return;
    this.#begun = true;
    const { endTerminals, closeWindows, saveFiles, shutDownBackend, releaseInstance, exit } = this.steps;
    // A launch that comes too late to open a window here starts the application anew.
    this.steps.takeLaunches((args) => {
      this.#nextLaunch = args;
    });
    const steps = [
      endTerminals,
      closeWindows,
      // Until they closed, the pages may have started others.
      endTerminals,
      saveFiles,
      shutDownBackend,
      releaseInstance,
    ];
    for (const step of steps) {
      try {
        await step();
      } catch (error) {
        console.error('[Quit]', error);
      }
    }
    if (this.#nextLaunch) startAnew(this.#nextLaunch);
    exit();
  }
}

function startAnew(args: string[]): void {
  const program = [...process.execArgv, ...process.argv.slice(1, 2)];
  spawnChild(process.execPath, [...program, ...args], { detached: true, stdio: 'ignore' }).unref();
}
