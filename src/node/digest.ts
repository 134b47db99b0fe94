import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { setImmediate as letOthersIn } from 'node:timers/promises';

const PIECE_BYTES = 256 * 1024;

export function sha256Text(value: string | Uint8Array): string {
  return createHash('sha256').update(value).digest('hex');
}

/** The same for so many bytes that others would have to wait meanwhile. */
export async function sha256Large(bytes: Uint8Array): Promise<string> {
  const hash = createHash('sha256');
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    hash.update(bytes.subarray(at, at + PIECE_BYTES));
    await letOthersIn();
  }
  return hash.digest('hex');
}

/** The digest of a file of any size, read piece by piece. */
export async function sha256_file(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}
