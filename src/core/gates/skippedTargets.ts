import { posix } from 'node:path';
import type { OutputSigns } from './outputSigns';
import { hasRule, isMakefile } from './references/makeRecipes';
import { lookInside, readWorkspaceFile } from './references/workspaceFiles';
import type { MaterializedSnapshot } from './snapshot/readOnlyCopy';
import { PACKAGE_FOLDERS } from './snapshot/thread/packageFolders';

type Copy = Pick<MaterializedSnapshot, 'snapshotDir' | 'materializedVerificationHashes'>;

/**
 * The targets whose recipes `make` has skipped because a folder has their name. It says only that name, which is
 * looked for beside each Makefile. A folder that the gate itself has made since it began does not count.
 */
export function findSkippedTargets(
  { idleTargets, upToDateTargets }: OutputSigns,
  { snapshotDir, materializedVerificationHashes }: Copy,
  gateFolder: string,
  began: Date,
): string[] {
  const makefiles = Object.keys(materializedVerificationHashes).filter(isMakefile);
  const folders = new Set([gateFolder, ...makefiles.map((path) => posix.dirname(path))]);
  const isFolderOnly = (target: string) => {
    const places = Array.from(folders, (folder) => posix.join(folder, target));
    const found = places.flatMap((place) => lookInside(snapshotDir, place) ?? []);
    return found.length > 0 && found.every((facts) => facts.isDirectory() && facts.birthtime < began);
  };
  // Of a target without a recipe, nothing can have been skipped.
  const isDeclared = (target: string) =>
    makefiles.some((path) => hasRule(readWorkspaceFile(snapshotDir, path), target));
  return [...idleTargets].filter(
    (target) =>
      !PACKAGE_FOLDERS.includes(posix.basename(target)) &&
      isFolderOnly(target) &&
      (upToDateTargets.has(target) || !isDeclared(target)),
  );
}
