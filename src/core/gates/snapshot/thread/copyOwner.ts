import { access, constants, lstat, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { isPidAlive } from '../../../../node/process/processes';
import { safeRealpath } from '../../../git/paths';

/** The system adds six characters. */
export const COPY_PREFIX = 'kest-gate-';
const OWNER = 'owner';

/** The second is for systems on which no temporary file may be run as a program. */
export const copiesFolders = () => [tmpdir(), join(homedir(), '.cache')].map(safeRealpath);

/** A new folder, in which gates can run what the project brings and what they build. */
export async function makeCopyFolder(): Promise<string> {
  const [usual = '', other = ''] = copiesFolders();
  const folder = await mkdtemp(join(usual, COPY_PREFIX));
  if (await canRunIn(folder)) return folder;
  try {
    await mkdir(other, { recursive: true, mode: 0o700 });
    const elsewhere = await mkdtemp(join(other, COPY_PREFIX));
    await rm(folder, { recursive: true });
    return elsewhere;
  } catch {
    return folder;
  }
}

async function canRunIn(folder: string): Promise<boolean> {
  const program = join(folder, 'program');
  try {
    await writeFile(program, '', { mode: 0o700 });
    await access(program, constants.X_OK);
    await rm(program);
    return true;
  } catch {
    return false;
  }
}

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
