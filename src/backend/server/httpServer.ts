/*
 * Answers HTTP requests on the loopback interface with the handlers of the route tables. A request
 * first passes the checks of origin and user, then dispatch finds and calls its handler, render
 * turns the Answer into bytes, and send writes them. An error on the way becomes an Answer as well
 * and leaves by the same path, unless the client has gone or the headers are out; then the
 * response is destroyed. Two servers can share one router and one port, and close() ends both.
 */
import { readFile } from 'node:fs/promises';
import {
  createServer,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type Server,
  type ServerResponse,
} from 'node:http';
import { LOOPBACK, listen, listenAsLocalhost } from '../../node/listen';
import { isPeerOfThisUser } from '../../node/socketUsers';
import { withLanguageMetadata } from '../../shared/language/authoredText';
import { type Answer, failure, isStatus, NOT_STORED, notFound } from './answers';
import {
  confineToPreviewAssets,
  hasValidLocalClientToken,
  header,
  isAllowedStudioHttpRequest,
  mayReadAnswers,
} from './gate';
import { jsonBytes } from './jsonBytes';
import { drain, RequestAborted, readBodyJson } from './requestBody';
import { Router, type RouteTable } from './router';

const JSON_TYPE = 'application/json; charset=utf-8';

export interface BackendServer {
  /** Whoever closes it ends the whole. */
  server: Server;
  port: number;
  /** Without a final slash. */
  url: string;
  /** Stops listening and ends every open connection at once. */
  close(): Promise<void>;
}

export interface ListenOptions {
  port?: number;
  host?: string;
}

/** Serves the routes on the loopback interface. Fails with the system's error when the port cannot be had. */
export async function startStudioBackendServer(
  tables: readonly RouteTable[],
  { port = 8772, host = LOOPBACK }: ListenOptions = {},
): Promise<BackendServer> {
  const router = new Router(tables);
  const server = createStudioHttpServer(router);
  // Listens only when the host is LOOPBACK. Otherwise it stays idle, and closing it later still
  // resolves, because closeNow ignores the error that close() then reports.
  const second = createStudioHttpServer(router);
  const boundPort =
    host === LOOPBACK ? await listenAsLocalhost(server, second, port) : await listen(server, port, host);
  return {
    server,
    port: boundPort,
    url: `http://${host}:${boundPort}`,
    close: async () => {
      await Promise.all([server, second].map(closeNow));
    },
  };
}

function closeNow(server: Server): Promise<void> {
  // close() by itself waits for open connections to finish, and a kept-alive one could hold it up
  // for long. Ending them right afterwards lets the callback come at once.
  return new Promise((resolve) => {
    server.close(() => resolve());
    server.closeAllConnections();
  });
}

/** A server that does not listen yet. */
export function createStudioHttpServer(router: Router): Server {
  // Without this option Node itself would answer a request that lacks a Host header with 400. This
  // way it reaches the checks below.
  const server = createServer({ requireHostHeader: false }, (request, response) => {
    handleStudioHttpRequest(router, request, response).catch((error) => {
      // A client that went away is an everyday event and is not logged. In either case the
      // response may be half written, so it can only be broken off.
      if (!(error instanceof RequestAborted)) console.error(error);
      response.destroy();
    });
  });
  server.on('upgrade', (_request, socket) => {
    // An 'error' event without a listener would be thrown and could end the whole process.
    socket.on('error', () => socket.destroy());
    // A client may keep its side open, which would hold up the end of the server.
    socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n', () => socket.destroy());
  });
  return server;
}

export async function handleStudioHttpRequest(
  router: Router,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  confineToPreviewAssets(request);
  // Decided from the request's headers and its connection, before any of the body is read. The
  // refusal does not go through writeAnswer, so it carries none of the headers set by
  // applyCorsHeaders.
  if (!isAllowedStudioHttpRequest(request) || !isFromThisUser(request)) {
    const refusal = { ok: false, error: 'Forbidden cross-origin or non-loopback request' };
    response.writeHead(403, { 'Content-Type': JSON_TYPE }).end(JSON.stringify(refusal));
    return;
  }
  try {
    await writeAnswer(request, response, await dispatch(router, request));
  } catch (error) {
    // Once the headers are out no second answer can be started. Rethrowing leaves it to
    // createStudioHttpServer to destroy the response.
    if (error instanceof RequestAborted || response.headersSent) throw error;
    await writeAnswer(request, response, answerToError(error));
  }
}

/** A connection keeps its other end, so that one look is enough. */
const knownPeers = new WeakSet<IncomingMessage['socket']>();

/** Whoever may ask can have commands run. Nobody else has the token of this user's windows. */
function isFromThisUser(request: IncomingMessage): boolean {
  const { socket } = request;
  // The cheap tests come before the look at the system's list. A connection admitted by its token
  // is not remembered, so its next request is tested afresh.
  if (knownPeers.has(socket) || hasValidLocalClientToken(request)) return true;
  // The system's list can miss a connection while others come and go.
  if (!isPeerOfThisUser(socket) && !isPeerOfThisUser(socket)) return false;
  knownPeers.add(socket);
  return true;
}

export async function writeAnswer(
  request: IncomingMessage,
  response: ServerResponse,
  answer: Answer,
): Promise<void> {
  // Rendered before anything is set on the response: if this fails, the caller can still send an
  // error in its place.
  const content = await render(answer);
  if (!content.isPlainPage) applyCorsHeaders(request, response);
  await send(request, response, content);
}

async function dispatch(router: Router, request: IncomingMessage): Promise<Answer> {
  const method = (request.method || 'GET').toUpperCase();
  if (method === 'OPTIONS') return { status: 204, body: '' };
  const target = request.url ?? '/';
  // A target such as "//" cannot be resolved even with a base. The base only completes the path;
  // nothing connects to it.
  if (!URL.canParse(target, 'http://127.0.0.1')) return failure(400, 'Malformed request URL');
  const { pathname, search, searchParams } = new URL(target, 'http://127.0.0.1');
  if (method !== 'GET' && method !== 'POST') return { status: 405, body: 'Method Not Allowed' };

  // Reading comes before the lookup, so a body that is too long or malformed is refused even where
  // no route exists. A request that breaks off rejects here, before a handler could have had any
  // effect.
  const body = method === 'POST' ? await readBodyJson(request) : {};
  const route = router.find(method, pathname);
  if (!route) return notFound();
  const query = (name: string) => searchParams.get(name) ?? undefined;
  const { headers, socket } = request;
  // A function and not a value, so that a long-running handler can ask again later.
  const isAwaited = () => !socket.destroyed;
  return route.handler({ rest: route.rest, query, search, body, headers, isAwaited });
}

function answerToError(error: unknown): Answer {
  const status = error instanceof Error && 'status' in error ? error.status : undefined;
  const message = (error instanceof Error && error.message) || String(error);
  // Only an error status is taken over: 409 stays 409, while 200, 1 or "x" becomes 500. An error
  // with an empty message is described by its name.
  return failure(isStatus(status, 400) ? status : 500, message);
}

/** The core knows its backend by the first header; pages may read the answer only when they are trusted. */
export function applyCorsHeaders(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('X-Kest-Backend', '1');
  const origin = header(request, 'origin');
  if (origin && mayReadAnswers(origin, request)) {
    response.setHeader('Access-Control-Allow-Origin', origin);
    response.setHeader('Vary', 'Origin');
  }
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, OPTIONS');
  response.setHeader(
    'Access-Control-Allow-Headers',
    'Content-Type, X-Kest-Shutdown-Token, X-Kest-Local-Token, X-Varnet-Shutdown-Token, X-Varnet-Local-Token',
  );
}

interface Content extends Pick<Answer, 'afterwards' | 'isPlainPage'> {
  status: number;
  headers: OutgoingHttpHeaders;
  body: Buffer;
}

async function render(answer: Answer): Promise<Content> {
  const { status = 200, headers, afterwards, isPlainPage } = answer;
  if ('json' in answer) {
    const type = { 'Content-Type': JSON_TYPE, 'Cache-Control': NOT_STORED };
    const body = jsonBytes(withLanguageMetadata(answer.json));
    // The answer's own headers come last and can replace the defaults.
    return { status, headers: { ...type, ...headers }, body, afterwards };
  }
  if ('file' in answer) {
    // Any failure to read counts as not found, not just a missing file. An empty file is still
    // served, since an empty Buffer is truthy.
    const body = await readFile(answer.file).catch(() => undefined);
    if (!body) return render(notFound());
    return { status, headers: { 'Content-Type': answer.type, ...headers }, body };
  }
  return { status, headers: { ...headers }, body: Buffer.from(answer.body), afterwards, isPlainPage };
}

async function send(
  request: IncomingMessage,
  response: ServerResponse,
  { status, headers, body, afterwards }: Content,
): Promise<void> {
  // Registered before sending, so that it cannot be missed. 'close' also comes when the client
  // leaves early, so `afterwards` runs in that case too.
  if (afterwards) response.once('close', () => setImmediate(afterwards));
  // Answers with 204 or 304 have no body, so no length is announced for them.
  if (status !== 204 && status !== 304) response.setHeader('Content-Length', body.length);
  if (status !== 413) {
    response.writeHead(status, headers).end(body);
    return;
  }
  // The client may still be sending. The answer is written first, and the response ends only after
  // drain has taken in the rest or given up waiting.
  response.writeHead(status, { ...headers, Connection: 'close' }).write(body);
  await drain(request);
  response.end();
}
