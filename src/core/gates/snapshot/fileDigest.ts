import { createHash } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { readlink } from 'node:fs/promises';
import { sha256Text } from '../../../node/digest';
import { mapLimited } from '../../../shared/mapLimited';
import { close, lstat, open, read } from './descriptors';

export const FILES_AT_ONCE = 16;
const PIECE_BYTES = 512 * 1024;
/** A link or a pipe may have taken the file's place since it was looked at. */
const READ_ONLY_A_FILE = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK;

export interface FileDigest {
  digest: string;
  /** The permission bits. */
  mode: number;
  linkTarget?: string;
}

export interface FileEntry extends FileDigest {
  path: string;
}

/** Is given a regular file piece by piece, at least once, and must be done with a piece when it answers. */
export type PieceTaker = (piece: Buffer, facts: Stats) => Promise<void>;

/** The digest of a file of any size, or of a link's target text. Fails for everything else. */
export async function hashFileRawBytes(file: string, take?: PieceTaker): Promise<FileDigest> {
  const facts = await lstat(file);
  const mode = facts.mode & 0o777;
  if (facts.isSymbolicLink()) {
    const linkTarget = await readlink(file);
    return { digest: sha256Text(`symlink\0${linkTarget}`), mode, linkTarget };
  }
  if (!facts.isFile()) throw new Error(`Neither a file nor a link: ${file}`);

  const hash = createHash('sha256');
  // With a byte to spare, one read tells that a small file is at its end.
  const buffer = Buffer.allocUnsafe(Math.min(facts.size + 1, PIECE_BYTES));
  const source = await open(file, READ_ONLY_A_FILE);
  try {
    for (let total = 0, isAtEnd = false; !isAtEnd; ) {
      const { bytesRead } = await read(source, buffer, 0, buffer.length, null);
      const piece = buffer.subarray(0, bytesRead);
      hash.update(piece);
      await take?.(piece, facts);
      total += bytesRead;
      isAtEnd = bytesRead === 0 || (total >= facts.size && bytesRead < buffer.length);
    }
  } finally {
    await close(source);
  }
  return { digest: hash.digest('hex'), mode };
}

/**
 * The entries of those paths that `digest` has an answer for, in their order. A failure is thrown only when no work
 * is under way any more, so that the caller can clean up.
 */
export async function collectEntries(
  paths: readonly string[],
  digest: (path: string) => Promise<FileDigest | undefined>,
  signal?: AbortSignal,
): Promise<FileEntry[]> {
  const failures: unknown[] = [];
  const entries = await mapLimited(paths, FILES_AT_ONCE, async (path) => {
    if (failures.length > 0 || signal?.aborted) return [];
    const found = await digest(path).catch((error: unknown) => void failures.push(error));
    return found ? [{ ...found, path }] : [];
  });
  signal?.throwIfAborted();
  if (failures.length > 0) throw failures[0];
  return entries.flat();
}

export function digestOfEntries(entries: readonly FileEntry[]): string {
  return sha256Text(entries.map(({ path, mode, digest }) => `${path}\0${mode}\0${digest}\n`).join(''));
}
