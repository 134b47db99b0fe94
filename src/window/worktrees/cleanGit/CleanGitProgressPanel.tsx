/*
 * Renders the state of a running scan or clean-up: a line of text, a count with a percentage, a
 * bar and the item being worked on. Everything derives from the latest report, so the panel holds
 * no state. Before the first report the phase counts as 'prepare' and the total as 0, which hides
 * the count and leaves the bar without a value.
 */
import type { CleanGitPhase, CleanGitProgress } from '../../../shared/git/cleanGit';
import { ProgressBar, tooltip } from '../../../ui';
import { formatCompactWorktreePath } from './compactPath';

interface CleanGitProgressPanelProps {
  progress: CleanGitProgress | undefined;
  /** What is being done, until a report says more. */
  fallbackLabel: string;
  repoRoot: string;
}

const PHASE_LABELS: Partial<Record<CleanGitPhase, string>> = {
  fetch: 'Fetching remote refs (git fetch --prune)',
  worktrees: 'Checking worktree',
  branches: 'Checking branch',
  'remove-worktrees': 'Removing worktree',
  prune: 'Pruning stale worktree entries',
  'delete-branches': 'Deleting branch',
  runtime: 'Cleaning runtime debug files',
  rescan: 'Re-scanning repository',
};

/** The count names the step under way; percent and bar count the finished ones. */
export function CleanGitProgressPanel({ progress, fallbackLabel, repoRoot }: CleanGitProgressPanelProps) {
  const { phase = 'prepare', total = 0, item } = progress ?? {};
  // 'prepare' has no entry in PHASE_LABELS, so it shows fallbackLabel.
  const label = phase === 'branches' && !item ? 'Finishing scan' : (PHASE_LABELS[phase] ?? fallbackLabel);
  const completed = Math.min(progress?.completed ?? 0, total);
  // With 3 of 8 finished and an item under way this reads "4 of 8 · 38%"; without an item the step
  // equals the finished count.
  const step = Math.min(completed + (item ? 1 : 0), total);
  return (
    <div className="clean-git-progress">
      <div className="clean-git-line">
        <span role="status">{label}…</span>
        {total > 0 && (
          <span className="clean-git-note">{`${step} of ${total} · ${Math.round((completed * 100) / total)}%`}</span>
        )}
      </div>
      <ProgressBar label={label} value={total > 0 ? completed : undefined} of={total} />
      <code {...tooltip(item ?? undefined)}>
        {phase !== 'fetch' && formatCompactWorktreePath(item ?? '', repoRoot)}
      </code>
    </div>
  );
}
