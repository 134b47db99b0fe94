import { mkdir, mkdtemp } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { GateIsolationMode, GateSpec, WorktreeSnapshot } from '../../../shared/autopilot/gates';
import { safeRealpath } from '../../git/paths';
import { extractGateScriptRelPaths } from '../references/gateScripts';
import { isVerificationLogicPath, type VerificationHashes } from '../references/verificationLogic';
import { canLayer } from '../sandbox/layers';
import { copyAgain, copyFiles } from './copyFiles';
import {
  type DependencyDir,
  detectDependencyDirs,
  type FreezeOptions,
  freezeDependencies,
  tryCowCloneDir,
} from './dependencies';
import type { FileEntry } from './fileDigest';
import { enumerateFixedInputPaths, type InputOptions } from './inputPaths';
import { COPY_PREFIX, copiesFolder, noteOwner } from './leftCopies';
import { linkDependencies } from './linkedPackages';
import { describeSnapshot, hashesOf } from './liveSnapshot';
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
  entries: FileEntry[];
  /** For the sandbox, which has to let the gates see them. */
  dependencies: CopiedDependency[];
}

export interface MaterializedSnapshot extends GateCopy {
  snapshot: WorktreeSnapshot;
  materializedVerificationHashes: VerificationHashes;
  /** The caller's duty, on every way out. Never fails, and may be called again. */
  cleanup(): Promise<void>;
}

export interface CopyOptions extends InputOptions, FreezeOptions {
  /** The instance's. When that is killed, its next start removes the copy. */
  dataFolder?: string;
}

/** The copy of a worktree in which gates run. When this fails or is aborted, nothing is left behind. */
export async function materializeReadOnlySnapshot(
  worktree: string,
  gates: readonly GateSpec[],
  mode: GateIsolationMode,
  options: CopyOptions = {},
): Promise<MaterializedSnapshot> {
  const root = safeRealpath(worktree);
  const watchedIgnoredPaths = [options, ...gates].flatMap((asker) => asker.watchedIgnoredPaths ?? []);
  const listing = await enumerateFixedInputPaths(root, { ...options, watchedIgnoredPaths });
  const scripts = extractGateScriptRelPaths(root, gates);
  const batchDir = await mkdtemp(join(copiesFolder(), COPY_PREFIX));
  const snapshotDir = join(batchDir, 'snapshot');
  const tempDir = join(batchDir, 'tmp');
  const cleanup = () => removeTree(batchDir);
  try {
    if (options.dataFolder) await noteOwner(batchDir, options.dataFolder);
    await mkdir(snapshotDir);
    await mkdir(tempDir);
    const entries = await copyFiles(root, listing.paths, snapshotDir, options.signal);
    const dirs = await detectDependencyDirs(root, listing.paths);
    const isLayered =
      mode === 'linux_bwrap' && (await canLayer([snapshotDir, ...dirs.map(({ live }) => live)]));
    const { dependencies, freezing } = await provideDependencies(
      dirs,
      { root, snapshotDir, isLayered },
      mode,
      options,
    );
    const logic = entries.filter(
      ({ path }) => isVerificationLogicPath(path, scripts) && !listing.ignoredLocks.has(path),
    );
    const snapshot = describeSnapshot(listing, entries, freezing);
    return {
      ...{ root, snapshotDir, isLayered, tempDir, snapshot },
      materializedVerificationHashes: hashesOf(logic),
      entries,
      dependencies,
      cleanup,
    };
  } catch (error) {
    await cleanup();
    throw error;
  }
}

/** Answers the same copy in a folder of its own, to which the last gate's is given up. */
export async function copyForOneGate(copy: GateCopy, signal?: AbortSignal): Promise<GateCopy> {
  const { root, snapshotDir, entries, dependencies } = copy;
  const folder = join(dirname(snapshotDir), 'gate');
  await removeTree(folder);
  await mkdir(folder);
  await copyAgain(snapshotDir, entries, folder, signal);
  const linked: DependencyDir[] = [];
  for (const dir of dependencies) {
    const isCloned =
      dir.isCloned && (await tryCowCloneDir(join(snapshotDir, dir.path), join(folder, dir.path)));
    if (!isCloned) linked.push(dir);
  }
  await linkDependencies(linked, root, folder);
  return { ...copy, snapshotDir: folder };
}

async function provideDependencies(
  dirs: DependencyDir[],
  { root, snapshotDir, isLayered }: Pick<GateCopy, 'root' | 'snapshotDir' | 'isLayered'>,
  mode: GateIsolationMode,
  options: FreezeOptions,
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
      : await freezeDependencies(dependencies, clone, options);

  const linked = dependencies.filter((dir) => !dir.isCloned);
  // Under a layer, the live one's relative links to workspace packages lead into the copy.
  if (isLayered) for (const { path } of linked) await mkdir(join(snapshotDir, path), { recursive: true });
  else await linkDependencies(linked, root, snapshotDir);
  return { dependencies, freezing };
}
