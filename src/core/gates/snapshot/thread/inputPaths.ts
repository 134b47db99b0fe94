import { existsSync, lstatSync, readdirSync } from 'node:fs';
import { basename, join, posix } from 'node:path';
import { lookWithGit } from '../../../git/look';
import { isPathInsideOrEqual, safeRealpath } from '../../../git/paths';
import { isSafeRelativeSubpath, normalizeRelPath } from '../../references/paths';
import { attempt } from './attempt';
import { hasManifest, hasMark, holdsPackages, PACKAGES } from './packageFolders';

export const DEFAULT_EXCLUDED_DIRS = [
  '.git',
  'node_modules',
  'target',
  'dist',
  'out',
  '.venv',
  '__pycache__',
];
export const DEFAULT_WATCHED_IGNORED_FILES = ['.env', '.env.local', '.env.test'];
/** Git often ignores them. Without its lock Cargo fails in a copy, and Bundler's settings tell where the gems lie. */
const NEEDED_BESIDE: Record<string, string> = { 'Cargo.toml': 'Cargo.lock', Gemfile: '.bundle/config' };
const SUBMODULE_MODE = '160000';
const GIT_LIMITS = { timeoutMs: 20_000, maxBytes: 32 * 1024 * 1024 };

export interface InputOptions {
  /** Files that count although git ignores them. */
  watchedIgnoredPaths?: readonly string[];
  /** Folders of the root that never count. */
  excludedDirs?: readonly string[];
}

export interface InputListing {
  /** Sorted. Whether a file lies there is seen when it is read. */
  paths: string[];
  /** Those among them that each build may renew: they decide nothing that has to be locked. */
  ignoredLocks: ReadonlySet<string>;
  headRevision: string;
  dirty: boolean;
  excludedDirs: string[];
}

/** What a gate may see of a worktree. The copy and every live fingerprint start from this one list. */
export async function enumerateFixedInputPaths(
  root: string,
  { watchedIgnoredPaths = [], excludedDirs = DEFAULT_EXCLUDED_DIRS }: InputOptions = {},
): Promise<InputListing> {
  const excluded = excludedDirs.map((name) => normalizeRelPath(name).replace(/\/+$/, ''));
  const [files, head, status] = await Promise.all([
    listFiles(root, excluded),
    lookWithGit(root, ['rev-parse', 'HEAD'], GIT_LIMITS),
    lookWithGit(root, ['status', '--porcelain', '-z'], GIT_LIMITS),
  ]);
  const listed = new Set(files);
  const besideManifests = Array.from(listed, (path) => /^(.*\/)?(Cargo\.toml|Gemfile)$/.exec(path))
    .filter((manifest) => manifest !== null)
    .map(([, folder = '', name = '']) => `${folder}${NEEDED_BESIDE[name]}`);
  const watched = [...DEFAULT_WATCHED_IGNORED_FILES, ...watchedIgnoredPaths]
    .filter(isSafeRelativeSubpath)
    .map((path) => posix.normalize(normalizeRelPath(path)));
  const paths = [...watched, ...listed, ...besideManifests].filter(
    (path) => path !== '' && !excluded.includes(path.split('/', 1)[0] ?? ''),
  );
  return {
    paths: withoutLinkedParents(root, [...new Set(paths)].sort()),
    ignoredLocks: new Set(besideManifests.filter((path) => !listed.has(path))),
    headRevision: (head.ok && head.stdout.trim()) || 'UNBORN',
    dirty: !status.ok || status.stdout !== '',
    excludedDirs: excluded,
  };
}

/** Those that git does not ignore, in submodules too. Without git, all but the excluded folders. */
async function listFiles(root: string, excluded: readonly string[]): Promise<string[]> {
  const [tracked, untracked] = await Promise.all([
    lookWithGit(root, ['ls-files', '--stage', '-z'], GIT_LIMITS),
    lookWithGit(root, ['ls-files', '--others', '--exclude-standard', '-z'], GIT_LIMITS),
  ]);
  if (!tracked.ok) {
    return [...walkFiles(root, (folder) => excluded.includes(folder))];
  }
  // Going on would verify a delivery without its new files.
  if (!untracked.ok) throw new Error(`Could not list untracked files: ${untracked.stderr.trim()}`);

  const files = untracked.stdout.split('\0').filter((path) => !isLinkToPackages(root, path));
  for (const entry of tracked.stdout.split('\0')) {
    const path = entry.slice(entry.indexOf('\t') + 1);
    if (!entry.startsWith(SUBMODULE_MODE)) files.push(path);
    // Git would answer for the repository around an empty folder.
    else if (existsSync(join(root, path, '.git')))
      for (const inner of await listFiles(join(root, path), ['.git']))
        files.push(inner && `${path}/${inner}`);
  }
  return files;
}

/**
 * Whether a new file is a link to what another checkout has installed. Git ignores `node_modules/` only as a folder, and
 * as a plain link it would lead nowhere in a sandbox.
 */
function isLinkToPackages(root: string, path: string): boolean {
  const place = join(root, path);
  const isSought = !path.includes('/') || hasManifest(place);
  return isSought && isInstalled(place) && !isPathInsideOrEqual(place, root);
}

/** In a workspace, only the packages of its root bear the installer's mark. */
function isInstalled(place: string): boolean {
  const name = basename(place);
  if (hasMark(place, name)) return true;
  const isNamed = name === PACKAGES && basename(safeRealpath(place)) === name;
  return isNamed && attempt(() => holdsPackages(place)) === true;
}

/** The files and links beneath a folder. No link is followed; a folder that cannot be read is empty. */
export function* walkFiles(root: string, isLeftOut: (path: string) => boolean): Generator<string> {
  const folders = [''];
  for (const folder of folders) {
    for (const entry of attempt(() => readdirSync(join(root, folder), { withFileTypes: true })) ?? []) {
      const path = folder + entry.name;
      if (isLeftOut(path)) continue;
      if (entry.isFile() || entry.isSymbolicLink()) yield path;
      else if (entry.isDirectory()) folders.push(`${path}/`);
    }
  }
}

/** Git still lists the files of a folder that a link has replaced. They are another folder's now. */
function withoutLinkedParents(root: string, paths: string[]): string[] {
  const known = new Map([['.', true]]);
  const isPlainFolder = (folder: string): boolean => {
    let isPlain = known.get(folder);
    if (isPlain === undefined) {
      const facts = attempt(() => lstatSync(join(root, folder)));
      isPlain = facts?.isDirectory() === true && isPlainFolder(posix.dirname(folder));
      known.set(folder, isPlain);
    }
    return isPlain;
  };
  return paths.filter((path) => isPlainFolder(posix.dirname(path)));
}
