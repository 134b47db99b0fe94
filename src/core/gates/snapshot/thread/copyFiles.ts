import {
  closeSync,
  constants,
  copyFileSync,
  fchmodSync,
  futimesSync,
  lstatSync,
  mkdirSync,
  openSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { attempt } from './attempt';
import { collectEntries, type FileDigest, type FileEntry, hashFileRawBytes, type Stop } from './fileDigest';
import { walkFiles } from './inputPaths';

/** What the system takes from the modes of new files. */
const MASK = process.umask();

/** Copies files and answers their entries: each is read once, and the same bytes are written and hashed. */
export function copyFiles(root: string, paths: readonly string[], copy: string, stop?: Stop): FileEntry[] {
  const makeParent = parentMaker();
  const copyOne = (path: string) => copyFile(join(root, path), join(copy, path), makeParent, stop);
  const entries = collectEntries(paths, copyOne, stop);
  makeLinks(entries, copy, makeParent);
  return entries;
}

/** Copies a copy, all but some of its folders, as fast as the system can. */
export function copyAgain(source: string, copy: string, excluded: readonly string[], stop?: Stop): void {
  const makeParent = parentMaker();
  const links: Pick<FileEntry, 'path' | 'linkTarget'>[] = [];
  for (const path of walkFiles(source, (folder) => excluded.includes(folder))) {
    stop?.throwIfAborted();
    const [from, to] = [join(source, path), join(copy, path)];
    const facts = lstatSync(from);
    if (facts.isSymbolicLink()) {
      links.push({ path, linkTarget: readlinkSync(from) });
      continue;
    }
    makeParent(to);
    copyFileSync(from, to, constants.COPYFILE_FICLONE);
    utimesSync(to, facts.atimeMs / 1000, facts.mtimeMs / 1000);
  }
  makeLinks(links, copy, makeParent);
}

type ParentMaker = (file: string) => void;

function parentMaker(): ParentMaker {
  const folders = new Set<string>();
  return (file) => {
    const folder = dirname(file);
    if (folders.has(folder)) return;
    mkdirSync(folder, { recursive: true });
    folders.add(folder);
  };
}

/** Links come last, after every folder: however the worktree changes meanwhile, nothing is written through one. */
function makeLinks(
  entries: readonly Pick<FileEntry, 'path' | 'linkTarget'>[],
  copy: string,
  makeParent: ParentMaker,
): void {
  const links = entries.flatMap(({ path, linkTarget }) =>
    linkTarget ? [{ at: join(copy, path), linkTarget }] : [],
  );
  for (const { at } of links) makeParent(at);
  for (const { at, linkTarget } of links) symlinkSync(linkTarget, at);
}

/** What cannot be read is left out, as in a live fingerprint; what cannot be written is an error. */
function copyFile(
  source: string,
  destination: string,
  makeParent: ParentMaker,
  stop?: Stop,
): FileDigest | undefined {
  let target: number | undefined;
  let changedAt = 0;
  let isWriting = false;
  try {
    return hashFileRawBytes(source, (piece, facts) => {
      isWriting = true;
      stop?.throwIfAborted();
      if (target === undefined) {
        // A build writes over what lies there, and does again what is older than its sources.
        const mode = (facts.mode & 0o777) | 0o600;
        changedAt = facts.mtimeMs / 1000;
        makeParent(destination);
        target = openSync(destination, 'wx', mode);
        const descriptor = target;
        if ((mode & MASK) !== 0) attempt(() => fchmodSync(descriptor, mode));
      }
      for (let written = 0; written < piece.length; ) written += writeSync(target, piece, written);
      isWriting = false;
    });
  } catch (error) {
    // Where case does not count, git may list one file under two names.
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST')
      return hashFileRawBytes(destination);
    if (isWriting) throw error;
    if (target !== undefined) rmSync(destination, { force: true });
    return undefined;
  } finally {
    if (target !== undefined) {
      const descriptor = target;
      attempt(() => futimesSync(descriptor, changedAt, changedAt));
      closeSync(target);
    }
  }
}
