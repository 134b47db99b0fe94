/*
 * Tests the address rules, the server client and the package folder. The client talks to a real
 * HTTP server on the loopback address, which looks its answers up by request path. The folder is
 * announced through an environment variable, which is deleted after each test so that none sees
 * the folder of another.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { isLocalPackageSource, readLocalPackageCatalog, readLocalPackageResource } from './packageFolder';
import { fetchJsonWithTimeout, fetchServerResourceRemote } from './resourceServer';
import { LOCAL_PACKAGE_SOURCE_URL, normalizeServerBaseUrl } from './serverAddress';

afterEach(() => {
  delete process.env.KEST_PACKAGE_SOURCE_DIR;
});

// The first row loses its spaces, user, default port, path, query and fragment. "host" is no
// complete URL, and the file address has an empty host. The fourth can be parsed but is empty as
// well, as is any text that contains the default download host.
test.each([
  [' https://me:pw@host:443/a?b#c ', 'https://host'],
  ['http://host:8080', 'http://host:8080'],
  ['host', ''],
  ['https://resources.pelm.example/api/v1/catalog', ''],
  ['file:///etc', ''],
])('the server of %j is %j', (address, server) => {
  expect(normalizeServerBaseUrl(address)).toBe(server);
});

test('a server’s answers, whatever they are, and none at all', async () => {
  // The first key holds the encoded space, so the lookup succeeds only if the client encodes the
  // ID.
  const answers: Record<string, [number, string]> = {
    '/api/v1/resources/docs/a%20b': [200, '{"markdown": "text"}'],
    '/page': [200, '<html>'],
    '/gateway': [502, '<html>'],
    '/refused': [200, '{"ok": false, "error_code": "paid", "error": "Not yours."}'],
  };
  const server = createServer(({ url = '' }, response) => {
    // A path that is not in the table gets no answer at all, which is how "/silent" runs into the
    // client's time limit.
    const [status, body] = answers[url] ?? [];
    if (status) response.writeHead(status).end(body);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => {
    // The unanswered request may still hold its connection, and close alone would wait for it.
    server.closeAllConnections();
    server.close();
  });
  // Port 0 lets the system choose, so the port can be read only once the server listens.
  await new Promise((resolve) => server.once('listening', resolve));
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const get = (path: string, timeoutMs?: number) => fetchJsonWithTimeout(base + path, {}, timeoutMs);

  expect(await fetchServerResourceRemote(`${base}/path`, 'docs', 'a b')).toMatchObject({
    ok: true,
    data: { markdown: 'text' },
  });
  // The plain fetch passes unreadable text on as a success; only fetchServerResourceRemote turns
  // it into a failure.
  expect(await get('/page')).toEqual({ ok: true, status: 200, data: { raw: '<html>' } });
  expect(await get('/gateway')).toMatchObject({ ok: false, status: 502, error_code: 'http_502' });
  expect(await get('/refused')).toMatchObject({ ok: false, error_code: 'paid', error: 'Not yours.' });
  expect(await get('/silent', 500)).toMatchObject({ ok: false, status: 0, error_code: 'network_error' });
});

test('a folder answers in the place of a server, but nothing from outside it', async () => {
  expect(isLocalPackageSource(LOCAL_PACKAGE_SOURCE_URL)).toBe(false);
  process.env.KEST_PACKAGE_SOURCE_DIR = projectTree({
    'catalog.json': '{"hardware_profiles": {}, "skills_and_tools": [{"id": "a"}, 1]}',
    'docs/a.json': '{"markdown": "text"}',
  });
  expect(isLocalPackageSource(`${LOCAL_PACKAGE_SOURCE_URL}/x`)).toBe(true);
  // One list is an object and one is absent in the file, and both come out empty.
  expect(await readLocalPackageCatalog()).toMatchObject({
    data: { hardware_profiles: [], documentation_library: [], skills_and_tools: [{ id: 'a' }] },
  });
  expect(await readLocalPackageResource('docs', 'a')).toMatchObject({ data: { markdown: 'text' } });
  expect(await readLocalPackageResource('docs', 'b')).toMatchObject({ ok: false, status: 404 });
  // The file catalog.json does exist one level up, so 400 shows that the ID itself was refused.
  expect(await readLocalPackageResource('docs', '../catalog')).toMatchObject({ ok: false, status: 400 });
});
