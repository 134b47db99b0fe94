import { promisify } from 'node:util';
import { deflate } from 'node:zlib';

export interface Picture {
  width: number;
  height: number;
  /** Red, green, blue and opacity of each pixel. */
  pixels: Uint8Array;
}

/** The picture as PNG, made smaller where it does not fit. */
export async function thumbnail(picture: Picture, limit: { width: number; height: number }) {
  const scale = Math.min(1, limit.width / picture.width, limit.height / picture.height);
  const small = scale < 1 ? shrink(picture, scale) : picture;
  return { png: await encodePng(small), width: small.width, height: small.height };
}

/** Each new pixel is the mean of those that it covers. */
function shrink({ width, height, pixels }: Picture, scale: number): Picture {
  const columns = covered(width, scale);
  const rows = covered(height, scale);
  const result = new Uint8Array(columns.length * rows.length * 4);
  let at = 0;
  for (const [top, bottom] of rows) {
    for (const [left, right] of columns) {
      const count = (bottom - top) * (right - left);
      for (let channel = 0; channel < 4; channel += 1) {
        let sum = 0;
        for (let y = top; y < bottom; y += 1) {
          for (let x = left; x < right; x += 1) sum += pixels[(y * width + x) * 4 + channel] ?? 0;
        }
        result[at++] = sum / count;
      }
    }
  }
  return { width: columns.length, height: rows.length, pixels: result };
}

/** For each new row or column the old ones that it stands for: from, and up to but not including. */
function covered(length: number, scale: number): [number, number][] {
  const count = Math.max(1, Math.round(length * scale));
  return Array.from({ length: count }, (_, index) => {
    const from = Math.floor((index * length) / count);
    return [from, Math.max(from + 1, Math.floor(((index + 1) * length) / count))];
  });
}

async function encodePng({ width, height, pixels }: Picture): Promise<Uint8Array> {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits for each of red, green, blue and opacity.
  header.set([8, 6], 8);
  // Each row begins with a byte that says how it is filtered: not at all.
  const rows = Buffer.alloc((width * 4 + 1) * height);
  for (let y = 0; y < height; y += 1) {
    rows.set(pixels.subarray(y * width * 4, (y + 1) * width * 4), y * (width * 4 + 1) + 1);
  }
  const data = await promisify(deflate)(rows);
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', data),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(4);
  frame.writeUInt32BE(data.length);
  const check = Buffer.alloc(4);
  check.writeUInt32BE(crc32(content));
  return Buffer.concat([frame, content, check]);
}

/** Node has one of its own only from 20.15 on. */
function crc32(data: Uint8Array): number {
  let crc = ~0;
  for (const byte of data) crc = (crc >>> 8) ^ (CRC_OF_BYTE[(crc ^ byte) & 0xff] ?? 0);
  return ~crc >>> 0;
}

const CRC_OF_BYTE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit += 1) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
  return crc;
});
