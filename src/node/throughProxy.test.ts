import { once } from 'node:events';
import { createServer } from 'node:http';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { errorText } from '../shared/errorText';
import { LOOPBACK, listen } from './listen';
import { askThroughProxy } from './throughProxy';

const seen: string[] = [];
/** A proxy that reaches "models.example", and opens no tunnels. */
const proxy = createServer((request, response) => {
  seen.push(`${request.headers['proxy-authorization']} ${request.url}`);
  response.end(request.url?.startsWith('http:') ? 'through the proxy' : 'directly');
}).on('connect', (_request, socket) => socket.end('HTTP/1.1 403 Forbidden\r\n\r\n'));
let port: number;

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  port = await listen(proxy, 0, LOOPBACK);
  vi.stubEnv('HTTP_PROXY', `http://me:50%@${LOOPBACK}:${port}`);
  vi.stubEnv('HTTPS_PROXY', 'socks5h://elsewhere.example:1080');
  vi.stubEnv('NO_PROXY', '');
  await askThroughProxy();
});
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  proxy.close();
});

const ask = (address: string) => fetch(address).then((answer) => answer.text(), errorText);

test('requests go through the proxy with its password, those to this computer do not', async () => {
  expect(await ask('http://models.example/v1')).toBe('through the proxy');
  expect(await ask(`http://localhost:${port}/v1`)).toBe('directly');
  const password = Buffer.from('me:50%').toString('base64');
  expect(seen).toEqual([`Basic ${password} http://models.example/v1`, 'undefined /v1']);
});

test('a proxy that refuses, is silent or has gone is named', async () => {
  expect(await ask('https://models.example/v1')).toBe(`The proxy ${LOOPBACK}:${port} refuses: 403 Forbidden`);
  proxy.removeAllListeners('connect');
  const asked = once(proxy, 'connect');
  const answer = ask('https://models.example/v1');
  const [, silent] = await asked;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await answer).toBe(`The proxy ${LOOPBACK}:${port} does not answer`);
  silent.destroy();
  proxy.closeAllConnections();
  await new Promise((resolve) => proxy.close(resolve));
  expect(await ask('http://models.example/v1')).toContain(`Through the proxy ${LOOPBACK}:${port}: `);
});
