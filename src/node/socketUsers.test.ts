import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { hasIpv6 } from './hasIpv6.fixture';
import { listen } from './listen';
import { isListenerOfThisUser, isPeerOfThisUser, readSocketList } from './socketUsers';

const ends = { localAddress: '127.0.0.1', localPort: 8772, remoteAddress: '127.0.0.1', remotePort: 40_000 };
const own = process.getuid?.() ?? 0;
const other = own + 1;
const row = (ports: string, state: string, user: number, inode: number) => {
  const [local, remote] = ports.split(' ');
  return `  0: 0100007F:${local} 0100007F:${remote} ${state} 00000000:00000000 00:00000000 00000000 ${user} 0 ${inode} 1\n`;
};
const HERE = row('2244 9C40', '01', own, 5);

test.each([
  ['of this user', HERE + row('9C40 2244', '01', own, 6), true],
  ['of the administrator', HERE + row('9C40 2244', '01', 0, 6), true],
  ['of another user', HERE + row('9C40 2244', '01', other, 6), false],
  ['that was let go, which seems the administrator’s', HERE + row('9C40 2244', '04', 0, 0), false],
  ['that is gone', HERE, false],
  ['that has broken off the connection', row('2244 0000', '0A', own, 5), false],
  ['on a system without such a list', '', true],
])('a program %s at the other end', (_, list, expected) => {
  expect(isPeerOfThisUser(ends, list)).toBe(expected);
});

test('a connection that no longer knows its ends', () => {
  expect(
    isPeerOfThisUser(
      { remoteAddress: undefined, remotePort: undefined },
      HERE + row('9C40 2244', '01', own, 6),
    ),
  ).toBe(false);
});

test('a port that another user listens at', () => {
  expect(isListenerOfThisUser(8772, row('2244 0000', '0A', own, 5))).toBe(true);
  expect(isListenerOfThisUser(8772, row('2244 0000', '0A', other, 5))).toBe(false);
  expect(isListenerOfThisUser(8773, row('2244 0000', '0A', other, 5))).toBe(true);
  const newer = row('2244 0000', '0A', other, 5).replaceAll('0100007F', '00000000000000000000000001000000');
  expect(isListenerOfThisUser(8772, newer)).toBe(false);
});

test.each(hasIpv6() ? ['127.0.0.1', '::1', '::'] : ['127.0.0.1'])(
  'the system’s own list knows this process at %s',
  async (host) => {
    const server = createServer();
    const port = await listen(server, 0, host);
    const client = connect(port, host);
    const [socket] = await once(server, 'connection');
    expect([isPeerOfThisUser(socket), isListenerOfThisUser(port)]).toEqual([true, true]);
    client.destroy();
    server.close();
  },
);

test('only a list that is missing says nothing; one that cannot be read just now lets nobody in', () => {
  expect(isPeerOfThisUser(ends, readSocketList(['/no/such/list']))).toBe(true);
  const unreadable = readSocketList(['/']);
  expect([isPeerOfThisUser(ends, unreadable), isListenerOfThisUser(8772, unreadable)]).toEqual([
    false,
    false,
  ]);
});
