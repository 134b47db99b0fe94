import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { isListenerOfThisUser, isPeerOfThisUser } from './socketUsers';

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
});

test('the system’s own list knows this process', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  const port = address && typeof address === 'object' ? address.port : 0;
  const client = connect(port, '127.0.0.1');
  const [socket] = await once(server, 'connection');
  expect([isPeerOfThisUser(socket), isListenerOfThisUser(port)]).toEqual([true, true]);
  client.destroy();
  server.close();
});
