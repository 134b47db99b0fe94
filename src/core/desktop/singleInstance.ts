import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { lstat, mkdir, open, rm, stat } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { within } from './timeLimit';

export interface FirstInstance {
  /** Hears the arguments of every later launch; those from before it was set come at once. */
  onLaunch(listener: (args: string[]) => void): void;
  /** The next launch is a first one again. */
  release(): Promise<void>;
}

/**
 * The first program that claims a folder keeps it while it lives, however it ends. A later one hands its launch to
 * the first and gets undefined: it should end.
 */
export async function claimInstance(
  folder: string,
  args: string[],
  send: Send = sendHere,
): Promise<FirstInstance | undefined> {
  const path = await socketPath(folder);
  for (;;) {
    const first = await listen(path, send);
    if (first) return first;
    if (await handOver(path, args, send)) return;
    const claimed = await replaceDeadSocket(path, args, send);
    if (claimed !== 'again') return claimed;
  }
}

/** Hands a launch to the first program without claiming anything; false when none runs. */
export async function handOverLaunch(folder: string, args: string[]): Promise<boolean> {
  return handOver(await socketPath(folder), args, sendHere);
}

/** How one side tells the other all that it has to say. */
type Send = (socket: Socket, text: string) => void;

const sendAndEnd: Send = (socket, text) => void socket.end(text);
/** A pipe of Windows closes for both sides at once, so a line break ends what is said. */
export const sendALine: Send = (socket, text) => void socket.write(`${text}\n`);
const sendHere = process.platform === 'win32' ? sendALine : sendAndEnd;

const ANSWER_LIMIT_MS = 10_000;
const LOCK_LIFE_MS = 5_000;
const LOCK_WAIT_MS = 20;
/** What the system takes as a socket's path, the closing NUL left out; macOS has the lower limit. */
const PATH_LIMIT = 103;

async function listen(path: string, send: Send): Promise<FirstInstance | undefined> {
  const launches: string[][] = [];
  let tell = (args: string[]): void => void launches.push(args);
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // One that was ended in the middle would keep the server open for ever.
    receive(socket, send).then(
      (args) => tell(args),
      () => socket.destroy(),
    );
  });
  if (!(await startListening(server, path))) return;
  return {
    onLaunch(listener) {
      tell = listener;
      for (const args of launches.splice(0)) listener(args);
    },
    release: () => new Promise((resolve) => server.close(() => resolve())),
  };
}

function startListening(server: Server, path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(path, () => resolve(true));
    server.unref();
  });
}

async function receive(socket: Socket, send: Send): Promise<string[]> {
  socket.on('error', () => {});
  const args: unknown = JSON.parse(await hear(socket));
  socket.once('end', () => socket.end());
  send(socket, 'taken');
  return Array.isArray(args) ? args.map(String) : [];
}

/** False when nobody listens, or when the listener went away before it had taken the launch. */
async function handOver(path: string, args: string[], send: Send): Promise<boolean> {
  const socket = connect({ path, allowHalfOpen: true });
  send(socket, JSON.stringify(args));
  const answer = hear(socket).catch(() => '');
  try {
    return (await within(ANSWER_LIMIT_MS, answer, 'The answer')) === 'taken';
  } catch {
    throw new Error('An instance is running but does not answer. End its process, then start again.');
  } finally {
    socket.destroy();
  }
}

/** What the other side says, up to its end or a line break. */
async function hear(socket: Socket): Promise<string> {
  let content = '';
  socket.setEncoding('utf8');
  const line = new Promise((resolve) => {
    socket.on('data', (part) => {
      content += part;
      if (content.endsWith('\n')) resolve(content);
    });
  });
  await Promise.race([line, once(socket, 'end')]);
  return content.trimEnd();
}

/** Of several that find the socket of a crashed program, one at a time looks again and takes its place. */
async function replaceDeadSocket(
  path: string,
  args: string[],
  send: Send,
): Promise<FirstInstance | undefined | 'again'> {
  const lock = `${path}.lock`;
  if (!(await takeLock(lock))) {
    await wait(LOCK_WAIT_MS);
    return 'again';
  }
  try {
    if (await handOver(path, args, send)) return;
    await rm(path, { force: true });
    return (await listen(path, send)) ?? 'again';
  } finally {
    await rm(lock, { force: true });
  }
}

async function takeLock(lock: string): Promise<boolean> {
  try {
    await (await open(lock, 'wx')).close();
    return true;
  } catch {
    const age = await stat(lock).then(
      ({ mtimeMs }) => Date.now() - mtimeMs,
      () => 0,
    );
    if (age > LOCK_LIFE_MS) await rm(lock, { force: true });
    return false;
  }
}

async function socketPath(folder: string): Promise<string> {
  const hash = createHash('sha256').update(folder).digest('hex').slice(0, 32);
  if (process.platform === 'win32') return `\\\\.\\pipe\\${hash}`;
  const path = join(folder, 'core.sock');
  if (Buffer.byteLength(path) <= PATH_LIMIT) return path;
  return join(await privateRuntimeFolder(), `${hash}.sock`);
}

async function privateRuntimeFolder(): Promise<string> {
  if (process.env.XDG_RUNTIME_DIR) return process.env.XDG_RUNTIME_DIR;
  const user = process.getuid?.();
  const folder = join(tmpdir(), `desktop-${user}`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const { uid, mode } = await lstat(folder);
  if (uid !== user || mode & 0o022) {
    throw new Error(
      `${folder} belongs to another user or can be changed by others. Remove it, then start again.`,
    );
  }
  return folder;
}
