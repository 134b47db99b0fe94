import { GitBranch } from 'lucide-react';
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { Chip } from '../../ui';
import { placeText, worktreeBranchLabel } from './factTexts';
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
  return (
    <Chip icon={<GitBranch aria-hidden="true" />} data-testid="worktree-chip" tooltip={placeText(facts, cwd)}>
      {showName && !compact && (
        <>
          <span className="place-worktree">{facts.name}</span>
          <span className="place-separator">·</span>
        </>
      )}
      {worktreeBranchLabel(facts)}
    </Chip>
  );
}
