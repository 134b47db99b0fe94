import { GitBranch } from 'lucide-react';
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { t } from '../../shared/language';
import { Chip } from '../../ui';
import { worktreeBranchLabel } from './factTexts';
import './places.css';

interface WorktreeChipProps {
  facts: WorktreeOverviewEntry;
  showName: boolean;
  /** The session's folder. */
  cwd: string;
  /** Leaves the worktree's name to the tooltip. */
  compact?: boolean;
}

/** The branch, and where it helps the worktree, in which a session works. */
export function WorktreeChip({ facts, showName, cwd, compact = false }: WorktreeChipProps) {
  const { name } = facts;
  const branch = worktreeBranchLabel(facts);
  return (
    <Chip
      icon={<GitBranch aria-hidden="true" />}
      data-testid="worktree-chip"
      tooltip={t('worktree.chipTitle', { name, branch, path: cwd })}
    >
      {showName && !compact && <span className="place-worktree">{name}</span>}
      {branch}
    </Chip>
  );
}
