import { lstat, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isPidAlive } from '../../../../node/process/processes';
import { safeRealpath } from '../../../git/paths';

/** The system adds six characters. */
export const COPY_PREFIX = 'kest-gate-';
const OWNER = 'owner';

export const copiesFolder = () => safeRealpath(tmpdir());

/** Without it a copy that outlives its instance is nobody's, and stays. */
export function noteOwner(copy: string, dataFolder: string): Promise<void> {
  return writeFile(join(copy, OWNER), `${process.pid} ${dataFolder}`);
}

/** Whether its instance, which ran on this data folder, was killed. */
export async function isLeft(copy: string, dataFolder: string): Promise<boolean> {
  const facts = await lstat(copy).catch(() => undefined);
  // In another user's folder, a link could take the place of a file that is about to be removed.
  if (!facts?.isDirectory() || (process.getuid && facts.uid !== process.getuid())) return false;
  const owner = await readFile(join(copy, OWNER), 'utf8').catch(() => '');
  const pid = Number.parseInt(owner, 10);
  return owner === `${pid} ${dataFolder}` && (pid === process.pid || !isPidAlive(pid));
}
