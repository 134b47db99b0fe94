import {
  closeSync,
  fchmodSync,
  fsyncSync,
  mkdirSync,
  openSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { mkdir, open, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Turns } from '../shared/turns';
import { renamePatiently, renamePatientlySync } from './patiently';
import { temporaryPathBeside } from './temporaryFile';

export interface ReplaceOptions {
  /** Mode of the new file; without one it gets that of the old file. */
  mode?: number;
}

/** A text, bytes, or pieces of text that are asked for one after the other. */
export type FileContent = string | Uint8Array | Iterable<string>;

const turns = new Turns();

/**
 * Puts a new file in the place of an old one: whoever reads the path finds the old text or the new one, never a
 * part of it, also after a crash or on a full disk. Missing folders are made. Calls for one path take effect in the
 * order in which they were made. A link stays a link; the file it points to is replaced.
 */
export function replaceFile(path: string, content: FileContent, options: ReplaceOptions = {}): Promise<void> {
  return turns.take(path, async () => {
    await mkdir(dirname(path), { recursive: true });
    const target = await realpath(path).catch(() => path);
    const inherited = options.mode === undefined && (await stat(target).catch(() => undefined))?.mode;
    const temporary = temporaryPathBeside(target);
    try {
      const file = await open(temporary, 'wx', inherited || options.mode);
      try {
        await writeFile(file, content);
        // The process's mask has taken bits away, such as a group's right to write.
        if (inherited) await file.chmod(inherited);
        await file.sync();
      } finally {
        await file.close();
      }
      await renamePatiently(temporary, target);
    } catch (error) {
      await rm(temporary, { force: true }).catch(() => {});
      throw error;
    }
  });
}

/** The same for the few small files whose readers cannot wait. */
export function replaceFileSync(
  path: string,
  content: string | Uint8Array,
  options: ReplaceOptions = {},
): void {
  mkdirSync(dirname(path), { recursive: true });
  const old = statSync(path, { throwIfNoEntry: false });
  const target = old ? realpathSync(path) : path;
  const inherited = options.mode === undefined && old?.mode;
  const temporary = temporaryPathBeside(target);
  try {
    const file = openSync(temporary, 'wx', inherited || options.mode);
    try {
      writeFileSync(file, content);
      if (inherited) fchmodSync(file, inherited);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renamePatientlySync(temporary, target, 200);
  } catch (error) {
    removeQuietly(temporary);
    throw error;
  }
}

/** A record that people read too: two blanks of indentation and a final line break. */
export function replaceJsonFile(path: string, record: unknown): Promise<void> {
  return replaceFile(path, `${JSON.stringify(record, null, 2)}\n`);
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // The write's own error says more.
  }
}
