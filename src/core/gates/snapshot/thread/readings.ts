import { lstatSync } from 'node:fs';
import { sha256Text } from '../../../../node/digest';
import { attempt } from './attempt';
import { digestOfEntries, type FileEntry, readEntries, type Stop, stampOf } from './fileDigest';

/** What files held when they were last read. */
export interface Reading {
  /** Of the files' stamps: while it is the same, nothing has to be read again. */
  stamps: string;
  digest: string;
  fileCount: number;
}

/** Of each folder that was read, from one task to the next. */
export const readings = new Map<string, Reading>();

/** Reads those files of a folder, or only looks at them when none has changed since. */
export function digestFiles(folder: string, paths: readonly string[], stop?: Stop): Reading {
  const stamps = readings.has(folder) ? lookAt(folder, paths, stop).stamps : undefined;
  return readUnlessKnown(folder, paths, stamps, stop);
}

/** `stamps` are what the files bear now. */
export function readUnlessKnown(
  folder: string,
  paths: readonly string[],
  stamps: string | undefined,
  stop?: Stop,
): Reading {
  const known = readings.get(folder);
  if (known && known.stamps === stamps) return known;
  return noteReading(folder, readEntries(folder, paths, stop));
}

export function noteReading(folder: string, entries: readonly FileEntry[]): Reading {
  const reading = {
    stamps: digestOfStamps(entries),
    digest: digestOfEntries(entries),
    fileCount: entries.length,
  };
  if (!entries.some(({ isFresh }) => isFresh)) readings.set(folder, reading);
  return reading;
}

/** Looks at files without reading them. What cannot be looked at is left out, as it is when they are read. */
export function lookAt(
  folder: string,
  paths: readonly string[],
  stop?: Stop,
): { stamps: string; bytes: number } {
  let bytes = 0;
  const files = paths.flatMap((path) => {
    stop?.throwIfAborted();
    const facts = attempt(() => lstatSync(`${folder}/${path}`));
    if (facts?.isFile()) bytes += facts.size;
    return facts?.isFile() || facts?.isSymbolicLink() ? [{ path, stamp: stampOf(facts) }] : [];
  });
  return { stamps: digestOfStamps(files), bytes };
}

function digestOfStamps(files: readonly Pick<FileEntry, 'path' | 'stamp'>[]): string {
  return sha256Text(files.map(({ path, stamp }) => `${path}\0${stamp}\n`).join(''));
}
