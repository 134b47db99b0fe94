import { createServer, type IncomingMessage, type Server } from 'node:http';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { pickFreeTcpPort } from '../../src/core/app/loopbackPorts';
import { Application, repoRoot } from './application';

const TOKEN = 'the-real-token';
const HEADER = 'x-kest-local-token';

let application: Application;
let backend: Server;
let port: number;
let seen: string[];

/** Stands in the backend's place and notes the token of every request. */
beforeEach(async () => {
  seen = [];
  port = (await pickFreeTcpPort()) ?? 0;
  backend = createServer((request, response) => {
    note(request);
    response.setHeader('X-Kest-Backend', '1');
    response.setHeader('Access-Control-Allow-Origin', '*');
    response.setHeader('Access-Control-Allow-Headers', '*');
    if (request.url?.startsWith('/api')) response.end(JSON.stringify({ ok: true, project_dir: repoRoot }));
    else response.setHeader('Content-Type', 'text/html').end('<p>The hub</p>');
  });
  await new Promise<void>((resolve) => backend.listen(port, '127.0.0.1', resolve));
  application = new Application({
    KEST_BACKEND_PORT: String(port),
    KEST_BACKEND_CLIENT_TOKEN: TOKEN,
  });
});
afterEach(async () => {
  await application.dispose();
  backend.closeAllConnections();
  backend.close();
});

const note = ({ method, url, headers }: IncomingMessage) =>
  seen.push(`${method} ${url}: ${headers[HEADER] ?? 'none'}`);

it('gives the token to the window’s own requests and to nobody else', async () => {
  await application.launch();
  const page = await application.page('kest-arm');
  expect(await page.evaluate('codingArea.getStudioBackendUrl()')).toBe(`http://127.0.0.1:${port}`);
  seen.length = 0;

  const address = `http://127.0.0.1:${port}`;
  const json = `{ method: 'POST', body: '{}', headers: { 'Content-Type': 'application/json' } }`;
  await page.evaluate(`fetch('${address}/api/own', ${json})`);
  await page.evaluate(`fetch('${address}/api/forged', { headers: { 'X-KEST-Local-Token': 'forged' } })`);
  await page.evaluate(`new Promise((loaded) => {
    const frame = document.createElement('iframe');
    frame.src = '${address}/?embed=1';
    frame.onload = loaded;
    document.body.append(frame);
  })`);
  const hub = page.frames().find((frame) => frame.url().includes('embed=1'));
  await hub?.evaluate(`fetch('/api/hub', { headers: { '${HEADER}': 'forged' } })`);
  expect(await hub?.evaluate(`typeof codingArea`)).toBe('undefined');

  expect(seen).toEqual([
    `OPTIONS /api/own: ${TOKEN}`,
    `POST /api/own: ${TOKEN}`,
    `OPTIONS /api/forged: ${TOKEN}`,
    `GET /api/forged: ${TOKEN}`,
    `GET /?embed=1: ${TOKEN}`,
    'GET /api/hub: none',
  ]);
});
