/*
 * Draws the note field and the send button for a tab. The form has no state of its own: each
 * keystroke goes through tab.edit into the draft and comes back as the field's value, and the busy
 * look follows the tab's view. The button and the key chord both end in tab.send().
 */
import { useAtomValue } from 'jotai';
import { Send } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { Button, TextArea } from '../../../../ui';
import type { InspectTab } from '../inspectTab';

interface NoteFormProps {
  tab: InspectTab;
  label: string;
  placeholder: string;
  rows: number;
  canSend: boolean;
  sendLabel: string;
  sendingLabel: string;
  sendTooltip?: string;
  /** Stands below the button. */
  children?: ReactNode;
}

/** The user's words for the agent, and the button that hands everything over. */
export function NoteForm(props: NoteFormProps) {
  const { tab, label, placeholder, rows, canSend, sendLabel, sendingLabel, sendTooltip, children } = props;
  const { userNote } = useAtomValue(tab.draftAtom);
  const { isSending } = useAtomValue(tab.viewAtom);
  const sendOnChord = (event: KeyboardEvent) => {
    // Plain Enter stays a line break; only Ctrl or Cmd with Enter sends. While an input method is
    // composing, Enter confirms the word and must not send a half-written note.
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey) || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void tab.send();
  };
  return (
    <>
      <TextArea
        ref={tab.note}
        className="inspect-note"
        {...{ label, placeholder, rows }}
        value={userNote}
        onChange={(text) => tab.edit({ userNote: text })}
        onKeyDown={sendOnChord}
      />
      <div className="inspect-send">
        <Button
          look="primary"
          icon={<Send />}
          busy={isSending}
          disabled={!canSend}
          tooltip={sendTooltip}
          onClick={() => tab.send()}
        >
          {isSending ? sendingLabel : sendLabel}
        </Button>
        {children}
      </div>
    </>
  );
}
