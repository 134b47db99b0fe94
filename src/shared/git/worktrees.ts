import type { PtyStatus } from '../terminals/records';

/** How alive a worktree is; each member is null, or false, when it cannot be told. */
export interface WorktreeActivity {
  uncommittedCount: number | null;
  lastFileChangeMs: number | null;
  /** More files changed than were looked at, so `lastFileChangeMs` comes from a sample. */
  lastFileChangeSampled: boolean;
  lastGitActivityMs: number | null;
}

export interface WorktreeOverviewEntry extends WorktreeActivity {
  path: string;
  name: string;
  branch: string | null;
  detached: boolean;
  shortHead: string;
  isMain: boolean;
  existsOnDisk: boolean;
  hasProjectSubfolder: boolean;
}

/** A terminal of the other persona's window that works in the same worktrees. */
export interface CompanionWorktreeSession {
  id: string;
  cwd: string;
  lastStatus: PtyStatus;
}

export interface WorktreeOverview {
  ok: boolean;
  isGitRepo: boolean;
  projectPath: string;
  worktrees: WorktreeOverviewEntry[];
  scannedAtMs: number;
  projectFolderExists?: boolean;
  error?: string;
}

/** As a window gets it: with the terminals of the other persona's window. */
export interface SharedWorktreeOverview extends WorktreeOverview {
  companionSessions: CompanionWorktreeSession[];
}

export interface WorktreeCreateOptions {
  ok: boolean;
  isGitRepo: boolean;
  hasCommits: boolean;
  repoRoot: string;
  currentBranch: string | null;
  shortHead: string;
  branches: { name: string; checkedOutIn: string | null }[];
  error?: string;
}

export interface WorktreeCreateRequest {
  projectPath: string;
  branchName: string;
  useExistingBranch?: boolean;
  baseRef?: string;
  worktreePath?: string;
}

export type WorktreeCreateResult =
  { ok: true; worktreePath: string; sessionCwd: string; branch: string } | { ok: false; error: string };

export type WorktreeCheck = { ok: true } | { ok: false; error: string };
