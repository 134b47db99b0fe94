/*
 * Builds the refusals that answers on a card have in common. A stale refusal carries its own mark,
 * and one helper closes the card before it returns such a refusal. The refusal for a busy worktree
 * closes nothing, so the same card can be answered again later.
 */
import type { UserDecision } from '../../../shared/autopilot/decisions';
import type { GoalParticipant, Refused } from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';
import { type Autopilot, refused } from '../state/autopilot';
import { closeDecision } from '../state/decisions';

export function stale(error: string): Refused {
  return { ok: false, stale: true, error };
}

export function closeAsStale(
  autopilot: Autopilot,
  decision: UserDecision,
  error: string,
  status: 'expired' | 'resolved_in_terminal' = 'resolved_in_terminal',
): Refused {
  // The card is closed first, so a second answer to it is turned away as already resolved.
  closeDecision(autopilot, decision, status);
  return stale(error);
}

export function worktreeInUse(
  peer: GoalParticipant,
  title: string,
  waits: 'steering' | 'resuming' = 'resuming',
): Refused {
  const values = { peer: peer.title, worktree: worktreeOf(peer), title };
  return refused(
    waits === 'steering'
      ? say(
          '{peer} is currently active in the same worktree ({worktree}). Wait for it to finish before steering {title}.',
          values,
        )
      : say(
          '{peer} is currently active in the same worktree ({worktree}). Wait for it to finish before resuming {title}.',
          values,
        ),
  );
}

export function worktreeOf({ worktreeLabel }: GoalParticipant): string {
  // An empty label counts as none, which ?? would let through.
  return worktreeLabel || say('shared checkout');
}
