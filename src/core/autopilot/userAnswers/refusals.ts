import type { UserDecision } from '../../../shared/autopilot/decisions';
import type { GoalParticipant, Refused } from '../../../shared/autopilot/goalRuns';
import { type Autopilot, refused } from '../autopilot';
import { closeDecision } from '../runs/decisions';

export function stale(error: string): Refused {
  return { ok: false, stale: true, error };
}

export function closeAsStale(
  autopilot: Autopilot,
  decision: UserDecision,
  error: string,
  status: 'expired' | 'resolved_in_terminal' = 'resolved_in_terminal',
): Refused {
  closeDecision(autopilot, decision, status);
  return stale(error);
}

/** `before` is what has to wait, such as "resuming Claude". */
export function worktreeInUse(peer: GoalParticipant, before: string): Refused {
  return refused(
    `${peer.title} is currently active in the same worktree (${worktreeOf(peer)}). Wait for it to finish before ${before}.`,
  );
}

export function worktreeOf({ worktreeLabel }: GoalParticipant): string {
  return worktreeLabel || 'shared checkout';
}
