import { useEffect, useState } from 'react';
import type { PermissionDecision } from '../../shared/terminals/records';
import type { WorkspaceSession } from '../../shared/workspace';
import { useFrameActions } from './actions';

const ANSWER_MS = 2000;

/** One press answers one question: the buttons rest until the answer is refused, the session moves on, or 2 s. */
export function useAnswer(session: WorkspaceSession) {
  const { answerPermission } = useFrameActions();
  const [answered, setAnswered] = useState<WorkspaceSession | null>(null);
  const isAnswering = answered === session;
  useEffect(() => {
    if (!answered) return;
    const timer = setTimeout(() => setAnswered(null), ANSWER_MS);
    return () => clearTimeout(timer);
  }, [answered]);
  const answer = async (decision: PermissionDecision) => {
    setAnswered(session);
    if (!(await answerPermission(session.id, decision))) setAnswered(null);
  };
  return { isAnswering, answer };
}
