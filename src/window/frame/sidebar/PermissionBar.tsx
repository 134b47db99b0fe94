import { Check, X } from 'lucide-react';
import { t } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import { Button, tooltip } from '../../../ui';
import { useAnswer } from '../useAnswer';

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
