import type { GateIsolationMode, GateSpec } from '../../../shared/autopilot/gates';
import { inThread } from './inThread';
import type { CopyOptions, GateCopy, NewCopy } from './thread/gateCopy';

export type { GateCopy };

export interface MaterializedSnapshot extends NewCopy {
  /** The caller's duty, on every way out. Never fails, and may be called again. */
  cleanup(): Promise<void>;
}

/** The copy of a worktree in which gates run. When this fails or is aborted, nothing is left behind. */
export async function materializeReadOnlySnapshot(
  worktree: string,
  gates: readonly GateSpec[],
  mode: GateIsolationMode,
  { signal, ...options }: CopyOptions & { signal?: AbortSignal } = {},
): Promise<MaterializedSnapshot> {
  const copy = await inThread('makeCopy', { worktree, gates, mode, options }, signal);
  return { ...copy, cleanup: () => inThread('removeTree', copy.batchDir) };
}

/** Answers the same copy in a folder of its own, to which the last gate's is given up. */
export async function copyForOneGate(copy: GateCopy, signal?: AbortSignal): Promise<GateCopy> {
  const { root, snapshotDir, dependencies } = copy;
  return { ...copy, snapshotDir: await inThread('copyOnce', { root, snapshotDir, dependencies }, signal) };
}
