/*
 * Runs an HTTP server on a free loopback port and keeps each request for the test to inspect. A
 * request is recorded before `beforeAnswer` is awaited, so a test can see one whose answer it
 * still holds back. Paths under `/api` get JSON, others a small page.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { repoRoot } from './application';

/** Stands in the backend's place, so that a test sees every request and decides when it is answered. */
export class RecordingBackend {
  readonly seen: IncomingMessage[] = [];
  /** Settles before a request is answered. */
  beforeAnswer: (request: IncomingMessage) => Promise<void> | void = () => {};

  private constructor(
    readonly port: number,
    private readonly server: Server,
  ) {
    server.on('request', (request, response) => this.#answer(request, response));
  }

  static async start(): Promise<RecordingBackend> {
    const server = createServer();
    // Port 0 lets the system choose, and the address can be read only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const { port } = server.address() as AddressInfo;
    return new RecordingBackend(port, server);
  }

  stop(): void {
    this.server.close();
    // Closing the server only refuses new connections. This also drops those that are idle or
    // still wait for an answer.
    this.server.closeAllConnections();
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    this.seen.push(request);
    await this.beforeAnswer(request);
    response.setHeader('X-Kest-Backend', '1');
    response.setHeader('Access-Control-Allow-Origin', '*');
    // Without this a preflight would fail for the JSON content type and for the token header.
    response.setHeader('Access-Control-Allow-Headers', '*');
    if (request.url?.startsWith('/api')) response.end(JSON.stringify({ ok: true, project_dir: repoRoot }));
    else response.setHeader('Content-Type', 'text/html').end('<p>The hub</p>');
  }
}
