/*
 * Draws one message of the chat, by its role. A question is plain text with its actions. The other
 * roles share one layout with a glyph and title, and, where the message has them, a note on the
 * model, the steps taken and a notice that the reply is limited. Copying and editing work on the
 * raw text, not on what is drawn.
 */
import { Check, Copy, Pencil } from 'lucide-react';
import { t } from '../../../shared/language';
import { Disclosure, IconButton, tooltip, useCopy } from '../../../ui';
import { PelmIcon, type PelmIconName } from '../../identity';
import { GuideMarkdownText } from '../../markdown/GuideMarkdownText';
import type { GuideChatMessage } from './cells';
import './ChatMessage.css';

interface ChatMessageProps {
  message: GuideChatMessage;
  /** Holds for copying and editing. */
  disabled: boolean;
  /**
   * Gets the text of the message, which the caller puts into the composer.
   */
  onEdit: (text: string) => void;
}

export function ChatMessage(props: ChatMessageProps) {
  const { role, text, meta, limited, activities = [] } = props.message;
  if (role === 'user') {
    return (
      <article className="guide-question" data-testid="guide-chat-msg-user">
        <p>{text}</p>
        <MessageQuickActions {...props} />
      </article>
    );
  }
  // Only an assistant's text is read as Markdown; errors and notices appear as they are. A notice
  // cannot be copied or edited.
  return (
    <article className={`guide-reply guide-reply--${role}`} data-testid={`guide-chat-msg-${role}`}>
      <PelmIcon name={glyphOf(props.message)} />
      <header>
        <b>{t('guides.chat.title')}</b>
        {meta && (
          <span className="guide-chat-note" {...tooltip(meta)}>
            {meta}
          </span>
        )}
      </header>
      {activities.length > 0 && <Steps activities={activities} />}
      {limited && (
        <p className="guide-reply-limited" data-testid="guide-chat-limited">
          {t('guides.chat.limited')}
        </p>
      )}
      {role === 'assistant' ? <GuideMarkdownText text={text} /> : <p className="guide-reply-text">{text}</p>}
      {role !== 'notice' && <MessageQuickActions {...props} />}
    </article>
  );
}

function glyphOf({ role, limited }: GuideChatMessage): PelmIconName {
  // Comes first, so a limited reply from the assistant shows the alert and not the mascot.
  if (role === 'error' || limited) return 'pelm-alert';
  return role === 'notice' ? 'pelm-sleep' : 'pelm-mascot';
}

function Steps({ activities }: { activities: readonly string[] }) {
  // Names the count and the latest step, as the list runs oldest first: with two activities it
  // shows 2 and the second. The caller makes sure that there is at least one.
  const summary = `${t('guides.chat.stepsSummary', { count: activities.length })} · ${activities.at(-1)}`;
  return (
    <Disclosure className="guide-reply-steps" title={<span className="guide-chat-note">{summary}</span>}>
      <ol>
        {activities.map((activity, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a step may be taken twice
          <li key={place}>{activity}</li>
        ))}
      </ol>
    </Disclosure>
  );
}

function MessageQuickActions({ message: { text }, disabled, onEdit }: ChatMessageProps) {
  // While the copy counts as fresh, the button changes its label and icon.
  const { isCopied, copy } = useCopy(text);
  return (
    <div className="guide-message-actions">
      <IconButton
        label={t(isCopied ? 'guides.chat.copiedMessage' : 'guides.chat.copyMessage')}
        icon={isCopied ? <Check /> : <Copy />}
        disabled={disabled}
        onClick={copy}
      />
      <IconButton
        label={t('guides.chat.editInComposer')}
        icon={<Pencil />}
        disabled={disabled}
        onClick={() => onEdit(text)}
      />
    </div>
  );
}
