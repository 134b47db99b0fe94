/*
 * Runs the request gate over two in-memory streams in place of a browser, feeds it one paused
 * document request and checks which command comes back.
 */
import { once } from 'node:events';
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { Connection } from '../protocol/connection';
import { openRequestGate } from './requestGate';

test.each([
  ['link', 'Fetch.failRequest'],
  ['tools', 'Fetch.continueRequest'],
])('a page that belongs to no window is not loaded when it is refused: %s', async (frameId, answer) => {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  void openRequestGate(new Connection(toBrowser, fromBrowser).browser, {
    blankPage: 'file:///blank.html',
    windowOfFrame: async () => undefined,
    isRefused: (frame) => frame === 'link',
    headers: () => undefined,
    mayNavigate: () => true,
  });
  // The gate listens for paused requests before it sends this command, so once it is read the
  // event below can be written.
  expect(String(await once(toBrowser, 'data'))).toContain('Fetch.enable');
  const request = { url: 'https://example.com/sign-in?once=1', method: 'GET', headers: {} };
  const params = { requestId: '1', frameId, resourceType: 'Document', request };
  // A zero byte ends each message.
  fromBrowser.write(`${JSON.stringify({ method: 'Fetch.requestPaused', params })}\0`);
  expect(String(await once(toBrowser, 'data'))).toContain(answer);
});
