export type WorktreeSyncState =
  | 'main'
  | 'current_project'
  | 'prunable'
  | 'locked'
  | 'dirty'
  | 'merged'
  | 'pushed'
  | 'detached_safe'
  | 'unpushed';

/** "ancestor": the base holds the commit itself. "patch_equivalent": it holds the same changes under another id. */
export type MergeKind = 'ancestor' | 'patch_equivalent';

export interface CleanGitWorktree {
  path: string;
  head: string;
  shortHead: string;
  branch: string | null;
  detached: boolean;
  bare: boolean;
  isMain: boolean;
  isCurrentProject: boolean;
  existsOnDisk: boolean;
  locked: boolean;
  lockReason: string | null;
  lockProcessDead: boolean;
  prunable: boolean;
  prunableReason: string | null;
  clean: boolean;
  dirtyCount: number;
  hasActiveTerminal: boolean;
  syncState: WorktreeSyncState;
  /** The user may choose it. */
  removable: boolean;
  /** It is chosen for the user: nothing is lost with it. */
  recommended: boolean;
  statusLabel: string;
  detail: string;
}

/** A local branch that is merged and may be deleted. */
export interface CleanGitBranch {
  name: string;
  shortHead: string;
  upstream: string | null;
  upstreamGone: boolean;
  mergeKind: MergeKind;
  checkedOutInWorktree: string | null;
  removable: boolean;
  recommended: boolean;
  detail: string;
}

export interface CleanGitInspection {
  ok: boolean;
  isGitRepo: boolean;
  projectPath: string;
  /** The top folder of the worktree that holds the project. */
  repoRoot: string;
  baseRef: string;
  currentBranch: string;
  fetchedRemote: boolean;
  fetchWarning: string | null;
  worktrees: CleanGitWorktree[];
  mergedBranches: CleanGitBranch[];
  prunableCount: number;
  runtimeDebugFiles: string[];
  error?: string;
}

export interface CleanGitRequest {
  projectPath: string;
  worktreePaths: string[];
  /** By folder, the commit that the user was shown: a detached worktree that has left it stays. */
  worktreeHeads?: Record<string, string>;
  pruneStaleWorktrees: boolean;
  branchNames: string[];
  cleanRuntimeFiles: boolean;
}

export interface CleanGitLogItem {
  kind: 'worktree' | 'prune' | 'branch' | 'runtime';
  target: string;
  ok: boolean;
  message: string;
}

export interface CleanGitResult {
  /** Nothing failed and nothing was skipped. */
  ok: boolean;
  logs: CleanGitLogItem[];
  removedWorktrees: number;
  prunedWorktrees: boolean;
  deletedBranches: number;
  cleanedRuntimeFiles: number;
  updatedInspection?: CleanGitInspection;
  /** Why it did not start. */
  error?: string;
}

export type CleanGitPhase =
  | 'prepare'
  | 'fetch'
  | 'worktrees'
  | 'branches'
  | 'remove-worktrees'
  | 'prune'
  | 'delete-branches'
  | 'runtime'
  | 'rescan';

export interface CleanGitProgress {
  operation: 'inspect' | 'execute';
  phase: CleanGitPhase;
  completed: number;
  /** 0 until it is known. */
  total: number;
  item: string | null;
}

export type CleanGitProgressListener = (progress: CleanGitProgress) => void;

export function failedInspection(projectPath: string, error: string): CleanGitInspection {
  return {
    ok: false,
    isGitRepo: false,
    projectPath,
    repoRoot: projectPath,
    baseRef: 'HEAD',
    currentBranch: '',
    fetchedRemote: false,
    fetchWarning: null,
    worktrees: [],
    mergedBranches: [],
    prunableCount: 0,
    runtimeDebugFiles: [],
    error,
  };
}

export function failedCleanup(error: string): CleanGitResult {
  return {
    ok: false,
    logs: [],
    removedWorktrees: 0,
    prunedWorktrees: false,
    deletedBranches: 0,
    cleanedRuntimeFiles: 0,
    error,
  };
}
