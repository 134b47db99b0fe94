import { afterEach, beforeEach, expect, it } from 'vitest';
import { Application } from './application';
import { RecordingBackend } from './recordingBackend';

const TOKEN = 'the-real-token';
const HEADER = 'x-kest-local-token';

let application: Application;
let backend: RecordingBackend;

beforeEach(async () => {
  backend = await RecordingBackend.start();
  application = new Application({
    KEST_BACKEND_PORT: String(backend.port),
    KEST_BACKEND_CLIENT_TOKEN: TOKEN,
  });
});
afterEach(async () => {
  await application.dispose();
  backend.stop();
});

it('gives the token to the window’s own requests and to nobody else', async () => {
  await application.launch();
  const page = await application.page('kest-arm');
  const address = await page.evaluate<string>('codingArea.getStudioBackendUrl()');
  expect(address).toBe(`http://127.0.0.1:${backend.port}`);
  backend.seen.length = 0;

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

  const tokens = backend.seen.map(
    ({ method, url, headers }) => `${method} ${url}: ${headers[HEADER] ?? 'none'}`,
  );
  expect(tokens).toEqual([
    `OPTIONS /api/own: ${TOKEN}`,
    `POST /api/own: ${TOKEN}`,
    `OPTIONS /api/forged: ${TOKEN}`,
    `GET /api/forged: ${TOKEN}`,
    `GET /?embed=1: ${TOKEN}`,
    'GET /api/hub: none',
  ]);
});
