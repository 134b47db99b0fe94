import type { KeyRule, LayerCommands } from '../page/types';
import type { World } from './frameSessions';
import { LAYER_COMMANDS } from './pageScripts';

/** The layer's scripts in the frames of one window. */
export class LayerWorlds {
  #main: World | undefined;
  #frames: World[] = [];
  #keys: KeyRule[] = [];

  /** The script of a frame has started; frames of other documents are forgotten when they do not answer. */
  add(world: World, isMain: boolean): void {
    if (isMain) {
      this.#main = world;
      this.#frames = [];
    }
    this.#frames.push(world);
    void run(world, 'setKeys', [this.#keys]).catch(() => {});
  }

  /** Runs a command in the window's own page; without a page there is nothing to do. */
  async call<K extends keyof LayerCommands>(
    command: K,
    ...args: Parameters<LayerCommands[K]>
  ): Promise<void> {
    if (this.#main) await run(this.#main, command, args, true);
  }

  setKeys(keys: KeyRule[]): void {
    this.#keys = keys;
    void this.#callAll('setKeys', keys);
  }

  /** Whichever frame has the focus. */
  letNextKeyThrough(): Promise<void> {
    return this.#callAll('letNextKeyThrough');
  }

  async #callAll<K extends keyof LayerCommands>(
    command: K,
    ...args: Parameters<LayerCommands[K]>
  ): Promise<void> {
    await Promise.all(
      this.#frames.map((world) =>
        run(world, command, args).catch(() => {
          this.#frames = this.#frames.filter((other) => other !== world);
        }),
      ),
    );
  }
}

/** What runs by a `userGesture` counts as a press in that frame: its page may then take the keyboard. */
async function run(
  { session, contextId }: World,
  command: string,
  args: unknown[],
  userGesture = false,
): Promise<void> {
  const { exceptionDetails } = await session.send('Runtime.evaluate', {
    contextId,
    expression: `window[${JSON.stringify(LAYER_COMMANDS)}].${command}(...${JSON.stringify(args)})`,
    userGesture,
    awaitPromise: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
}
