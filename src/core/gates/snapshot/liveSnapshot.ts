/*
 * Has a worktree fingerprinted, or its verification logic hashed, through inThread, so that the
 * synchronous file work does not hold up the caller's thread.
 */
import type { WorktreeSnapshot } from '../../../shared/autopilot/gates';
import type { GateCommand } from '../references/gateScripts';
import type { VerificationHashes } from '../references/verificationLogic';
import { inThread } from './inThread';
import type { SnapshotOptions } from './thread/fingerprint';

/** With a copy's watched paths and its `dependenciesFrozen`, an unchanged worktree has that copy's fingerprint. */
export function computeWorktreeSnapshot(
  root: string,
  { signal, ...options }: SnapshotOptions & { signal?: AbortSignal } = {},
): Promise<WorktreeSnapshot> {
  // The signal goes apart from the options: it cannot be posted to a thread, so inThread turns it
  // into a shared flag.
  return inThread('readWorktree', { root, options }, signal);
}

export function computeVerificationLogicHashes(
  root: string,
  gates: readonly GateCommand[],
): Promise<VerificationHashes> {
  return inThread('hashVerificationLogic', { root, gates });
}
