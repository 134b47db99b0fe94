import { once } from 'node:events';
import type { Server } from 'node:net';

export const LOOPBACK = '127.0.0.1';
const LOOPBACK_IPV6 = '::1';
const WITHOUT_IPV6 = ['EADDRNOTAVAIL', 'EAFNOSUPPORT'];

/** Gives the port, which the system chooses for 0. Fails with the system's error. */
export async function listen(server: Server, port: number, host: string): Promise<number> {
  server.listen(port, host);
  await once(server, 'listening');
  const address = server.address();
  return address !== null && typeof address === 'object' ? address.port : port;
}

/**
 * Lets two servers share a port at both addresses of "localhost": a browser may try either, and would take whoever
 * else listens there for this program. The second server ends with the first.
 */
export async function listenAsLocalhost(server: Server, second: Server, port: number): Promise<number> {
  const own = await listen(server, port, LOOPBACK);
  try {
    await listen(second, own, LOOPBACK_IPV6);
  } catch (error) {
    const code = error instanceof Error && 'code' in error ? String(error.code) : '';
    if (WITHOUT_IPV6.includes(code)) return own;
    server.close();
    await once(server, 'close');
    if (port === 0 && code === 'EADDRINUSE') return listenAsLocalhost(server, second, port);
    throw error;
  }
  server.once('close', () => second.close());
  return own;
}
