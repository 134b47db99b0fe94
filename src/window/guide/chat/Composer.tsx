/*
 * Lets the user write a question, send it, and stop the running one. The draft lives in an atom
 * and changes through the chat object, which also hears when an input method starts and ends a
 * composition. The field takes the focus when it appears and returns it when it goes.
 */
import { useAtomValue } from 'jotai';
import { type KeyboardEvent, type RefObject, useLayoutEffect } from 'react';
import { t } from '../../../shared/language';
import { Button } from '../../../ui';
import { PelmIcon } from '../../identity';
import { draftAtom, isRunningAtom } from './cells';
import type { GuideChat } from './guideChat';

type FieldRef = RefObject<HTMLTextAreaElement | null>;

export function Composer({ chat, field }: { chat: GuideChat; field: FieldRef }) {
  const draft = useAtomValue(draftAtom);
  const isRunning = useAtomValue(isRunningAtom);
  useBorrowedFocus(field);

  const handleKey = (event: KeyboardEvent) => {
    // While an input method composes, Enter accepts its text and must not send the question.
    if (event.nativeEvent.isComposing) {
      // The Escape that ends a composition would also close a dialog that stands beside the chat.
      if (event.key === 'Escape') event.preventDefault();
    } else if (event.key === 'Enter' && !event.shiftKey) {
      // Keeps the line break out of the draft. Shift+Enter skips this branch and still makes one.
      event.preventDefault();
      chat.sendDraft();
    }
  };
  const press = () => {
    if (isRunning) chat.stop();
    else chat.sendDraft();
    // The click moved the focus to the button, so typing can go on at once.
    field.current?.focus();
  };
  const action = t(isRunning ? 'guides.chat.stop' : 'guides.chat.send');
  return (
    <div className="guide-composer">
      <textarea
        ref={field}
        rows={2}
        aria-label={t('guides.chat.placeholder')}
        placeholder={t('guides.chat.placeholder')}
        data-testid="guide-chat-input"
        value={draft}
        onChange={(event) => chat.type(event.target.value)}
        onKeyDown={handleKey}
        onCompositionStart={() => chat.starters.listen()}
        onCompositionEnd={(event) => chat.starters.typed(event.currentTarget.value)}
      />
      <footer>
        <PelmIcon name="pelm-mascot" size={13} />
        <span className="guide-chat-note">
          {t('guides.chat.toRecipient', { name: t('guides.chat.title') })}
        </span>
        <Button
          size="small"
          tooltip={action}
          disabled={!isRunning && !draft.trim()}
          data-testid={isRunning ? 'guide-chat-stop' : 'guide-chat-send'}
          onClick={press}
        >
          {action}
        </Button>
      </footer>
    </div>
  );
}

/** A question typed right after opening must not go to an agent. Closing gives the keyboard back. */
function useBorrowedFocus(field: FieldRef): void {
  useLayoutEffect(() => {
    const lender = document.activeElement;
    // Looked up now, for the ref may be empty by the time the cleanup runs.
    const panel = field.current?.closest('dialog');
    field.current?.focus();
    return () => {
      const holder = document.activeElement;
      // The focus goes back only if it is still in the panel or was lost to the body. If the user
      // has moved it elsewhere, it stays there.
      if (lender instanceof HTMLElement && (holder === document.body || panel?.contains(holder)))
        lender.focus();
    };
  }, [field]);
}
