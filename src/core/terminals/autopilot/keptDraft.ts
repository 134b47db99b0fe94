/*
 * Records an entry that leaves the terminal to the user because of unsent text, at most once in a
 * row for the same input revision of a session.
 */
import { randomUUID } from 'node:crypto';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import type { PtySession } from '../session/ptySession';

/**
 * Weak keys let a session that is gone be collected along with its number.
 */
const reported = new WeakMap<PtySession, number>();

/** Notes once for a draft why the Autopilot stays out of the terminal. */
export function reportKeptDraft(session: PtySession, record: (entry: AutopilotEntry) => void): void {
  if (reported.get(session) === session.inputRevision) return;
  reported.set(session, session.inputRevision);
  record({
    id: randomUUID(),
    at: new Date().toISOString(),
    sessionId: session.id,
    sessionTitle: session.title,
    agentType: session.agentType,
    cwd: session.cwd,
    kind: 'question',
    outcome: 'left_to_user',
    request: 'Type into the terminal',
    detail: '',
    reason: 'Your unsent text still stands in the input box',
    reviewer: 'rule',
  });
}
