/*
 * Finds out about ports by listening on one briefly. The port is closed again before the answer is
 * given, so the caller can listen there itself, but another program may take it in between.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { listenAsLocalhost } from '../../../node/listen';

export async function isTcpPortFree(port: number): Promise<boolean> {
  return (await listenOnce(port)) !== undefined;
}

/** A port that the system chooses; undefined when it has none. */
export function pickFreeTcpPort(): Promise<number | undefined> {
  return listenOnce(0);
}

async function listenOnce(port: number): Promise<number | undefined> {
  const server = createServer();
  try {
    const own = await listenAsLocalhost(server, createServer(), port);
    server.close();
    await once(server, 'close');
    return own;
  } catch {
    return undefined;
  }
}
