import { Check, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { t } from '../../../shared/language';
import type { PermissionDecision } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { Button, tooltip } from '../../../ui';
import { useFrameActions } from '../actions';

/** The question that a terminal asks, and the two answers. */
export function PermissionBar({ session }: { session: WorkspaceSession }) {
  const { isAnswering, answer } = useAnswer(session);
  const question = session.lastPromptSnippet || t('ui.d1e6dc5fb28f');
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: it only keeps presses from the card beneath
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the card beneath
    <div className="permission-bar" onClick={(event) => event.stopPropagation()}>
      <p {...tooltip(question)}>{question}</p>
      <Button
        size="small"
        icon={<Check />}
        disabled={isAnswering}
        tooltip={t('ui.f1a850d80b82')}
        onClick={() => answer('approve')}
      >
        {t('ui.6007acbe30b2')}
      </Button>
      <Button
        size="small"
        icon={<X />}
        disabled={isAnswering}
        tooltip={t('ui.1fe3e02200ae')}
        onClick={() => answer('deny')}
      >
        {t('ui.05a2d7332eb9')}
      </Button>
    </div>
  );
}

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
