/*
 * Puts a worktree's sessions, its uncommitted files and its last change on one line, and marks the
 * first two when they call for care.
 */
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { t } from '../../shared/language';
import { Tag } from '../../ui';
import { changedText, sessionsText, uncommittedText } from './factTexts';
import './places.css';
import type { WorktreeSessionSummary } from './sessionCounts';

interface WorktreeFactsLineProps {
  facts: WorktreeOverviewEntry;
  summary: WorktreeSessionSummary;
  nowMs: number;
}

/** What somebody should know before starting another agent in a worktree. */
export function WorktreeFactsLine({ facts, summary, nowMs }: WorktreeFactsLineProps) {
  // One session is normal; from two on the line warns. `|| undefined` removes the attribute
  // altogether, since React would write a false one out as "false" and a style for
  // `[data-warning]` would still match.
  const isShared = summary.total > 1;
  return (
    <p className="worktree-facts">
      <span data-testid="worktree-fact-sessions" data-warning={isShared || undefined}>
        {isShared && <Tag tone="ask">{t('worktree.shared')}</Tag>}
        {sessionsText(summary)}
      </span>
      <span data-testid="worktree-fact-uncommitted" data-warning={!!facts.uncommittedCount || undefined}>
        {uncommittedText(facts)}
      </span>
      {facts.existsOnDisk && <span data-testid="worktree-fact-changed">{changedText(facts, nowMs)}</span>}
    </p>
  );
}
