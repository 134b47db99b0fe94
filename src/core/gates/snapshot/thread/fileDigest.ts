import { createHash } from 'node:crypto';
import { closeSync, constants, lstatSync, openSync, readlinkSync, readSync, type Stats } from 'node:fs';
import { sha256Text } from '../../../../node/digest';
import { attempt } from './attempt';

const PIECE_BYTES = 512 * 1024;
/** So coarse can a file system's clock be. */
const COARSEST_CLOCK_MS = 2000;
/** A link or a pipe may have taken the file's place since it was looked at. */
const READ_ONLY_A_FILE = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK;
const buffer = Buffer.allocUnsafe(PIECE_BYTES);

/** Who has started the work may want it to end. */
export type Stop = Pick<AbortSignal, 'throwIfAborted'>;

export interface FileDigest {
  digest: string;
  /** The permission bits. */
  mode: number;
  linkTarget?: string;
  stamp: string;
  /** What is written now may bear the same stamp. */
  isFresh: boolean;
}

export interface FileEntry extends FileDigest {
  path: string;
}

/** Is given a regular file piece by piece, at least once, and must be done with a piece when it answers. */
export type PieceTaker = (piece: Buffer, facts: Stats) => void;

/** The digest of a file of any size, or of a link's target text. Fails for everything else. */
export function hashFileRawBytes(file: string, take?: PieceTaker): FileDigest {
  const facts = lstatSync(file);
  const known = {
    mode: facts.mode & 0o777,
    stamp: stampOf(facts),
    isFresh: Date.now() - facts.ctimeMs <= COARSEST_CLOCK_MS,
  };
  if (facts.isSymbolicLink()) {
    const linkTarget = readlinkSync(file);
    return { ...known, digest: sha256Text(`symlink\0${linkTarget}`), linkTarget };
  }
  if (!facts.isFile()) throw new Error(`Neither a file nor a link: ${file}`);

  const hash = createHash('sha256');
  const source = openSync(file, READ_ONLY_A_FILE);
  try {
    for (let total = 0, isAtEnd = false; !isAtEnd; ) {
      const piece = buffer.subarray(0, readSync(source, buffer));
      hash.update(piece);
      take?.(piece, facts);
      total += piece.length;
      // One read tells that a small file is at its end.
      isAtEnd = piece.length === 0 || (total >= facts.size && piece.length < PIECE_BYTES);
    }
  } finally {
    closeSync(source);
  }
  return { ...known, digest: hash.digest('hex') };
}

/** Another one tells that a file may have changed, without reading it. */
export function stampOf({ ino, size, mode, mtimeMs, ctimeMs }: Stats): string {
  return `${ino} ${size} ${mode} ${mtimeMs} ${ctimeMs}`;
}

/** The entries of those paths that `digest` has an answer for, in their order. */
export function collectEntries(
  paths: readonly string[],
  digest: (path: string) => FileDigest | undefined,
  stop?: Stop,
): FileEntry[] {
  const entries: FileEntry[] = [];
  for (const path of paths) {
    stop?.throwIfAborted();
    const found = digest(path);
    if (found) entries.push({ ...found, path });
  }
  return entries;
}

/** What cannot be read is left out: it may have gone since it was listed. */
export function readEntries(root: string, paths: readonly string[], stop?: Stop): FileEntry[] {
  return collectEntries(paths, (path) => attempt(() => hashFileRawBytes(`${root}/${path}`)), stop);
}

export function digestOfEntries(entries: readonly FileEntry[]): string {
  return sha256Text(entries.map(({ path, mode, digest }) => `${path}\0${mode}\0${digest}\n`).join(''));
}
