import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { GateIsolationMode, GateSpec, WorktreeSnapshot } from '../../../../shared/autopilot/gates';
import { safeRealpath } from '../../../git/paths';
import { extractGateScriptRelPaths } from '../../references/gateScripts';
import { isVerificationLogicPath, type VerificationHashes } from '../../references/verificationLogic';
import { canLayer } from '../../sandbox/layers';
import { copyAgain, copyFiles } from './copyFiles';
import { makeCopyFolder, noteOwner } from './copyOwner';
import {
  type DependencyDir,
  detectDependencyDirs,
  type FreezeOptions,
  freezeDependencies,
  tryCowCloneDir,
} from './dependencies';
import type { Stop } from './fileDigest';
import { describeSnapshot, hashesOf } from './fingerprint';
import { enumerateFixedInputPaths, type InputOptions } from './inputPaths';
import { linkDependencies } from './linkedPackages';
import { noteReading } from './readings';
import { removeTree } from './removeTree';

export interface CopiedDependency extends DependencyDir {
  /** Otherwise the gates read the live folder, which none of them may change. */
  isCloned: boolean;
}

/** What gates run in. */
export interface GateCopy {
  /** The worktree's real path. */
  root: string;
  snapshotDir: string;
  /** The sandbox keeps apart what a gate writes. Otherwise each gate but the last needs a copy of its own. */
  isLayered: boolean;
  /** The gates' home and their temporary folder. What they write into it the next one sees. */
  tempDir: string;
  /** For the sandbox, which has to let the gates see them. */
  dependencies: CopiedDependency[];
}

export interface NewCopy extends GateCopy {
  /** Holds all that belongs to it. */
  batchDir: string;
  snapshot: WorktreeSnapshot;
  materializedVerificationHashes: VerificationHashes;
}

export interface CopyOptions extends InputOptions, FreezeOptions {
  /** The instance's. When that is killed, its next start removes the copy. */
  dataFolder?: string;
}

export interface CopyOrder {
  worktree: string;
  gates: readonly GateSpec[];
  mode: GateIsolationMode;
  options: CopyOptions;
}

export async function makeCopy({ worktree, gates, mode, options }: CopyOrder, stop?: Stop): Promise<NewCopy> {
  const root = safeRealpath(worktree);
  const watchedIgnoredPaths = [options, ...gates].flatMap((asker) => asker.watchedIgnoredPaths ?? []);
  const listing = await enumerateFixedInputPaths(root, { ...options, watchedIgnoredPaths });
  const scripts = extractGateScriptRelPaths(root, gates);
  const batchDir = await makeCopyFolder();
  const snapshotDir = join(batchDir, 'snapshot');
  const tempDir = join(batchDir, 'tmp');
  try {
    if (options.dataFolder) await noteOwner(batchDir, options.dataFolder);
    await mkdir(snapshotDir);
    await mkdir(tempDir);
    const entries = copyFiles(root, listing.paths, snapshotDir, stop);
    const dirs = await detectDependencyDirs(root, listing.paths);
    const isLayered =
      mode === 'linux_bwrap' && (await canLayer([snapshotDir, ...dirs.map(({ live }) => live)]));
    const { dependencies, freezing } = await provideDependencies(
      dirs,
      { root, snapshotDir, isLayered },
      mode,
      options,
      stop,
    );
    const logic = entries.filter(
      ({ path }) => isVerificationLogicPath(path, scripts) && !listing.ignoredLocks.has(path),
    );
    const snapshot = describeSnapshot(listing, noteReading(root, entries), freezing);
    return {
      ...{ batchDir, root, snapshotDir, isLayered, tempDir, snapshot },
      materializedVerificationHashes: hashesOf(logic),
      dependencies,
    };
  } catch (error) {
    removeTree(batchDir);
    throw error;
  }
}

/** Answers the folder of another copy, to which the last one's is given up. */
export async function copyOnce(
  { root, snapshotDir, dependencies }: Pick<GateCopy, 'root' | 'snapshotDir' | 'dependencies'>,
  stop?: Stop,
): Promise<string> {
  const folder = join(dirname(snapshotDir), 'gate');
  removeTree(folder);
  await mkdir(folder);
  const paths = dependencies.map(({ path }) => path);
  copyAgain(snapshotDir, folder, paths, stop);
  const linked: DependencyDir[] = [];
  for (const dir of dependencies) {
    const isCloned =
      dir.isCloned && (await tryCowCloneDir(join(snapshotDir, dir.path), join(folder, dir.path)));
    if (!isCloned) linked.push(dir);
  }
  await linkDependencies(linked, root, folder, stop);
  return folder;
}

async function provideDependencies(
  dirs: DependencyDir[],
  { root, snapshotDir, isLayered }: Pick<GateCopy, 'root' | 'snapshotDir' | 'isLayered'>,
  mode: GateIsolationMode,
  options: FreezeOptions,
  stop?: Stop,
) {
  const dependencies = dirs.map((dir) => ({ ...dir, isCloned: false }));
  const clone = async (dir: CopiedDependency) => {
    dir.isCloned = await tryCowCloneDir(dir.live, join(snapshotDir, dir.path));
    // No gate can change the live one: that it is the same afterwards, the next live fingerprint tells.
    return dir.isCloned ? join(snapshotDir, dir.path) : dir.live;
  };
  const freezing =
    mode === 'host_env_only'
      ? { dependenciesFrozen: false }
      : await freezeDependencies(dependencies, clone, options, stop);

  const linked = dependencies.filter((dir) => !dir.isCloned);
  // Under a layer, the live one's relative links to workspace packages lead into the copy.
  if (isLayered) for (const { path } of linked) await mkdir(join(snapshotDir, path), { recursive: true });
  else await linkDependencies(linked, root, snapshotDir, stop);
  return { dependencies, freezing };
}
