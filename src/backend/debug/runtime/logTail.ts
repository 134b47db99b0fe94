import { open } from 'node:fs/promises';
import { isFile } from '../../paths/fileTests';
import { _strip_ansi_and_redact, DEBUG_MAX_STREAM_CHARS } from '../cleanOutput';

/** Escapes and long characters take more room than what is left of them. */
const LEAST_BYTES = 262_144;

/** The cleaned end of a log; empty when it cannot be read. However large the log is, only its end is looked at. */
export async function _read_bounded_file_tail(
  path: string,
  max_bytes = DEBUG_MAX_STREAM_CHARS,
): Promise<string> {
  if (!isFile(path)) return '';
  const bytes = await readEnd(path, Math.max(4 * max_bytes, LEAST_BYTES)).catch(() => undefined);
  return _strip_ansi_and_redact(bytes?.toString('utf8'), max_bytes);
}

async function readEnd(path: string, length: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const buffer = Buffer.alloc(Math.min(size, length));
    const { bytesRead } = await file.read(buffer, 0, buffer.length, size - buffer.length);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
