/** A command that has to pass before a goal counts as reached. It is started without a shell. */
export interface GateSpec {
  id: string;
  label: string;
  executable: string;
  argv: string[];
  /** Without it the gate runs in the worktree's root. */
  cwdRel?: string;
  timeoutMs: number;
  /** The others only advise. */
  required: boolean;
  allowNetwork: boolean;
  /** Files that git ignores and the gate needs. */
  watchedIgnoredPaths?: string[];
  origin: 'ai_drafted' | 'user_edited';
}

export type GateIsolationMode = 'macos_seatbelt' | 'linux_bwrap' | 'host_env_only';

/** "sandbox_verified" needs a sandbox, and dependencies that could not change meanwhile. */
export type CompletionTier = 'sandbox_verified' | 'host_checked';

/** What a worktree held at one moment. Only the fingerprints and the digest depend on content. */
export interface WorktreeSnapshot {
  fingerprint: string;
  sourceFingerprint: string;
  dependencyDigest?: string;
  dependenciesFrozen: boolean;
  /** "UNBORN" before the first commit. */
  headRevision: string;
  dirty: boolean;
  fileCount: number;
  excludedDirs: string[];
  capturedAt: string;
}

/** One run of one gate. */
export interface GateResultRecord {
  id: string;
  batchId: string;
  gateId: string;
  gateLabel: string;
  planVersion: number;
  isolationMode: GateIsolationMode;
  networkAllowed: boolean;
  completionTier: CompletionTier;
  ranAt: string;
  batchSnapshot: WorktreeSnapshot;
  /** The worktree still holds what was checked. */
  snapshotValid: boolean;
  exitCode: number | null;
  passed: boolean;
  timedOut?: true;
  sandboxError?: string;
  durationMs: number;
  outputExcerpt: string;
  deliverySnapshotAfter?: WorktreeSnapshot;
}
