import { Check, X } from 'lucide-react';
import { say } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import { Button, tooltip } from '../../../ui';
import { useAnswer } from '../useAnswer';

/** The question that a terminal asks, and the two answers. */
export function PermissionBar({ session }: { session: WorkspaceSession }) {
  const { isAnswering, answer } = useAnswer(session);
  const question = session.lastPromptSnippet || say('Permission requested');
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: it only keeps presses from the card beneath
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the card beneath
    <div className="permission-bar" onClick={(event) => event.stopPropagation()}>
      <p {...tooltip(question)}>{question}</p>
      <Button
        size="small"
        icon={<Check />}
        disabled={isAnswering}
        tooltip={say('Approve the request shown in this terminal')}
        onClick={() => answer('approve')}
      >
        {say('Approve')}
      </Button>
      <Button
        size="small"
        icon={<X />}
        disabled={isAnswering}
        tooltip={say('Deny the request shown in this terminal')}
        onClick={() => answer('deny')}
      >
        {say('Deny')}
      </Button>
    </div>
  );
}
