import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

export type SocketEnds = Pick<Socket, 'localAddress' | 'localPort' | 'remoteAddress' | 'remotePort'>;

/**
 * Whether the program at the other end of a loopback connection runs for this user: every user of the computer can
 * reach a loopback port. Only Linux tells; elsewhere the answer is yes.
 */
export function isPeerOfThisUser(ends: SocketEnds, list = readSocketList()): boolean {
  if (list === null) return false;
  if (list === '') return true;
  const own = nameOf(ends.localAddress, ends.localPort);
  const peer = nameOf(ends.remoteAddress, ends.remotePort);
  // Whoever has hung up already cannot be told any more. What was asked could still be done.
  if (!own || !peer) return false;
  return isOfThisUser(
    parseSocketList(list).find(({ local, remote }) => local.endsWith(peer) && remote.endsWith(own)),
  );
}

/** The same for the program that listens at a loopback port; yes when none does. */
export function isListenerOfThisUser(port: number, list = readSocketList()): boolean {
  if (list === null) return false;
  const names = ['127.0.0.1', '0.0.0.0', '::1'].map((address) => nameOf(address, port) ?? '');
  return parseSocketList(list)
    .filter(({ state, local }) => state === LISTENING && names.some((name) => local.endsWith(name)))
    .every(isOfThisUser);
}

interface ListedSocket {
  local: string;
  remote: string;
  state: string;
  user: number;
  /** 0 once its program has let go of it: the user then says nothing. */
  inode: number;
}

const LISTENING = '0A';

function isOfThisUser(socket: ListedSocket | undefined): boolean {
  return !!socket?.inode && [0, process.getuid?.()].includes(socket.user);
}

const LISTS = ['/proc/net/tcp', '/proc/net/tcp6'];

/**
 * The lists for both versions of the protocol: the older addresses are found at the end of newer ones too. Empty where
 * the system does not tell; null when it could not just now, which somebody may have brought about.
 */
export function readSocketList(paths = process.platform === 'linux' ? LISTS : []): string | null {
  try {
    return paths.map(readIfAllowed).join('');
  } catch {
    return null;
  }
}

function readIfAllowed(path: string): string {
  try {
    return readFileSync(path, 'latin1');
  } catch (error) {
    const code = error instanceof Error && 'code' in error && error.code;
    if (code === 'ENOENT' || code === 'EACCES') return '';
    throw error;
  }
}

function parseSocketList(list: string): ListedSocket[] {
  return list.split('\n').map((line) => {
    const [, local = '', remote = '', state = '', , , , user, , inode] = line.trim().split(/\s+/);
    return { local, remote, state, user: Number(user), inode: Number(inode) };
  });
}

/** As the list writes "127.0.0.1" and a port: "0100007F:1F90". Of the newer addresses it knows only "::1". */
function nameOf(address: string | undefined, port: number | undefined): string | undefined {
  if (port === undefined) return undefined;
  const hex = (value: number, digits: number) => value.toString(16).toUpperCase().padStart(digits, '0');
  if (address === '::1') return `${'01000000'.padStart(32, '0')}:${hex(port, 4)}`;
  const parts = /(\d+)\.(\d+)\.(\d+)\.(\d+)$/.exec(address ?? '')?.slice(1);
  if (!parts) return undefined;
  return `${parts
    .reverse()
    .map((part) => hex(Number(part), 2))
    .join('')}:${hex(port, 4)}`;
}
