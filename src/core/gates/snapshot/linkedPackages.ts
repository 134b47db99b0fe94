import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readlink, symlink } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { mapLimited } from '../../../shared/mapLimited';
import { PYTHON_ENVIRONMENTS } from '../sandbox/gateEnvironment';
import type { DependencyDir } from './dependencies';
import { FILES_AT_ONCE } from './fileDigest';
import { linkEnvironment } from './linkedEnvironment';

/** Where pnpm and Yarn put each package, beside links to those that it needs. */
const STORES = ['.pnpm', '.store'];
/** What tools keep there of their own. They make it anew. */
const SCRATCH = ['.cache', '.tmp', '.vite', '.vite-temp', '.vitest'];

/**
 * Gives a copy the packages where they cannot be put under it whole. What is installed or removed there changes only
 * this folder: each package is a link of its own.
 */
export async function linkDependencies(dir: DependencyDir, root: string, copy: string): Promise<void> {
  if (PYTHON_ENVIRONMENTS.includes(basename(dir.path))) return linkEnvironment(dir, root, copy);
  const place = join(copy, dir.path);
  const ending = sep + join(dir.path);
  const project = dir.live.endsWith(ending) ? dir.live.slice(0, -ending.length) : dirname(dir.live);
  for (const { at, target } of await linkPackages(dir.live, place)) {
    const [inPackages, inProject] = [relative(dir.live, target), relative(project, target)];
    if (!isOutside(inPackages)) await symlink(join(place, inPackages), at, 'junction');
    // A workspace's own packages: those of the copy are to be checked, not the live ones.
    else if (!isOutside(inProject) && existsSync(join(copy, inProject)))
      await symlink(join(copy, inProject), at, 'junction');
    else await symlink(target, at, 'junction');
  }
}

const isOutside = (path: string) => path.startsWith('..') || isAbsolute(path);

interface PackageLink {
  at: string;
  target: string;
}

/** Answers the links that lay there, which may lead to each other. */
async function linkPackages(live: string, place: string): Promise<PackageLink[]> {
  await mkdir(place, { recursive: true });
  const entries = await readdir(live, { withFileTypes: true });
  const isStore = STORES.includes(basename(live));
  const links = await mapLimited(entries, FILES_AT_ONCE, async (entry): Promise<PackageLink[]> => {
    const [source, at] = [join(live, entry.name), join(place, entry.name)];
    if (entry.isSymbolicLink()) return [{ at, target: resolve(live, await readlink(source)) }];
    if (entry.isFile()) await copyFile(source, at);
    else if (!entry.isDirectory() || SCRATCH.includes(entry.name)) return [];
    // Scopes, programs and stores hold packages, or links to them.
    else if (isStore || /^[.@]|^node_modules$/.test(entry.name)) return linkPackages(source, at);
    else await symlink(source, at, 'junction');
    return [];
  });
  return links.flat();
}
