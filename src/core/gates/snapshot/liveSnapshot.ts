import { join } from 'node:path';
import { sha256Text } from '../../../node/digest';
import type { WorktreeSnapshot } from '../../../shared/autopilot/gates';
import { extractGateScriptRelPaths, type GateCommand } from '../references/gateScripts';
import { isVerificationLogicPath, type VerificationHashes } from '../references/verificationLogic';
import { detectDependencyDirs, type FreezeOptions, type Freezing, freezeDependencies } from './dependencies';
import { collectEntries, digestOfEntries, type FileEntry, hashFileRawBytes } from './fileDigest';
import { enumerateFixedInputPaths, type InputListing, type InputOptions } from './inputPaths';

export interface SnapshotOptions extends InputOptions, FreezeOptions {
  includeFrozenDependencyDigest?: boolean;
}

/** With a copy's watched paths and its `dependenciesFrozen`, an unchanged worktree has that copy's fingerprint. */
export async function computeWorktreeSnapshot(
  root: string,
  options: SnapshotOptions = {},
): Promise<WorktreeSnapshot> {
  const listing = await enumerateFixedInputPaths(root, options);
  const entries = await readEntries(root, listing.paths, options.signal);
  const dirs = await detectDependencyDirs(root, listing.paths);
  const freezing = options.includeFrozenDependencyDigest
    ? await freezeDependencies(dirs, async ({ live }) => live, options)
    : { dependenciesFrozen: false };
  return describeSnapshot(listing, entries, freezing);
}

export async function computeVerificationLogicHashes(
  root: string,
  gates: readonly GateCommand[],
): Promise<VerificationHashes> {
  const { paths, ignoredLocks } = await enumerateFixedInputPaths(root);
  const scripts = extractGateScriptRelPaths(root, gates);
  const logic = paths.filter((path) => isVerificationLogicPath(path, scripts) && !ignoredLocks.has(path));
  return hashesOf(await readEntries(root, logic));
}

function readEntries(root: string, paths: string[], signal?: AbortSignal): Promise<FileEntry[]> {
  return collectEntries(paths, (path) => hashFileRawBytes(join(root, path)).catch(() => undefined), signal);
}

export function describeSnapshot(
  { headRevision, dirty, excludedDirs }: InputListing,
  entries: readonly FileEntry[],
  freezing: Freezing,
): WorktreeSnapshot {
  const sourceFingerprint = digestOfEntries(entries);
  const { dependencyDigest } = freezing;
  return {
    fingerprint: dependencyDigest
      ? sha256Text(`${sourceFingerprint}:${dependencyDigest}`)
      : sourceFingerprint,
    sourceFingerprint,
    ...freezing,
    headRevision,
    dirty,
    fileCount: entries.length,
    excludedDirs,
    capturedAt: new Date().toISOString(),
  };
}

export function hashesOf(entries: readonly FileEntry[]): VerificationHashes {
  return Object.fromEntries(entries.map(({ path, digest }) => [path, digest]));
}
