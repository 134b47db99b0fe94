/*
 * Turns a worktree's files into a snapshot that can be compared with another, and its verification
 * logic into one hash per path. Both start from the same kind of input listing and then read the
 * files; dependency folders are hashed apart from these, and only on request. The copy that gates
 * run in has its snapshot put together here too.
 */
import { sha256Text } from '../../../../node/digest';
import type { WorktreeSnapshot } from '../../../../shared/autopilot/gates';
import { extractGateScriptRelPaths, type GateCommand } from '../../references/gateScripts';
import { isVerificationLogicPath, type VerificationHashes } from '../../references/verificationLogic';
import { detectDependencyDirs, type FreezeOptions, type Freezing, freezeDependencies } from './dependencies';
import { type FileEntry, readEntries, type Stop } from './fileDigest';
import { enumerateFixedInputPaths, type InputListing, type InputOptions } from './inputPaths';
import { digestFiles, type Reading } from './readings';

export interface SnapshotOptions extends InputOptions, FreezeOptions {
  includeFrozenDependencyDigest?: boolean;
}

export async function readWorktree(
  { root, options }: { root: string; options: SnapshotOptions },
  stop?: Stop,
): Promise<WorktreeSnapshot> {
  const listing = await enumerateFixedInputPaths(root, options);
  const reading = digestFiles(root, listing.paths, stop);
  const dirs = await detectDependencyDirs(root, listing.paths);
  // Each folder is its own place here, so nothing is cloned and the live packages are what gets
  // hashed.
  const freezing = options.includeFrozenDependencyDigest
    ? await freezeDependencies(dirs, async ({ live }) => live, options, stop)
    : { dependenciesFrozen: false };
  return describeSnapshot(listing, reading, freezing);
}

export async function hashVerificationLogic({
  root,
  gates,
}: {
  root: string;
  gates: readonly GateCommand[];
}): Promise<VerificationHashes> {
  const { paths, ignoredLocks } = await enumerateFixedInputPaths(root);
  const scripts = extractGateScriptRelPaths(root, gates);
  const logic = paths.filter((path) => isVerificationLogicPath(path, scripts) && !ignoredLocks.has(path));
  // A path that cannot be read gets no hash, so a deleted file shows as a missing key.
  return hashesOf(readEntries(root, logic));
}

export function describeSnapshot(
  { headRevision, dirty, excludedDirs }: InputListing,
  { digest: sourceFingerprint, fileCount }: Reading,
  freezing: Freezing,
): WorktreeSnapshot {
  const { dependencyDigest } = freezing;
  // Without a dependency digest both fingerprints are equal. `dependenciesFrozen` then tells
  // whether there was nothing to hash (true) or no freezing (false).
  return {
    fingerprint: dependencyDigest
      ? sha256Text(`${sourceFingerprint}:${dependencyDigest}`)
      : sourceFingerprint,
    sourceFingerprint,
    ...freezing,
    headRevision,
    dirty,
    fileCount,
    excludedDirs,
    capturedAt: new Date().toISOString(),
  };
}

/**
 * A change of mode alone leaves these hashes equal.
 */
export function hashesOf(entries: readonly FileEntry[]): VerificationHashes {
  return Object.fromEntries(entries.map(({ path, digest }) => [path, digest]));
}
