import { lstatSync } from 'node:fs';
import { sha256Text } from '../../../../node/digest';
import { digestOfEntries, type FileEntry, readEntries, type Stop, stampOf } from './fileDigest';

/** So coarse can a file system's clock be: what is written twice meanwhile may bear the same stamp. */
const COARSEST_CLOCK_MS = 2000;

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
  const newest = entries.reduce((latest, { changedAt }) => Math.max(latest, changedAt), 0);
  if (Date.now() - newest > COARSEST_CLOCK_MS) readings.set(folder, reading);
  else readings.delete(folder);
  return reading;
}

/** Looks at files without reading them. */
export function lookAt(
  folder: string,
  paths: readonly string[],
  stop?: Stop,
): { stamps: string; bytes: number } {
  let bytes = 0;
  const files = paths.flatMap((path) => {
    stop?.throwIfAborted();
    const facts = lstatSync(`${folder}/${path}`, { throwIfNoEntry: false });
    if (facts?.isFile()) bytes += facts.size;
    return facts?.isFile() || facts?.isSymbolicLink() ? [{ path, stamp: stampOf(facts) }] : [];
  });
  return { stamps: digestOfStamps(files), bytes };
}

function digestOfStamps(files: readonly Pick<FileEntry, 'path' | 'stamp'>[]): string {
  return sha256Text(files.map(({ path, stamp }) => `${path}\0${stamp}\n`).join(''));
}
