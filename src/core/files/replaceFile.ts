import { closeSync, fsyncSync, openSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { open, realpath, rename, rm, writeFile } from 'node:fs/promises';

export interface ReplaceOptions {
  /** Mode of the new file; only its owner may read it unless told otherwise. */
  mode?: number;
}

/** A text, bytes, or pieces of text that are asked for one after the other. */
export type FileContent = string | Uint8Array | Iterable<string>;

/**
 * Puts a new file in the place of an old one: whoever reads the path finds the old text or the new one, never a
 * part of it, also after a crash. The folder must exist. Calls for one path take effect in the order in which
 * they were made. A link stays a link; the file it points to is replaced.
 */
export function replaceFile(path: string, content: FileContent, options?: ReplaceOptions): Promise<void> {
  return inOrder(path, async () => {
    const target = await realpath(path).catch(() => path);
    const temporary = temporaryPath(target);
    try {
      await rm(temporary, { force: true });
      const file = await open(temporary, 'wx', modeOf(options));
      try {
        await writeFile(file, content);
        await file.sync();
      } finally {
        await file.close();
      }
      await rename(temporary, target);
    } catch (error) {
      await rm(temporary, { force: true }).catch(() => {});
      throw error;
    }
  });
}

/** The same for the few small files whose readers cannot wait. */
export function replaceFileSync(path: string, content: string | Uint8Array, options?: ReplaceOptions): void {
  const target = realPathOr(path);
  const temporary = temporaryPath(target);
  try {
    rmSync(temporary, { force: true });
    const file = openSync(temporary, 'wx', modeOf(options));
    try {
      writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, target);
  } catch (error) {
    removeQuietly(temporary);
    throw error;
  }
}

// One fixed name, so that a crash leaves at most one temporary file behind and the next write clears it.
const temporaryPath = (target: string) => `${target}.tmp`;
const modeOf = (options?: ReplaceOptions) => options?.mode ?? 0o600;

const lastWrites = new Map<string, Promise<void>>();

function inOrder(path: string, write: () => Promise<void>): Promise<void> {
  const written = (lastWrites.get(path) ?? Promise.resolve()).then(write);
  const settled = written
    .catch(() => {})
    .then(() => {
      if (lastWrites.get(path) === settled) lastWrites.delete(path);
    });
  lastWrites.set(path, settled);
  return written;
}

function realPathOr(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    return path;
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // The write's own error says more.
  }
}
