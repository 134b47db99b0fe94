import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { t } from '../../../shared/language';

interface RenameFieldProps {
  title: string;
  onCommit: (title: string) => void;
  onClose: () => void;
}

/** Takes a session's new name. Enter or leaving it commits, Escape discards; both keys give the focus back. */
export function RenameField({ title, onCommit, onClose }: RenameFieldProps) {
  const [draft, setDraft] = useState(title);
  const input = useRef<HTMLInputElement>(null);
  // Closing takes the field away, which would count as leaving it.
  const isDone = useRef(false);
  const focusedBefore = useRef<Element>(null);
  useLayoutEffect(() => {
    focusedBefore.current = document.activeElement;
    input.current?.focus();
    input.current?.select();
  }, []);

  const finish = (name: string) => {
    if (isDone.current) return;
    isDone.current = true;
    onClose();
    if (name.trim() && name.trim() !== title) onCommit(name.trim());
  };
  const finishByKey = (event: KeyboardEvent, name: string) => {
    // The terminal that gets the focus back would get the key too.
    event.preventDefault();
    finish(name);
    if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus();
  };
  return (
    <input
      ref={input}
      className="session-card-rename"
      aria-label={t('handover.action.rename')}
      value={draft}
      onChange={(event) => setDraft(event.target.value)}
      onClick={(event) => event.stopPropagation()}
      onBlur={() => finish(draft)}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') finishByKey(event, draft);
        if (event.key === 'Escape') finishByKey(event, title);
      }}
    />
  );
}
