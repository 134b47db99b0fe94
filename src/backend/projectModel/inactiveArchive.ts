import { existsSync } from 'node:fs';
import { copyFile, mkdir, rename } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { resolveContainedPath } from '../paths/containment';

/** Where a project keeps what Pelm has replaced or no longer uses. */
export const INACTIVE_FOLDER = '.agents/inactive';

/**
 * Keeps a copy of a project's file under its own path in a folder of the archive, and answers where. Copies that belong
 * together share a stamp.
 */
export async function copyToInactive(
  folder: string,
  path: string,
  stamp = uniqueNanoStamp(),
): Promise<string> {
  const place = `${INACTIVE_FOLDER}/${stamp}/${path}`;
  const destination = resolveContainedPath(folder, place);
  if (!destination)
    throw new Error(`Cannot keep a copy of '${path}': ${INACTIVE_FOLDER} leaves the project.`);
  await mkdir(dirname(destination), { recursive: true });
  await copyFile(join(folder, path), destination);
  return relative(folder, destination).replaceAll('\\', '/');
}

/**
 * Moves a file or folder of a project to a name of its own in the archive, and answers where it is now. Nothing is
 * moved, and nothing answered, when it is not there or a link is on the way.
 */
export async function moveToInactive(
  folder: string,
  path: string,
  nameWith: (stamp: string) => string,
): Promise<string | undefined> {
  const place = `${INACTIVE_FOLDER}/${nameWith(uniqueNanoStamp())}`;
  const source = resolveContainedPath(folder, path);
  const destination = resolveContainedPath(folder, place);
  if (!source || !destination || !existsSync(source)) return undefined;
  await mkdir(dirname(destination), { recursive: true });
  await rename(source, destination);
  return place;
}

let stamps = 0;

/** A number that this process gives only once, greater each time. */
export function uniqueNanoStamp(): string {
  stamps += 1;
  return `${process.hrtime.bigint()}${stamps}`;
}
