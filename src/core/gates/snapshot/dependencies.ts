import { lstat } from 'node:fs/promises';
import { basename, dirname, join, posix } from 'node:path';
import { sha256Text } from '../../../node/digest';
import { runCommand } from '../../../node/process/runCommand';
import { isDirectory, isPathInsideOrEqual, safeRealpath } from '../../git/paths';
import { resolveGitCommonDirSync } from '../../git/projectGroup';
import { collectEntries, digestOfEntries, hashFileRawBytes } from './fileDigest';
import { walkFiles } from './inputPaths';
import { hasMark, holdsPackages, MANIFESTS, PACKAGE_FOLDERS, PACKAGES } from './packageFolders';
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
  signal?: AbortSignal;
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
  const gitFolder = resolveGitCommonDirSync(root);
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

/** Digests each folder where `placeOf` says. The first that is too large ends the freezing. */
export async function freezeDependencies<Dir extends DependencyDir>(
  dirs: readonly Dir[],
  placeOf: (dir: Dir) => Promise<string>,
  options: FreezeOptions,
): Promise<Freezing> {
  let lines = '';
  for (const dir of dirs) {
    const digest = await hashDependencyDirBytes(await placeOf(dir), options);
    if (!digest) return { dependenciesFrozen: false };
    lines += `${dir.path}\0${digest}\n`;
  }
  return { dependenciesFrozen: true, ...(lines && { dependencyDigest: sha256Text(lines) }) };
}

/** Undefined for a folder that is over a budget. */
async function hashDependencyDirBytes(folder: string, options: FreezeOptions): Promise<string | undefined> {
  const {
    depFreezeMaxBytes = DEFAULT_DEP_FREEZE_MAX_BYTES,
    depFreezeMaxFiles = DEFAULT_DEP_FREEZE_MAX_FILES,
  } = options;
  const paths: string[] = [];
  let bytes = 0;
  for await (const path of walkFiles(folder)) {
    options.signal?.throwIfAborted();
    const facts = await lstat(join(folder, path)).catch(() => undefined);
    if (facts?.isFile()) bytes += facts.size;
    if (paths.push(path) > depFreezeMaxFiles || bytes > depFreezeMaxBytes) return undefined;
  }
  // A tool at work there may have taken a file away.
  const digest = (path: string) => hashFileRawBytes(join(folder, path)).catch(() => undefined);
  return digestOfEntries(await collectEntries(paths.sort(), digest, options.signal));
}

/** A copy that shares its data with the original, where the file system can do that. Never a plain one. */
export async function tryCowCloneDir(source: string, destination: string): Promise<boolean> {
  const command = CLONE_COMMANDS[process.platform];
  if (!command) return false;
  // Into a folder that is there already, `cp` would put a folder.
  await removeTree(destination);
  // Where nothing can be cloned `cp` goes on, and complains of every file: the small `most` ends it early.
  const { rc } = await runCommand([...command, source, destination], { timeout: 60, most: 2048 });
  if (rc !== 0) await removeTree(destination);
  return rc === 0;
}
