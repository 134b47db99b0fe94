import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  symlinkSync,
} from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { PYTHON_ENVIRONMENTS } from '../../sandbox/gateEnvironment';
import { attempt } from './attempt';
import type { DependencyDir } from './dependencies';
import type { Stop } from './fileDigest';
import { linkEnvironment } from './linkedEnvironment';
import { isScratch, PACKAGES, STORES, VENDOR } from './packageFolders';

/**
 * Gives a copy the packages where they cannot be put under it whole. What is installed or removed there changes only
 * these folders: each package is a link of its own, or a copy where a link would lead its tool astray.
 */
export async function linkDependencies(
  dirs: readonly DependencyDir[],
  root: string,
  copy: string,
  stop?: Stop,
): Promise<void> {
  // The bundler of Next.js takes nothing that a link brings from outside the project.
  const hasNext = dirs.some(({ live }) => existsSync(join(live, 'next')));
  for (const dir of dirs) {
    const name = basename(dir.path);
    if (PYTHON_ENVIRONMENTS.includes(name)) await linkEnvironment(dir, root, copy);
    // PHP looks for the project's own sources beside the folder in which its packages really lie.
    else linkFolder(dir, copy, name === VENDOR || (hasNext && name === PACKAGES), stop);
  }
}

function linkFolder({ path, live }: DependencyDir, copy: string, copiesAll: boolean, stop?: Stop): void {
  const place = join(copy, path);
  const ending = sep + join(path);
  const project = live.endsWith(ending) ? live.slice(0, -ending.length) : dirname(live);
  for (const { at, target } of linkPackages(live, place, copiesAll, stop)) {
    const [inPackages, inProject] = [relative(live, target), relative(project, target)];
    if (!isOutside(inPackages)) symlinkSync(join(place, inPackages), at, 'junction');
    // A workspace's own packages: those of the copy are to be checked, not the live ones.
    else if (!isOutside(inProject) && existsSync(join(copy, inProject)))
      symlinkSync(join(copy, inProject), at, 'junction');
    else symlinkSync(target, at, 'junction');
  }
}

const isOutside = (path: string) => path.startsWith('..') || isAbsolute(path);

interface PackageLink {
  at: string;
  target: string;
}

/** Answers the links that lay there, which may lead to each other. What cannot be read is left out. */
function linkPackages(live: string, place: string, copiesAll: boolean, stop?: Stop): PackageLink[] {
  mkdirSync(place, { recursive: true });
  const name = basename(live);
  const entries = attempt(() => readdirSync(live, { withFileTypes: true })) ?? [];
  return entries.flatMap((entry): PackageLink[] => {
    stop?.throwIfAborted();
    const [source, at] = [join(live, entry.name), join(place, entry.name)];
    if (entry.isSymbolicLink()) return [{ at, target: resolve(live, readlinkSync(source)) }];
    if (entry.isFile()) {
      if (isReadable(source)) copyFileSync(source, at);
    } else if (!entry.isDirectory() || isScratch(`${name}/${entry.name}`)) return [];
    // Scopes, programs and stores hold packages, or links to them.
    else if (copiesAll || STORES.includes(name) || /^[.@]|^node_modules$/.test(entry.name))
      return linkPackages(source, at, copiesAll, stop);
    else symlinkSync(source, at, 'junction');
    return [];
  });
}

function isReadable(file: string): boolean {
  const check = () => {
    accessSync(file, constants.R_OK);
    return true;
  };
  return attempt(check) ?? false;
}
