/*
 * Checks which requests reach the backend with the local token, running the built application
 * against a recording backend whose port and token it gets through the environment. The window's
 * page sends an ordinary request and one with a forged header, then embeds the backend's page in a
 * frame, which forges the header as well. Each step is awaited, so the recorded requests can be
 * compared in a fixed order.
 */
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

  // The JSON content type makes this cross-origin POST need a preflight, which is why an OPTIONS
  // line comes before it in the expected list.
  const json = `{ method: 'POST', body: '{}', headers: { 'Content-Type': 'application/json' } }`;
  await page.evaluate(`fetch('${address}/api/own?test', ${json})`);
  await page.evaluate(`fetch('${address}/api/forged?test', { headers: { 'X-KEST-Local-Token': 'forged' } })`);
  await page.evaluate(`new Promise((loaded) => {
    const frame = document.createElement('iframe');
    frame.src = '${address}/?test';
    frame.onload = loaded;
    document.body.append(frame);
  })`);
  const hub = page.frames().find((frame) => frame.url().includes('/?test'));
  // The frame has the backend's own origin, so no preflight is sent. The expected `none` means
  // that the forged value is taken out, not replaced by the real one.
  await hub?.evaluate(`fetch('/api/hub?test', { headers: { '${HEADER}': 'forged' } })`);
  expect(await hub?.evaluate(`typeof codingArea`)).toBe('undefined');

  const tokens = backend.seen
    .filter(({ url }) => url?.endsWith('?test'))
    .map(({ method, url, headers }) => `${method} ${url}: ${headers[HEADER] ?? 'none'}`);
  expect(tokens).toEqual([
    `OPTIONS /api/own?test: ${TOKEN}`,
    `POST /api/own?test: ${TOKEN}`,
    `OPTIONS /api/forged?test: ${TOKEN}`,
    `GET /api/forged?test: ${TOKEN}`,
    `GET /?test: ${TOKEN}`,
    'GET /api/hub?test: none',
  ]);
});
