import { once } from 'node:events';
import { createServer } from 'node:net';

/** A port for a backend beside a running application: to the backend, port 0 means its usual one. */
export async function freePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address();
  await once(server.close(), 'close');
  return String(port);
}
