import { open } from 'node:fs/promises';
import { isFile } from '../../paths/fileTests';
import {
  _strip_ansi_and_redact,
  DEBUG_MAX_STREAM_CHARS,
  keepEnd,
  withoutSecrets,
  withoutShellComplaints,
} from '../cleanOutput';

/** Escapes and long characters take more room than what is left of them. */
const LEAST_BYTES = 262_144;

/** The cleaned end of a log; empty when it cannot be read. However large the log is, only its end is looked at. */
export async function _read_bounded_file_tail(
  path: string,
  max_bytes = DEBUG_MAX_STREAM_CHARS,
): Promise<string> {
  if (!isFile(path)) return '';
  // Panels ask for many logs all the time, and mostly a short piece is enough.
  const short = await readEnd(path, 2 * max_bytes).catch(() => undefined);
  if (!short || short.isWhole) return _strip_ansi_and_redact(short?.text, max_bytes);
  // Its first line may have lost the name of a secret; the margin is for a value on the line after its name.
  const lines = withoutSecrets(short.text.replace(/^[^\n]*/, '')).trim();
  if (lines.length > 1.25 * max_bytes) return keepEnd(lines, max_bytes);
  const long = await readEnd(path, Math.max(4 * max_bytes, LEAST_BYTES)).catch(() => undefined);
  return _strip_ansi_and_redact(long?.text, max_bytes);
}

async function readEnd(path: string, length: number): Promise<{ text: string; isWhole: boolean }> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const buffer = Buffer.alloc(Math.min(size, length));
    const { bytesRead } = await file.read(buffer, 0, buffer.length, size - buffer.length);
    return { text: withoutShellComplaints(buffer.toString('utf8', 0, bytesRead)), isWhole: size <= length };
  } finally {
    await file.close();
  }
}
