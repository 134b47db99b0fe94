import { expect, test } from 'vitest';
import { readProxyRules } from './proxyRules';

const PROXY = 'http://proxy.corp:8080/';
const find = (env: Record<string, string>, address: string) =>
  readProxyRules(env)?.(new URL(address))?.href ?? 'direct';

test.each([
  [{ HTTPS_PROXY: PROXY }, PROXY, 'direct'],
  [{ HTTP_PROXY: PROXY }, PROXY, PROXY],
  [{ all_proxy: PROXY }, PROXY, PROXY],
  [{ HTTP_PROXY: 'proxy.corp:8080' }, PROXY, PROXY],
  [
    { HTTP_PROXY: 'me:secret@proxy.corp:8080' },
    'http://me:secret@proxy.corp:8080/',
    'http://me:secret@proxy.corp:8080/',
  ],
  [{ https_proxy: 'https://safe.corp', HTTPS_PROXY: PROXY, http_proxy: PROXY }, 'https://safe.corp/', PROXY],
  [{ ALL_PROXY: 'socks5h://127.0.0.1:1080', http_proxy: PROXY }, PROXY, PROXY],
  [{ ALL_PROXY: 'socks5h://127.0.0.1:1080' }, 'direct', 'direct'],
  [{ HTTPS_PROXY: 'http//proxy.corp:8080' }, 'direct', 'direct'],
  [{ HTTPS_PROXY: 'http://proxy.corp:port' }, 'direct', 'direct'],
  [{ HTTPS_PROXY: 'http://me:pass#word@proxy.corp:8080' }, 'direct', 'direct'],
  [{ HTTPS_PROXY: '' }, 'direct', 'direct'],
])('%o', (env, secure, plain) => {
  expect([find(env, 'https://models.example/v1'), find(env, 'http://models.example/v1')]).toEqual([
    secure,
    plain,
  ]);
});

test('nothing nearby is asked through a proxy', () => {
  const nearby =
    'localhost:3000 tab.localhost 127.0.0.1:8772 127.8.8.8 [::1] 0.0.0.0:11434 board.local 169.254.3.4 [fe80::1] ' +
    '10.1.2.3 172.16.0.1 172.31.255.1 192.168.1.20:11434 [fd12::1] gpu-server:8000';
  const far = '172.32.0.1 192.169.0.1 11.0.0.1 [2001:db8::1] models.example local.example';
  const ways = (hosts: string) =>
    hosts.split(' ').map((host) => find({ HTTP_PROXY: PROXY }, `http://${host}/`));
  expect(new Set(ways(nearby))).toEqual(new Set(['direct']));
  expect(new Set(ways(far))).toEqual(new Set([PROXY]));
});

test.each([
  ['models.example', true],
  ['other.example, Models.Example', true],
  ['.example', true],
  ['*.example', true],
  ['example', true],
  ['*', true],
  ['models.example:8443', true],
  ['models.example:443', false],
  ['dels.example', false],
  ['192.0.2.0/24 10.0.0.0/99 /', false],
  ['', false],
])('NO_PROXY=%s excepts https://models.example:8443: %s', (NO_PROXY, isExcepted) => {
  const way = find({ HTTPS_PROXY: PROXY, NO_PROXY }, 'https://models.example:8443/v1');
  expect(way).toBe(isExcepted ? 'direct' : PROXY);
});

test.each([
  ['192.0.2.0/24', 'https://192.0.2.77'],
  ['192.0.2.77', 'https://192.0.2.77'],
  ['2001:db8::/32', 'https://[2001:db8::7]'],
  ['2001:db8::7', 'https://[2001:db8::7]'],
  ['[2001:db8::7]:443', 'https://[2001:db8::7]'],
])('NO_PROXY=%s excepts %s', (no_proxy, address) => {
  expect(find({ HTTPS_PROXY: PROXY, no_proxy }, address)).toBe('direct');
});
