/*
 * Starts a real backend server on a free port and checks what goes over the wire: which bodies are
 * accepted, what status and headers an answer gets, and what happens when a connection breaks off
 * or the server closes. Its small route table lets a request choose the outcome, since handlers
 * echo, return or throw what they were sent. Most requests go through rawRequest, which writes
 * them exactly as given. The count in `dispatched` is shared, so a test compares it with its own
 * earlier reading.
 */
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { hasIpv6 } from '../../node/hasIpv6.fixture';
import { listen } from '../../node/listen';
import { uiText } from '../../shared/language/authoredText';
import { html, json, jsonWithStatus } from './answers';
import { type BackendServer, startStudioBackendServer } from './httpServer';
import { jsonBytes } from './jsonBytes';
import { rawRequest } from './rawRequest.fixture';
import { MAX_STUDIO_JSON_BODY_BYTES } from './requestBody';

let server: BackendServer;
let dispatched = 0;

beforeAll(async () => {
  server = await startStudioBackendServer(
    [
      {
        'POST /echo': ({ body }) => {
          dispatched += 1;
          return json({ body });
        },
        'POST /result': ({ body }) => jsonWithStatus(body),
        'POST /throw': ({ body }) => {
          // The members of the body end up on the error, so a request decides which `status` the
          // thrown error has.
          throw Object.assign(new Error('child failed'), body);
        },
        'GET /missing': () => json({ ok: false, error: uiText("Project '{p0}' not found.", { p0: 'x' }) }),
        'GET /under/*': ({ rest, query }) => json({ rest, a: query('a'), none: query('none') }),
        'GET /page': () => ({ ...html('<p>'), isPlainPage: true }),
        'GET /file': () => ({ file: '/no/such/file', type: 'text/plain' }),
      },
    ],
    { port: 0 },
  );
});
afterAll(() => server.close());

test.runIf(hasIpv6())('both addresses of "localhost" lead here, until the server is closed', async () => {
  const routes = [{ 'GET /who': () => json('us') }];
  const own = await startStudioBackendServer(routes, { port: 0 });
  const page = `http://[::1]:${own.port}/who`;
  expect(await (await fetch(page)).json()).toBe('us');
  // Closes `server` alone instead of calling close(): the address ::1 must stop answering along
  // with it. A rejected fetch counts as the end, and polling allows for the moment this takes.
  own.server.close();
  await expect.poll(() => fetch(page).catch(() => 'ended')).toBe('ended');

  const stranger = createServer();
  const port = await listen(stranger, 0, '::1');
  // A port taken on ::1 alone is enough to make the start fail. Once the stranger has gone the
  // same port can be had, so the failed start must not have kept it.
  await expect(startStudioBackendServer(routes, { port })).rejects.toThrow('EADDRINUSE');
  stranger.close();
  await (await startStudioBackendServer(routes, { port })).close();
});

const post = (path: string, body: string | Buffer) => rawRequest(server.port, `POST ${path}`, {}, body);
const bodyOf = async (line: string) => JSON.parse((await rawRequest(server.port, line)).body);

test.each([
  ['', {}],
  ['42', {}],
  ['null', {}],
  ['[1]', {}],
  ['{"a":"字"}', { a: '字' }],
])('the body %j is read as %j', async (text, body) => {
  // Content-Length is taken from `body.length`, which counts characters in a string. The text with
  // 字 has 9 characters but 11 bytes, so as a string it would be cut off and refused; a Buffer
  // counts bytes.
  expect(JSON.parse((await post('/echo', Buffer.from(text))).body)).toEqual({ body });
});

test('a body that is no JSON is refused', async () => {
  expect(await post('/echo', '{"a":')).toMatchObject({
    status: 400,
    body: '{"ok":false,"error":"Malformed JSON request body"}',
  });
});

test('a body up to the limit passes; the answer to a longer one arrives while it is still being sent', async () => {
  // The two quotes belong to the size, so the body has exactly `size` bytes and the first request
  // meets the limit without passing it.
  const text = (size: number) => `"${'x'.repeat(size - 2)}"`;
  expect((await post('/echo', text(MAX_STUDIO_JSON_BODY_BYTES))).status).toBe(200);
  // The path has no handler, yet the answer is 413 and not 404, because the body is read before
  // the route is looked up.
  const refused = await post('/unknown', text(3 * MAX_STUDIO_JSON_BODY_BYTES));
  expect(refused).toMatchObject({
    status: 413,
    headers: { connection: 'close' },
    body: '{"ok":false,"error":"Request payload too large"}',
  });
});

test('a request that breaks off does nothing', async () => {
  const before = dispatched;
  const arrived = once(server.server, 'request');
  const socket = connect(server.port, '127.0.0.1');
  // Announces ten bytes and sends two, so the server is still waiting for the body when the socket
  // is destroyed.
  socket.write('POST /echo HTTP/1.1\r\nHost: localhost\r\nContent-Length: 10\r\n\r\n{}');
  const [, response] = await arrived;
  socket.destroy();
  await once(response, 'close');
  expect((await post('/echo', '{}')).status).toBe(200);
  // Only the complete request may have been counted. Had the broken one reached the handler, the
  // count would have risen by 2.
  expect(dispatched).toBe(before + 1);
});

test.each([
  ['/result', { ok: false, status: 502 }, 502],
  ['/result', { ok: false, status: 1 }, 200],
  ['/result', { ok: true, status: 404 }, 200],
  ['/throw', { status: 409 }, 409],
  ['/throw', { status: 200 }, 500],
  ['/throw', { status: 1 }, 500],
  ['/throw', { status: 'x' }, 500],
])('%s with %j answers %d', async (path, body, status) => {
  expect((await post(path, JSON.stringify(body))).status).toBe(status);
});

test.each([
  ['GET /nothing', 404, 'Not Found'],
  ['POST /nothing', 404, 'Not Found'],
  ['GET /file', 404, 'Not Found'],
  ['DELETE /echo', 405, 'Method Not Allowed'],
  ['HEAD /', 405, ''],
  ['OPTIONS /nothing', 204, ''],
  ['GET //', 400, '{"ok":false,"error":"Malformed request URL"}'],
])('%s answers %d', async (line, status, body) => {
  // Refusals carry the backend's header too. OPTIONS and the 405 cases are settled before any
  // route is looked up, and the unreadable file ends as a plain 404.
  expect(await rawRequest(server.port, line)).toMatchObject({
    status,
    body,
    headers: { 'x-kest-backend': '1' },
  });
});

test('a page for browsers goes without the headers for other programs', async () => {
  const { status, headers } = await rawRequest(server.port, 'GET /page');
  const names = Object.keys(headers).filter((name) => /^(x-|access-control)/.test(name));
  expect([status, names]).toEqual([200, []]);
});

test('keyed texts are sent in English, with their keys', async () => {
  expect(await bodyOf('GET /missing')).toEqual({
    ok: false,
    error: "Project 'x' not found.",
    _kestMessages: [{ path: ['error'], key: 'ui.a8aa6d203157', values: { p0: 'x' } }],
  });
});

test('a route sees the rest of its path as it was sent, and the first value of a parameter', async () => {
  // In the query "+" becomes a space, while "%2F" in the path stays encoded. `none` is undefined
  // and therefore missing from the JSON.
  expect(await bodyOf('GET /under/a%2Fb/c?a=1+2&a=3')).toEqual({ rest: 'a%2Fb/c', a: '1 2' });
});

test.each([
  {},
  { ok: true, none: undefined, nothing: null, date: new Date(0), act: () => 1 },
  { none: undefined, list: [], lists: [[1, '檔'], undefined, { a: '"✓"' }], 'a "b"': 1 },
  [1, 'text'],
  'text',
])('an answer is written as its JSON: %j', (answer) => {
  expect(jsonBytes(answer).toString()).toBe(JSON.stringify(answer));
});
