import { constants } from 'node:fs';
import { mkdir, rm, symlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { mapLimited } from '../../../shared/mapLimited';
import { close, copyWhole, fchmod, futimes, lstat, open, utimes, writeAll } from './descriptors';
import {
  collectEntries,
  FILES_AT_ONCE,
  type FileDigest,
  type FileEntry,
  hashFileRawBytes,
} from './fileDigest';

/** Copies files and answers their entries: each is read once, and the same bytes are written and hashed. */
export async function copyFiles(
  root: string,
  paths: readonly string[],
  copy: string,
  signal?: AbortSignal,
): Promise<FileEntry[]> {
  const makeParent = parentMaker();
  const copyOne = (path: string) => copyFile(join(root, path), join(copy, path), makeParent, signal);
  const entries = await collectEntries(paths, copyOne, signal);
  await makeLinks(entries, copy, makeParent);
  return entries;
}

/** Copies a copy as fast as the system can. */
export async function copyAgain(
  source: string,
  entries: readonly FileEntry[],
  copy: string,
  signal?: AbortSignal,
): Promise<void> {
  const makeParent = parentMaker();
  const files = entries.filter(({ linkTarget }) => linkTarget === undefined);
  await mapLimited(files, FILES_AT_ONCE, async ({ path }) => {
    if (signal?.aborted) return;
    const [from, to] = [join(source, path), join(copy, path)];
    await makeParent(to);
    await copyWhole(from, to, constants.COPYFILE_FICLONE);
    const { atimeMs, mtimeMs } = await lstat(from);
    await utimes(to, atimeMs / 1000, mtimeMs / 1000);
  });
  await makeLinks(entries, copy, makeParent);
}

type ParentMaker = (file: string) => Promise<unknown>;

function parentMaker(): ParentMaker {
  const folders = new Map<string, Promise<unknown>>();
  return async (file) => {
    const folder = dirname(file);
    const known = folders.get(folder) ?? mkdir(folder, { recursive: true });
    folders.set(folder, known);
    await known;
  };
}

/** Links come last, after every folder: however the worktree changes meanwhile, nothing is written through one. */
async function makeLinks(
  entries: readonly FileEntry[],
  copy: string,
  makeParent: ParentMaker,
): Promise<void> {
  const links = entries.flatMap(({ path, linkTarget }) =>
    linkTarget ? [{ at: join(copy, path), linkTarget }] : [],
  );
  for (const { at } of links) await makeParent(at);
  for (const { at, linkTarget } of links) await symlink(linkTarget, at);
}

/** What cannot be read is left out, as in a live fingerprint; what cannot be written is an error. */
async function copyFile(
  source: string,
  destination: string,
  makeParent: ParentMaker,
  signal?: AbortSignal,
): Promise<FileDigest | undefined> {
  let target: number | undefined;
  let changedAt = 0;
  let isWriting = false;
  try {
    return await hashFileRawBytes(source, async (piece, facts) => {
      signal?.throwIfAborted();
      isWriting = true;
      if (target === undefined) {
        // A build writes over what lies there, and does again what is older than its sources.
        const mode = (facts.mode & 0o777) | 0o600;
        changedAt = facts.mtimeMs / 1000;
        await makeParent(destination);
        target = await open(destination, 'wx', mode);
        await fchmod(target, mode).catch(() => {});
      }
      await writeAll(target, piece);
      isWriting = false;
    });
  } catch (error) {
    // Where case does not count, git may list one file under two names.
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST')
      return hashFileRawBytes(destination);
    if (isWriting) throw error;
    if (target !== undefined) await rm(destination, { force: true });
    return undefined;
  } finally {
    if (target !== undefined) {
      await futimes(target, changedAt, changedAt).catch(() => {});
      await close(target);
    }
  }
}
