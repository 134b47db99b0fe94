import type { Autopilot } from '../state/autopilot';
import type { Clarification } from '../state/records';

// The list of the questions between agents. Asking, typing and answering them is in asking/.

const EXPIRED = {
  sent: 'Clarification timed out without a correlated response; target status remains unknown',
  queued: 'Queued clarification timed out before target agent became available for delivery',
};

/** An agent has at most one question that is still to be typed or answered. */
export function activeClarificationForTarget(
  autopilot: Autopilot,
  sessionId: string,
): Clarification | undefined {
  expireStaleClarifications(autopilot);
  return activeOnes(autopilot).find(({ targetSessionId }) => targetSessionId === sessionId);
}

export function expireStaleClarifications(autopilot: Autopilot): void {
  for (const clarification of activeOnes(autopilot)) {
    const { sentAt, createdAt } = clarification;
    if (Date.now() - Date.parse(sentAt ?? createdAt) <= autopilot.times.clarificationExpireMs) continue;
    endClarification(autopilot, clarification, 'expired', sentAt ? EXPIRED.sent : EXPIRED.queued);
  }
}

/** It wakes nobody. True when there was one. */
export function cancelClarificationsForTarget(
  autopilot: Autopilot,
  sessionId: string,
  reason: string,
): boolean {
  const open = activeOnes(autopilot).filter(({ targetSessionId }) => targetSessionId === sessionId);
  for (const clarification of open) {
    clarification.status = 'cancelled';
    clarification.reason = reason;
    autopilot.bumpProjectSteeringRev(sessionId);
  }
  return open.length > 0;
}

/** No answer will come: whoever waits for it may look again. */
export function endClarification(
  autopilot: Autopilot,
  clarification: Clarification,
  status: 'cancelled' | 'expired' | 'uncertain',
  reason: string,
): void {
  clarification.status = status;
  clarification.reason = reason;
  autopilot.bumpProjectSteeringRev(clarification.targetSessionId);
  wakeWaitingPeersInProject(autopilot, clarification.projectKey, clarification.targetSessionId);
}

/** Starts no review; the next one is no longer skipped as that of the same screen. */
export function wakeWaitingPeersInProject(autopilot: Autopilot, projectKey: string, exceptId: string): void {
  for (const [sessionId, s] of autopilot.states) {
    const isPeer =
      sessionId !== exceptId && autopilot.sharedContexts.get(sessionId)?.projectKey === projectKey;
    if (isPeer && s.waitingForPeer) s.endPeerWait();
  }
}

function activeOnes({ clarifications }: Autopilot): Clarification[] {
  return [...clarifications.values()].filter(({ status }) => status === 'queued' || status === 'sent');
}
