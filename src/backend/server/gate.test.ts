/*
 * Sends raw requests to a real server on a loopback port and checks which ones the gate lets
 * through. One server with three trivial routes serves all cases, so a 200 means that the request
 * reached its route and a 403 that it was refused. The environment is filled before the server
 * starts, and the table then varies just the request line and the headers. A last test looks at
 * the header that lets a page read an answer.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { json } from './answers';
import { type BackendServer, startStudioBackendServer } from './httpServer';
import { rawRequest } from './rawRequest.fixture';

const TOKEN = 'b3f1c0de-window-token';
let server: BackendServer;

beforeAll(async () => {
  // The blanks around the token are deliberate: the gate trims both sides, so the plain token in
  // the requests has to match.
  process.env.KEST_BACKEND_CLIENT_TOKEN = ` ${TOKEN} `;
  // The second entry is listed although it is not loopback. The table expects its refusal, because
  // the gate checks the host name before it consults the list.
  process.env.KEST_ALLOWED_ORIGINS = 'http://localhost:5173, http://evil.example';
  server = await startStudioBackendServer(
    [
      {
        'GET /api/projects': () => json({ ok: true }),
        'POST /api/projects': () => json({ ok: true }),
        'GET /api/apps/gui-preview-asset/*': () => json({ ok: true }),
      },
    ],
    { port: 0 },
  );
});
afterAll(() => server.close());

const API = 'GET /api/projects';
const POST = 'POST /api/projects';
const ASSET = 'GET /api/apps/gui-preview-asset/t/a.png';
/**
 * A function, because the port is known only once the server has started, while the table below is
 * built before that. Rows therefore write OWN where this address belongs.
 */
const own = () => `http://127.0.0.1:${server.port}`;

// Many rows differ from a neighbour in a single detail, to pin down one rule. Port 8772 passes
// although the server listens on a port of its own, as the host check tests only the range; 65536
// has the five digits that the pattern allows but exceeds 65535. An empty token header still
// counts as given, so the former name is not consulted. The wrong token changes one letter and
// keeps its length, which takes it past the length check to the comparison itself.
test.each<[string, string, Record<string, string | undefined>, number]>([
  ['a program without browser headers', API, {}, 200],
  ['the name localhost in capitals', API, { Host: 'LOCALHOST:8772' }, 200],
  ['no host', API, { Host: undefined }, 403],
  ['an empty host', API, { Host: '' }, 403],
  ['another name that leads here', API, { Host: 'rebound.example' }, 403],
  ['localhost with a final dot', API, { Host: 'localhost.' }, 403],
  ['another loopback address', API, { Host: '127.0.0.2' }, 403],
  ['port 0', API, { Host: 'localhost:0' }, 403],
  ['port 65536', API, { Host: 'localhost:65536' }, 403],
  ['a user in the host', API, { Host: 'me@localhost' }, 403],
  ['an upgrade', API, { Connection: 'Upgrade', Upgrade: 'websocket' }, 403],

  ['the own page', POST, { Origin: 'OWN' }, 200],
  ['the own page over TLS', POST, { Origin: 'https://127.0.0.1:443' }, 403],
  ['a foreign page', POST, { Origin: 'https://evil.example' }, 403],
  ['a listed origin that is not loopback', POST, { Origin: 'http://evil.example' }, 403],
  ['a listed development server', POST, { Origin: 'http://localhost:5173' }, 200],
  ['another local server', POST, { Origin: 'http://localhost:5174' }, 403],
  ['an empty origin', POST, { Origin: '' }, 403],
  ['a page from a file', POST, { Origin: 'null' }, 403],
  ['a window: a page from a file with the token', POST, { Origin: 'null', 'X-Kest-Local-Token': TOKEN }, 200],
  ['the former name of the token', POST, { Origin: 'null', 'X-Varnet-Local-Token': TOKEN }, 200],
  [
    'an empty token hides the former one',
    POST,
    { Origin: 'null', 'X-Kest-Local-Token': '', 'X-Varnet-Local-Token': TOKEN },
    403,
  ],
  [
    'a wrong token of the same length',
    POST,
    { Origin: 'null', 'X-Kest-Local-Token': TOKEN.replace('b', 'c') },
    403,
  ],

  ['a preview page that reads its files', ASSET, { Origin: 'null' }, 200],
  ['a preview frame that reads its files', ASSET, { Referer: 'OWN/api/apps/gui-preview?x=1' }, 200],
  ['a preview frame that reads the projects', API, { Referer: 'OWN/api/apps/gui-preview?x=1' }, 403],
  ['a broken referer', API, { Referer: 'no address' }, 403],

  ['a foreign form without an origin', POST, { 'Sec-Fetch-Site': 'cross-site', Referer: 'OWN/' }, 403],
  ['a foreign link', API, { 'Sec-Fetch-Site': 'cross-site', Referer: 'https://evil.example/' }, 403],
  ['a foreign link without a referer', API, { 'Sec-Fetch-Site': 'same-site' }, 403],
  ['a link on the hub page', API, { 'Sec-Fetch-Site': 'same-site', Referer: 'OWN/index.html' }, 200],
  ['a link on another own page', API, { 'Sec-Fetch-Site': 'same-site', Referer: 'OWN/other' }, 403],
  ['the own page without an origin', API, { 'Sec-Fetch-Site': 'same-origin', Referer: 'OWN/other' }, 200],
])('%s', async (_, line, headers, status) => {
  // Replaces the first OWN in a value. An undefined value stays undefined, which is how the row
  // without a host is expressed.
  const filled = Object.entries(headers).map(
    ([name, value]) => [name, value?.replace('OWN', own())] as const,
  );
  expect((await rawRequest(server.port, line, Object.fromEntries(filled))).status).toBe(status);
});

test('only trusted pages may read an answer', async () => {
  // The path has no route, and the status is ignored: only the allowed origin in the answer's
  // headers counts.
  const allowed = async (headers: Record<string, string>) =>
    (await rawRequest(server.port, 'OPTIONS /anything', headers)).headers['access-control-allow-origin'];
  expect(await allowed({ Origin: own() })).toBe(own());
  // A page from a file has the origin "null", which is echoed when the token comes with it.
  expect(await allowed({ Origin: 'null', 'X-Kest-Local-Token': TOKEN })).toBe('null');
  // Without the token, "null" may read only preview files through GET or HEAD; this request is
  // neither, so the header must be absent.
  expect(await allowed({ Origin: 'null' })).toBeUndefined();
});
