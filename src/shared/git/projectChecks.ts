export interface ProjectCheck {
  criterion: string;
  passed: boolean;
  detail: string;
}

/** A project's folder in one of its repository's worktrees. */
export interface CheckedWorktree {
  path: string;
  /** Absent when no branch is checked out. */
  branch?: string;
  revision: string;
}

/** What a project's `.kest-checks.json` says, and whether it speaks of the code that is there now. */
export interface ProjectCheckReport {
  state: 'none' | 'invalid' | 'current' | 'historical';
  /** Empty unless the state is "current" or "historical". */
  checks: ProjectCheck[];
  revision?: string;
  checkedAt?: string;
  worktrees?: CheckedWorktree[];
  /** The worktree whose folder was read. */
  source?: CheckedWorktree;
  /** The last commit that touched that folder. */
  lastCommit?: { revision: string; at: string; subject: string };
}
