import { mkdir, mkdtemp, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import type { GateIsolationMode, GateSpec, WorktreeSnapshot } from '../../../shared/autopilot/gates';
import { extractGateScriptRelPaths } from '../references/gateScripts';
import { isVerificationLogicPath, type VerificationHashes } from '../references/verificationLogic';
import { copyFiles } from './copyFiles';
import {
  type DependencyDir,
  detectDependencyDirs,
  type FreezeOptions,
  freezeDependencies,
  tryCowCloneDir,
} from './dependencies';
import { enumerateFixedInputPaths, type InputOptions } from './inputPaths';
import { COPY_PREFIX, copiesFolder, noteOwner } from './leftCopies';
import { describeSnapshot, hashesOf } from './liveSnapshot';
import { removeTree } from './removeTree';

export interface CopiedDependency extends DependencyDir {
  /** Otherwise the gates read the live folder. */
  isCloned: boolean;
}

export interface MaterializedSnapshot {
  snapshotDir: string;
  /** The only place where gates may write: their home and their temporary folder. */
  tempDir: string;
  snapshot: WorktreeSnapshot;
  materializedVerificationHashes: VerificationHashes;
  /** For the sandbox, which has to let the gates see them. */
  dependencies: CopiedDependency[];
  /** The caller's duty, on every way out. Never fails, and may be called again. */
  cleanup(): Promise<void>;
}

export interface CopyOptions extends InputOptions, FreezeOptions {
  /** The instance's. When that is killed, its next start removes the copy. */
  dataFolder?: string;
}

/** The copy of a worktree in which gates run. When this fails or is aborted, nothing is left behind. */
export async function materializeReadOnlySnapshot(
  root: string,
  gates: readonly GateSpec[],
  mode: GateIsolationMode,
  options: CopyOptions = {},
): Promise<MaterializedSnapshot> {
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
    const { dependencies, freezing } = await provideDependencies(dirs, snapshotDir, mode, options);
    const logic = entries.filter(
      ({ path }) => isVerificationLogicPath(path, scripts) && !listing.ignoredLocks.has(path),
    );
    const snapshot = describeSnapshot(listing, entries, freezing);
    return {
      snapshotDir,
      tempDir,
      snapshot,
      materializedVerificationHashes: hashesOf(logic),
      dependencies,
      cleanup,
    };
  } catch (error) {
    await cleanup();
    throw error;
  }
}

async function provideDependencies(
  dirs: DependencyDir[],
  copy: string,
  mode: GateIsolationMode,
  options: FreezeOptions,
) {
  const dependencies = dirs.map((dir) => ({ ...dir, isCloned: false }));
  const clone = async (dir: CopiedDependency) => {
    dir.isCloned = await tryCowCloneDir(dir.live, join(copy, dir.path));
    return dir.isCloned ? join(copy, dir.path) : undefined;
  };
  const freezing =
    mode === 'host_env_only'
      ? { dependenciesFrozen: false }
      : await freezeDependencies(dependencies, clone, options);

  for (const { path, live, isBorrowed } of dependencies.filter((dir) => !dir.isCloned)) {
    // Bound over an empty folder, the live one's relative links to workspace packages lead into the copy.
    if (mode === 'linux_bwrap') await mkdir(join(copy, path), { recursive: true });
    // Through a link, those of the main checkout would lead to its own sources: not what is to be checked.
    else if (!isBorrowed) await symlink(live, join(copy, path), 'junction').catch(() => {});
  }
  return { dependencies, freezing };
}
