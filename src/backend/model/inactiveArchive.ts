import { copyFile, mkdir } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { resolveContainedPath } from '../paths/containment';

/** Where a project keeps what Pelm has replaced or no longer uses. */
export const INACTIVE_FOLDER = '.agents/inactive';

/** Keeps a copy of a project's file under its own path in a new folder of the archive, and answers where. */
export async function copyToInactive(folder: string, path: string): Promise<string> {
  const place = `${INACTIVE_FOLDER}/${uniqueNanoStamp()}/${path}`;
  const destination = resolveContainedPath(folder, place);
  if (!destination)
    throw new Error(`Cannot keep a copy of '${path}': ${INACTIVE_FOLDER} leaves the project.`);
  await mkdir(dirname(destination), { recursive: true });
  await copyFile(join(folder, path), destination);
  return relative(folder, destination).replaceAll('\\', '/');
}

let stamps = 0;

/** A number that this process gives only once, greater each time. */
export function uniqueNanoStamp(): string {
  stamps += 1;
  return `${process.hrtime.bigint()}${stamps}`;
}
