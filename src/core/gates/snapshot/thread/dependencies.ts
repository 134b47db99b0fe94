import { basename, dirname, join, posix } from 'node:path';
import { sha256Text } from '../../../../node/digest';
import { runCommand } from '../../../../node/process/runCommand';
import { isDirectory, isPathInsideOrEqual, safeRealpath } from '../../../git/paths';
import { findGitFolder } from '../../../git/projectGroup';
import { digestOfEntries, readEntries, type Stop } from './fileDigest';
import { walkFiles } from './inputPaths';
import {
  BROWSERS,
  hasMark,
  holdsPackages,
  isScratch,
  MANIFESTS,
  PACKAGE_FOLDERS,
  PACKAGES,
} from './packageFolders';
import { digestFiles, lookAt, readUnlessKnown } from './readings';
import { removeTree } from './removeTree';

/** Git keeps them where it is to keep a folder, but not what lies in it. */
const PLACEHOLDER = /\/\.(?:git)?(?:keep|ignore)$/;
const DEFAULT_DEP_FREEZE_MAX_BYTES = 2 * 1024 ** 3;
const DEFAULT_DEP_FREEZE_MAX_FILES = 150_000;
const CLONE_COMMANDS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['/bin/cp', '-cR'],
  linux: ['cp', '-a', '--reflink=always'],
};

export interface FreezeOptions {
  depFreezeMaxBytes?: number;
  depFreezeMaxFiles?: number;
}

export interface DependencyDir {
  /** From the worktree's root. */
  path: string;
  /** Its real path: the entry in the worktree may be a link. */
  live: string;
}

export interface Freezing {
  dependenciesFrozen: boolean;
  dependencyDigest?: string;
}

/** Those of the root, then those of the projects in its folders. `files` are the worktree's own. */
export async function detectDependencyDirs(root: string, files: readonly string[]): Promise<DependencyDir[]> {
  // What the worktree itself holds of such a folder, as test data, is copied like all other files.
  const held = withFolders(files.filter((file) => !PLACEHOLDER.test(file)));
  const paths = [...PACKAGE_FOLDERS, ...packagesOfMembers(files)].filter((path) => !held.has(path));
  const found: DependencyDir[] = [];
  for (const path of paths) {
    const live = await realDependencyDir(join(root, path));
    if (live) found.push({ path, live });
  }
  const isBorrower = files.includes('package.json') && !found.some(({ path }) => path === PACKAGES);
  const around = isBorrower && !held.has(PACKAGES) ? packagesAround(root) : undefined;
  const borrowed = around && (await realDependencyDir(around));
  return borrowed ? [...found, { path: PACKAGES, live: borrowed }] : found;
}

function withFolders(files: readonly string[]): Set<string> {
  const paths = new Set(files);
  for (const file of files) {
    let folder = posix.dirname(file);
    for (; folder !== '.' && !paths.has(folder); folder = posix.dirname(folder)) paths.add(folder);
  }
  return paths;
}

/**
 * Gates may read these, and a repository can bring a link to anywhere, such as `~/.ssh`. So a link counts only when
 * its target is such a folder by its name or by its content.
 */
async function realDependencyDir(folder: string): Promise<string | undefined> {
  if (!(await isDirectory(folder)) || !holdsPackages(folder)) return undefined;
  const live = safeRealpath(folder);
  const name = basename(folder);
  return basename(live) === name || hasMark(live, name) ? live : undefined;
}

/** Agents install nothing in a worktree inside the main checkout: Node finds that one's packages from there. */
function packagesAround(root: string): string | undefined {
  const gitFolder = findGitFolder(root);
  const checkout = gitFolder && dirname(gitFolder);
  return checkout && isPathInsideOrEqual(root, checkout) ? join(checkout, PACKAGES) : undefined;
}

function packagesOfMembers(files: readonly string[]): string[] {
  const paths = files
    .filter((file) => file.includes('/') && !/(?:^|\/)(?:node_modules|\.?venv)\//.test(file))
    .flatMap((file) => {
      const packages = MANIFESTS.get(posix.basename(file)) ?? [];
      return packages.map((name) => posix.join(posix.dirname(file), name));
    });
  return [...new Set(paths)];
}

/** `placeOf` may clone a folder and then answers where. The first that is too large ends the freezing. */
export async function freezeDependencies<Dir extends DependencyDir>(
  dirs: readonly Dir[],
  placeOf: (dir: Dir) => Promise<string>,
  options: FreezeOptions,
  stop?: Stop,
): Promise<Freezing> {
  let lines = '';
  for (const dir of dirs) {
    // Old versions pile up there until they are too large, and those in the home folder don't count either.
    if (dir.path.endsWith(BROWSERS)) continue;
    const digest = await hashDependencyDirBytes(dir.live, () => placeOf(dir), options, stop);
    if (!digest) return { dependenciesFrozen: false };
    lines += `${dir.path}\0${digest}\n`;
  }
  return { dependenciesFrozen: true, ...(lines && { dependencyDigest: sha256Text(lines) }) };
}

/** Undefined for a folder that is over a budget. */
async function hashDependencyDirBytes(
  live: string,
  makePlace: () => Promise<string>,
  options: FreezeOptions,
  stop?: Stop,
): Promise<string | undefined> {
  const { depFreezeMaxBytes: mostBytes = DEFAULT_DEP_FREEZE_MAX_BYTES } = options;
  const paths = listPackages(live, options);
  const before = paths && lookAt(live, paths, stop);
  const place = await makePlace();
  if (!before || before.bytes > mostBytes) return undefined;
  if (place === live) return readUnlessKnown(live, paths, before.stamps, stop).digest;
  const reading = digestFiles(live, paths, stop);
  if (reading.stamps === before.stamps) return reading.digest;
  // It has changed while it was cloned.
  return digestOfEntries(readEntries(place, listPackages(place, options) ?? [], stop));
}

/** All but what tools keep there for themselves. Undefined where there are too many. */
function listPackages(
  folder: string,
  { depFreezeMaxFiles = DEFAULT_DEP_FREEZE_MAX_FILES }: FreezeOptions,
): string[] | undefined {
  const paths: string[] = [];
  for (const path of walkFiles(folder, isScratch)) if (paths.push(path) > depFreezeMaxFiles) return undefined;
  return paths.sort();
}

/** A copy that shares its data with the original, where the file system can do that. Never a plain one. */
export async function tryCowCloneDir(source: string, destination: string): Promise<boolean> {
  const command = CLONE_COMMANDS[process.platform];
  if (!command) return false;
  // Into a folder that is there already, `cp` would put a folder.
  removeTree(destination);
  // Where nothing can be cloned `cp` goes on, and complains of every file: the small `most` ends it early.
  const { rc } = await runCommand([...command, source, destination], { timeout: 60, most: 2048 });
  if (rc !== 0) removeTree(destination);
  return rc === 0;
}
