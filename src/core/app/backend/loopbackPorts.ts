import { once } from 'node:events';
import { createServer } from 'node:net';

const HOST = '127.0.0.1';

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
    server.listen(port, HOST);
    await once(server, 'listening');
    const address = server.address();
    server.close();
    await once(server, 'close');
    return typeof address === 'object' ? address?.port : undefined;
  } catch {
    return undefined;
  }
}
