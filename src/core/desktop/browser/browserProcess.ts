import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { Connection } from '../protocol/connection';
import type { DesktopOptions } from '../types';
import { browserArguments, browserEnvironment, laterStartArguments } from './commandLine';
import { sendLaunch } from './launchMessage';

const START_TRIES = 25;
const TRY_AGAIN_MS = 200;

/** The browser without any window, listening on a private pipe. */
export class BrowserProcess {
  readonly exited: Promise<void>;

  private constructor(
    readonly connection: Connection,
    readonly product: string,
    readonly scriptEngine: string,
    child: ChildProcess,
    private readonly program: string,
    private readonly options: DesktopOptions,
  ) {
    this.exited = ended(child);
  }

  /** A browser that is just ending still holds the profile; the new one then gives up at once and is tried again. */
  static async start(program: string, options: DesktopOptions): Promise<BrowserProcess> {
    for (let tries = 0; tries < START_TRIES; tries += 1) {
      const child = spawn(program, browserArguments(options), {
        // In a group of its own, so that Ctrl+C in the starting terminal does not end it before the pages have saved.
        detached: true,
        env: browserEnvironment(options),
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      });
      const connection = new Connection(child.stdio[3] as Writable, child.stdio[4] as Readable);
      const version = await Promise.race([
        connection.browser.send('Browser.getVersion').catch(() => undefined),
        ended(child),
      ]);
      if (version) {
        return new BrowserProcess(connection, version.product, version.jsVersion, child, program, options);
      }
      await wait(TRY_AGAIN_MS);
    }
    throw new Error(`The browser ${program} did not start`);
  }

  async openAppWindow(url: string): Promise<void> {
    const args = laterStartArguments(this.options, url);
    if (await sendLaunch(this.options.profileDir, this.program, args)) return;
    const child = spawn(this.program, args, {
      detached: true,
      env: browserEnvironment(this.options),
      stdio: 'ignore',
    });
    await ended(child);
  }
}

async function ended(child: ChildProcess): Promise<undefined> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  await once(child, 'exit');
}
