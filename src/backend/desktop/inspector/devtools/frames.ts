import { randomBytes } from 'node:crypto';

export const OPCODES = { text: 1, close: 8, ping: 9, pong: 10 };

export interface FrameHead {
  isLast: boolean;
  opcode: number;
  mask: Buffer | undefined;
  /** Where the payload begins. */
  start: number;
  length: number;
}

/** Nothing while the head has not arrived whole. */
export function readFrameHead(bytes: Buffer): FrameHead | undefined {
  const [first = 0, second = 0] = bytes;
  const short = second & 0x7f;
  const maskAt = short === 127 ? 10 : short === 126 ? 4 : 2;
  const start = maskAt + (second & 0x80 ? 4 : 0);
  if (bytes.length < start) return undefined;
  const length =
    short === 127 ? Number(bytes.readBigUInt64BE(2)) : short === 126 ? bytes.readUInt16BE(2) : short;
  const mask = start > maskAt ? bytes.subarray(maskAt, start) : undefined;
  return { isLast: first >= 0x80, opcode: first & 0x0f, mask, start, length };
}

export function writeFrame(opcode: number, payload: Buffer): Buffer {
  const { length } = payload;
  const head = Buffer.alloc(length < 126 ? 2 : length < 65_536 ? 4 : 10);
  head[0] = 0x80 | opcode;
  head[1] = 0x80 | (length < 126 ? length : length < 65_536 ? 126 : 127);
  if (head.length === 4) head.writeUInt16BE(length, 2);
  if (head.length === 10) head.writeBigUInt64BE(BigInt(length), 2);
  const mask = randomBytes(4);
  return Buffer.concat([head, mask, masked(payload, mask)]);
}

export function masked(payload: Buffer, mask: Buffer | undefined): Buffer {
  return mask ? Buffer.from(payload.map((byte, index) => byte ^ mask.readUInt8(index % 4))) : payload;
}
