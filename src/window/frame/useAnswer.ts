import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import type { PermissionDecision } from '../../shared/terminals/records';
import { promptsAtom, type ShownPrompt } from '../state/alerts/prompts';
import { useFrameActions } from './actions';
import { useJustAsked } from './useJustAsked';

/** How long a pressed answer rests at most while its question still shows. */
export const ANSWER_MS = 2000;

/**
 * Approve and Deny for a terminal, which are of use only while it shows a permission prompt. One press answers one
 * prompt: the buttons rest until it has been read, and again until the answer is refused, the next one shows, or 2 s.
 */
export function useAnswer(sessionId: string) {
  const { answerPermission } = useFrameActions();
  const prompt = useAtomValue(promptsAtom).get(sessionId);
  const isJustAsked = useJustAsked(prompt?.since);
  const [answered, setAnswered] = useState<ShownPrompt>();
  useEffect(() => {
    if (!answered) return;
    const timer = setTimeout(() => setAnswered(undefined), ANSWER_MS);
    return () => clearTimeout(timer);
  }, [answered]);
  const answer = async (decision: PermissionDecision) => {
    setAnswered(prompt);
    if (!(await answerPermission(sessionId, decision))) setAnswered(undefined);
  };
  return { hasPrompt: prompt !== undefined, isResting: isJustAsked || answered === prompt, answer };
}
