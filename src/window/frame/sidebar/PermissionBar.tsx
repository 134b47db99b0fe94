import { useAtomValue } from 'jotai';
import { Check, SquareTerminal, X } from 'lucide-react';
import { say, t } from '../../../shared/language';
import type { WorkspaceSession } from '../../../shared/workspace';
import { Button, tooltip } from '../../../ui';
import { promptsAtom } from '../../state/alerts/prompts';
import { useFrameActions } from '../actions';
import { useAnswer } from '../useAnswer';
import { useJustAsked } from '../useJustAsked';

/** The question that a terminal asks, with the two answers or the way to the terminal. */
export function PermissionBar({ session }: { session: WorkspaceSession }) {
  const { openSession } = useFrameActions();
  const { hasPrompt, isResting: isUnready, answer } = useAnswer(session.id);
  // Cards above that begin to ask push the buttons of others under the pointer.
  const lastAsked = [...useAtomValue(promptsAtom).values()].at(-1)?.since;
  const isResting = useJustAsked(lastAsked) || isUnready;
  const question = session.lastPromptSnippet || say('Permission requested');
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: it only keeps presses from the card beneath
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the card beneath
    <div className="permission-bar" onClick={(event) => event.stopPropagation()}>
      <p {...tooltip(question)}>{question}</p>
      {hasPrompt ? (
        <>
          <Button
            size="small"
            icon={<Check />}
            disabled={isResting}
            tooltip={say('Approve the request shown in this terminal')}
            onClick={() => answer('approve')}
          >
            {say('Approve')}
          </Button>
          <Button
            size="small"
            icon={<X />}
            disabled={isResting}
            tooltip={say('Deny the request shown in this terminal')}
            onClick={() => answer('deny')}
          >
            {say('Deny')}
          </Button>
        </>
      ) : (
        <Button size="small" icon={<SquareTerminal />} onClick={() => openSession(session.id)}>
          {t('dashboard.openTerminal')}
        </Button>
      )}
    </div>
  );
}
