import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { expect, onTestFinished, test, vi } from 'vitest';
import { CdpConnection } from './connection';

/** A connection whose other end the test writes by hand. */
async function connect() {
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const onEvent = vi.fn();
  const opening = CdpConnection.open(`ws://127.0.0.1:${(server.address() as AddressInfo).port}/`, onEvent);
  const [request, socket] = await once(server, 'upgrade');
  const peer: Duplex = socket.on('error', () => {});
  onTestFinished(() => void peer.destroy());
  const key = `${request.headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`;
  peer.write(
    `HTTP/1.1 101\r\nSec-WebSocket-Accept: ${createHash('sha1').update(key).digest('base64')}\r\n\r\n`,
  );
  return { page: await opening, peer, onEvent };
}

function frame(first: number, text: string, length = Buffer.byteLength(text)): Buffer {
  const head = Buffer.from([first, 127, 0, 0, 0, 0, 0, 0, 0, 0]);
  head.writeUInt32BE(length, 6);
  return Buffer.concat([head, Buffer.from(text)]);
}

test('answers find their commands, in pieces, out of order, and larger together than one may be', async () => {
  const { page, peer, onEvent } = await connect();
  const data = 'x'.repeat(40_000_000);
  // A busy machine needs its time for so much text.
  const calls = Promise.all([page.call('First', {}, 60_000), page.call('Second', {}, 60_000)]);
  peer.write(Buffer.concat([frame(0x01, '{"id":2,"result":'), frame(0x89, 'ping')]));
  peer.write(Buffer.concat([frame(0x80, `{"data":"${data}"}}`), frame(0x81, 'no JSON')]));
  peer.write(
    Buffer.concat([frame(0x81, '{"method":"Told"}'), frame(0x81, `{"id":1,"result":{"data":"1${data}"}}`)]),
  );
  expect((await calls).map((result) => String(result.data).length)).toEqual([data.length + 1, data.length]);
  expect(onEvent.mock.calls).toEqual([['Told', {}]]);
});

test('a message that would be too large ends the connection and what waits on it', async () => {
  const { page, peer } = await connect();
  peer.write(frame(0x81, '', 64 * 1024 * 1024 + 1));
  await expect(page.call('Waiting')).rejects.toThrow('Waiting: DevTools connection closed');
  await expect(CdpConnection.open('ws://example.com:9222/', () => {})).rejects.toThrow('Unsupported');
});
