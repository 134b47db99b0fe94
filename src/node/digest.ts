import { createHash, subtle } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

export function sha256Text(value: string | Uint8Array): string {
  return createHash('sha256').update(value).digest('hex');
}

/** The same for so many bytes that others would have to wait meanwhile. */
export async function sha256Large(bytes: Uint8Array): Promise<string> {
  return Buffer.from(await subtle.digest('SHA-256', Buffer.from(bytes))).toString('hex');
}

/** The digest of a file of any size, read piece by piece. */
export async function sha256_file(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}
