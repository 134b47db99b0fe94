import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { BODY_LIMIT } from './hookBody';

const LOOPBACK_HOST = /^(?:127\.0\.0\.1|localhost|\[::1\])(?::\d+)?$/i;

/**
 * The endpoint to which the agent tools post, at /hook on the loopback interface. No web page can use it, and
 * whoever posts learns nothing: a refused post is answered like an accepted one.
 */
export function createHookServer(onPost: (body: unknown) => void): Server {
  const server = createServer((request, response) => {
    const refusal = refuse(request);
    if (refusal) answer(response, ...refusal);
    else receive(request, response, onPost);
  });
  server.on('upgrade', (_request, socket) => {
    socket.on('error', () => socket.destroy());
    socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
  });
  return server.unref();
}

function refuse({ headers, method, url }: IncomingMessage): [number, string] | undefined {
  if (!LOOPBACK_HOST.test(headers.host ?? '')) return [403, 'Forbidden host.'];
  if (headers.origin !== undefined || headers['sec-fetch-site'] !== undefined) {
    return [403, 'Forbidden cross-origin request.'];
  }
  return method === 'POST' && url === '/hook' ? undefined : [404, 'Not found.'];
}

function receive(request: IncomingMessage, response: ServerResponse, onPost: (body: unknown) => void): void {
  let text = '';
  request.setEncoding('utf8');
  request.on('data', (part: string) => {
    if (response.headersSent) return;
    text += part;
    if (text.length <= BODY_LIMIT) return;
    text = '';
    request.pause();
    response.setHeader('Connection', 'close');
    answer(response, 413, 'Payload too large.');
  });
  request.on('error', () => answer(response, 200));
  request.on('end', () => {
    if (response.headersSent) return;
    try {
      onPost(JSON.parse(text));
    } catch {
      // The tool is not to blame, and could not help it.
    }
    answer(response, 200);
  });
}

function answer(response: ServerResponse, status: number, error?: string): void {
  if (response.headersSent) return;
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify(error ? { ok: false, error } : {}));
}
