import { lstat, mkdir, open, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';

export const LEGACY_USERDATA_FILES = [
  'settings.json',
  'quick-actions.json',
  'provider-keys.env',
  'coding-area-workspace.json',
  'autopilot-goals.json',
  'autopilot-context.json',
  'autopilot-report.jsonl',
];
export const LEGACY_USERDATA_DIRS = ['pi-agent', 'backend'];

const SECRET_FILE_BASENAMES = new Set([
  'provider-keys.env',
  'auth.json',
  'autopilot-goals.json',
  'autopilot-context.json',
  'autopilot-report.jsonl',
]);

/** Any of these in a folder says that it is in use. */
const MARKER_FILES = [
  'settings.json',
  'quick-actions.json',
  'coding-area-workspace.json',
  'provider-keys.env',
  'autopilot-goals.json',
  'autopilot-report.jsonl',
  join('pi-agent', 'auth.json'),
  join('backend', 'studio-state.json'),
];

/** Former names of the application's folder, by its present name in lower case. */
const FORMER_NAMES: Record<string, string[]> = {
  pelm: ['Kest', 'kest', 'Varnet', 'varnet'],
  kest: ['Varnet', 'varnet'],
};

/** Holds the old folder's name while its contents are being copied, so that an interrupted copy is taken up again. */
const UNFINISHED_MARK = '.migrating';
const MAX_DEPTH = 16;

export interface MigrationResult {
  migrated: boolean;
  /** The listed files and folders that were copied. */
  entries: string[];
}

type Log = (line: string) => void;

/** Carries the user's data over from the folder of the application's former name, once. Never fails. */
export async function migrateLegacyVarnetUserData(
  target: string,
  log: Log = console.warn,
): Promise<MigrationResult> {
  const entries: string[] = [];
  try {
    const source = await findSource(target);
    if (!source) return { migrated: false, entries };
    const mark = join(target, UNFINISHED_MARK);
    await mkdir(target, { recursive: true, mode: 0o700 });
    await writeFile(mark, basename(source));
    for (const name of [...LEGACY_USERDATA_FILES, ...LEGACY_USERDATA_DIRS]) {
      if (await copyEntry(join(source, name), join(target, name), log)) entries.push(name);
    }
    await rm(mark);
    return { migrated: entries.length > 0, entries };
  } catch (error) {
    log(`[Migration] Stopped, the next start goes on: ${error}`);
    return { migrated: false, entries: [] };
  }
}

async function findSource(target: string): Promise<string | undefined> {
  const folder = resolve(target);
  const names = target ? (FORMER_NAMES[basename(folder).toLowerCase()] ?? []) : [];
  const unfinished = await readFile(join(folder, UNFINISHED_MARK), 'utf8').catch(() => '');
  if (names.includes(unfinished)) return join(dirname(folder), unfinished);
  if (await holdsAny(folder, MARKER_FILES)) return undefined;
  for (const name of names) {
    const source = join(dirname(folder), name);
    const { isDir } = await isSafeNonSymlinkEntry(source);
    if (isDir && (await holdsAny(source, [...LEGACY_USERDATA_FILES, ...LEGACY_USERDATA_DIRS]))) return source;
  }
  return undefined;
}

async function holdsAny(folder: string, names: string[]): Promise<boolean> {
  const found = await Promise.all(names.map((name) => isSafeNonSymlinkEntry(join(folder, name))));
  return found.some((entry) => entry.exists);
}

/** What lies at a path; a symbolic link counts as nothing. */
export async function isSafeNonSymlinkEntry(path: string) {
  const found = await lstat(path).catch(() => undefined);
  const exists = found !== undefined && !found.isSymbolicLink();
  return { exists, isDir: exists && found.isDirectory(), isFile: exists && found.isFile() };
}

/** Answers whether anything was copied. Only a failure to write is an error; what cannot be read is left out. */
async function copyEntry(source: string, target: string, log: Log, depth = 0): Promise<boolean> {
  const { isDir, isFile } = await isSafeNonSymlinkEntry(source);
  if (isDir) {
    await copyTreeNoSymlinks(source, target, depth, log);
    return true;
  }
  return isFile && !(await lstat(target).catch(() => undefined)) && copyFile(source, target, log);
}

/** Copies a folder without following symbolic links and without overwriting anything. */
export async function copyTreeNoSymlinks(
  source: string,
  target: string,
  depth = 0,
  log: Log = console.warn,
): Promise<void> {
  if (depth > MAX_DEPTH) return;
  await mkdir(target, { recursive: true });
  const names = await readdir(source).catch((error: unknown) => {
    log(`[Migration] Left out ${source}: ${error}`);
    return [];
  });
  for (const name of names) await copyEntry(join(source, name), join(target, name), log, depth + 1);
}

async function copyFile(source: string, target: string, log: Log): Promise<boolean> {
  const leaveOut = (error: unknown): undefined => {
    log(`[Migration] Left out ${source}: ${error}`);
  };
  const input = await open(source, 'r').catch(leaveOut);
  if (!input) return false;
  const temporary = `${target}${UNFINISHED_MARK}`;
  try {
    const mode = SECRET_FILE_BASENAMES.has(basename(target)) ? 0o600 : (await input.stat()).mode & 0o777;
    await rm(temporary, { force: true });
    const output = await open(temporary, 'wx', mode);
    await pipeline(input.createReadStream(), output.createWriteStream({ flush: true }));
    await rename(temporary, target);
    return true;
  } catch (error) {
    await rm(temporary, { force: true });
    if (!isReadError(error)) throw error;
    leaveOut(error);
    return false;
  } finally {
    await input.close();
  }
}

function isReadError(error: unknown): boolean {
  return error instanceof Error && 'syscall' in error && error.syscall === 'read';
}
