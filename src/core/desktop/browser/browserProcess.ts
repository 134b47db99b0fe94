import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join, parse } from 'node:path';
import { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { spawnChild } from '../../../node/process/spawnChild';
import { Connection } from '../protocol/connection';
import { within } from '../timeLimit';
import type { DesktopOptions, Screen } from '../types';
import { browserArguments, laterStartArguments } from './commandLine';
import { allowLoopbackCookies, usableProfile } from './profile';

const START_TRIES = 25;
/** The browser's exit code where it cannot run at all, as without a display. While its profile is held it has others. */
const CANNOT_RUN = 1;
const TRY_AGAIN_MS = 200;
const CLOSE_LIMIT_MS = 5_000;

/** The browser without any window, listening on a private pipe. */
export class BrowserProcess {
  readonly exited: Promise<void>;

  private constructor(
    readonly connection: Connection,
    readonly version: string,
    readonly scriptEngine: string,
    private readonly child: ChildProcess,
    private readonly program: string,
    private readonly options: DesktopOptions,
    readonly blankPage: string,
  ) {
    this.exited = ended(child);
  }

  /** A browser that is just ending still holds the profile; the new one then gives up at once and is tried again. */
  static async start(program: string, wanted: DesktopOptions): Promise<BrowserProcess> {
    const options = { ...wanted, profileDir: usableProfile(program, wanted.profileDir) };
    const blankPage = writeBlankPage(options);
    allowLoopbackCookies(options.profileDir);
    for (let tries = 0; tries < START_TRIES; ) {
      const child = spawnChild(program, browserArguments(options, blankPage), {
        // In a group of its own, so that Ctrl+C in the starting terminal does not end it before the pages have saved.
        detached: true,
        // What the last one says tells why none starts.
        stdio: ['ignore', 'ignore', tries < START_TRIES - 1 ? 'ignore' : 'inherit', 'pipe', 'pipe'],
      });
      // Before it answers, it does not notice that nobody is there any more.
      const end = () => child.kill('SIGKILL');
      process.once('exit', end);
      const connection = connectTo(child);
      const answer = connection.browser.send('Browser.getVersion').catch(() => undefined);
      const running = await Promise.race([answer, ended(child)]);
      // Its pipe closes a moment before it ends, and only its end tells why.
      if (!running) await within(CLOSE_LIMIT_MS, ended(child), 'The end').catch(end);
      process.off('exit', end);
      if (running) {
        const version = running.product.replace(/^.*\//, '');
        return new BrowserProcess(connection, version, running.jsVersion, child, program, options, blankPage);
      }
      if (child.exitCode === CANNOT_RUN) tries = Math.max(tries, START_TRIES - 2);
      // One that somebody has ended says nothing of the next.
      if (!isToldToEnd(child)) tries += 1;
      await wait(TRY_AGAIN_MS);
    }
    throw new Error(`${program} did not start. What it says about that stands above.`);
  }

  /** What ended it; undefined while it runs, and when it went because somebody told it to. */
  get failure(): string | undefined {
    const { exitCode, signalCode } = this.child;
    if (isToldToEnd(this.child)) return undefined;
    return signalCode ?? (exitCode ? `exit code ${exitCode}` : undefined);
  }

  /** Undefined when it has ended instead of doing what was asked. */
  async unlessEnded<T>(asked: Promise<T>): Promise<T | undefined> {
    const done = asked.catch(async (error) => {
      if (!this.connection.hasEnded) throw error;
      await this.exited;
      return undefined;
    });
    return Promise.race([done, this.exited.then(() => undefined)]);
  }

  /** Which of the installed browsers it is. */
  get name(): string {
    return parse(this.program).name;
  }

  async openBlankWindow(): Promise<void> {
    const { blankPage, program, options, connection } = this;
    if (options.headless) {
      await connection.browser.send('Target.createTarget', { url: blankPage, newWindow: true });
      return;
    }
    const args = laterStartArguments(options, blankPage);
    if (await sendLaunch(options.profileDir, program, args)) return;
    const later = spawnChild(program, args, { detached: true, stdio: 'ignore' });
    // Where the first browser is gone, this one would stay, and nobody could speak to it.
    await Promise.race([ended(later), this.exited.then(() => later.kill('SIGKILL'))]);
  }

  /**
   * For a link that macOS has brought here. Given to `open` as an address, it would come back; as the argument of one
   * more start of the same application it reaches the browser with the user's own profile, which runs or starts.
   */
  openInUsersOwn(address: string): void {
    const application = join(this.program, '../../..');
    const args = ['-n', '-a', application, '--args', address];
    const opener = spawnChild('/usr/bin/open', args, { stdio: 'ignore' });
    opener.on('error', (error) => console.error('[Browser] A link could not be passed on:', error.message));
  }

  async allowPages(permissions: string[]): Promise<void> {
    await Promise.all(
      permissions.map((name) =>
        this.connection.browser.send('Browser.setPermission', { permission: { name }, setting: 'granted' }),
      ),
    );
  }

  async screens(): Promise<Screen[]> {
    const { screenInfos } = await this.connection.browser.send('Emulation.getScreenInfos');
    return screenInfos.map((screen) => ({
      id: screen.id,
      primary: screen.isPrimary,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: {
        x: screen.availLeft,
        y: screen.availTop,
        width: screen.availWidth,
        height: screen.availHeight,
      },
      scaleFactor: screen.devicePixelRatio,
    }));
  }

  async close(): Promise<void> {
    this.connection.browser.send('Browser.close').catch(() => {});
    await within(CLOSE_LIMIT_MS, this.exited, 'Closing the browser').catch(() => this.child.kill('SIGKILL'));
  }
}

/** A file, because a page of a file comes up fastest in a window that shows one already. At once, as all else waits. */
function writeBlankPage({ profileDir, className, background = '#fff' }: DesktopOptions): string {
  const file = join(profileDir, 'blank.html');
  mkdirSync(profileDir, { recursive: true, mode: 0o700 });
  const style = `<style>html { background: ${background} }</style>`;
  writeFileSync(file, `<!doctype html><title>${className}</title>${style}`);
  return pathToFileURL(file).href;
}

function connectTo({ stdio: [, , , output, input] }: ChildProcess): Connection {
  if (!(output instanceof Writable && input instanceof Readable)) throw new Error('The browser has no pipe');
  return new Connection(output, input);
}

/** Before it is ready to go in good order, a signal ends it at once. */
function isToldToEnd({ signalCode }: ChildProcess): boolean {
  return signalCode === 'SIGTERM' || signalCode === 'SIGINT' || signalCode === 'SIGHUP';
}

async function ended(child: ChildProcess): Promise<undefined> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  await once(child, 'exit');
}

/**
 * A second start of the browser does nothing but send its arguments to the first through a socket in the profile.
 * Sending them here saves that start, which is half of the time that a window takes. False when nobody took them.
 */
async function sendLaunch(profileDir: string, program: string, args: string[]): Promise<boolean> {
  if (process.platform === 'win32') return false;
  const socket = connect(join(profileDir, 'SingletonSocket'));
  try {
    socket.end(['START', process.cwd(), program, ...args].join('\0'));
    const [answer] = await once(socket, 'data', { signal: AbortSignal.timeout(ANSWER_LIMIT_MS) });
    return String(answer) === 'ACK';
  } catch {
    return false;
  } finally {
    socket.destroy();
  }
}

const ANSWER_LIMIT_MS = 2_000;
