import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';

/**
 * A second start of the browser does nothing but send its arguments to the first through a socket in the profile.
 * Sending them here saves that start, which is half of the time that a window takes. False when nobody took them.
 */
export async function sendLaunch(profileDir: string, program: string, args: string[]): Promise<boolean> {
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
