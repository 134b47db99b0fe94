/*
 * Shows the conversation as a scrolling list: first what the caller puts in, then the messages,
 * the running turn and a button for the step the guide waits for. The atoms of the chat drive it,
 * and each change of them scrolls the list. It also exports the clock of the running turn, which
 * the panel's header shows too.
 */
import { useAtomValue } from 'jotai';
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { t } from '../../../shared/language';
import { Button } from '../../../ui';
import { PelmIcon } from '../../identity';
import { PelmMascotAnimated } from '../../identity/mascot/PelmMascotAnimated';
import { ChatMessage } from './ChatMessage';
import { awaitedStepAtom, messagesAtom, type RunningTurn, turnAtom } from './cells';

interface FeedProps {
  onStepDone: (componentId: string) => void;
  onEdit: (text: string) => void;
  /** Stands before the messages. */
  children: ReactNode;
}

export function Feed({ onStepDone, onEdit, children }: FeedProps) {
  const messages = useAtomValue(messagesAtom);
  const turn = useAtomValue(turnAtom);
  const awaitedStep = useAtomValue(awaitedStepAtom);
  const feed = useRef<HTMLDivElement>(null);
  useKeptAtEnd(feed, messages.length > 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what makes the feed longer
  useLayoutEffect(() => {
    // An empty chat stays at the top, so that its welcome is read from the beginning.
    feed.current?.scrollTo({ top: messages.length > 0 ? feed.current.scrollHeight : 0 });
  }, [messages, turn, awaitedStep]);
  return (
    <div ref={feed} role="log" className="guide-feed" data-testid="guide-chat-feed">
      {children}
      {messages.map((message) => (
        <ChatMessage key={message.id} message={message} disabled={turn !== null} onEdit={onEdit} />
      ))}
      {turn && <Running turn={turn} />}
      {awaitedStep && (
        <Button
          look="primary"
          className="guide-feed-next"
          icon={<PelmIcon name="pelm-success" />}
          data-testid="guide-chat-done-next"
          onClick={() => onStepDone(awaitedStep)}
        >
          {t('guides.chat.doneNext')}
        </Button>
      )}
    </div>
  );
}

/** The feed gets lower when a dialog closes or the composer grows; whoever was at its end stays there. */
function useKeptAtEnd(feed: RefObject<HTMLElement | null>, hasMessages: boolean): void {
  useEffect(() => {
    const list = feed.current;
    if (!list || !hasMessages) return;
    // The height before the next resize, needed to tell where the user was.
    let height = list.clientHeight;
    const observer = new ResizeObserver(() => {
      // Tests the end with the old height. At 600 of 1000 with a height of 400 the user was at the
      // end, so after shrinking to 300 the list moves on to 700. Two pixels allow for rounding.
      if (list.scrollTop + height >= list.scrollHeight - 2) list.scrollTop = list.scrollHeight;
      height = list.clientHeight;
    });
    observer.observe(list);
    return () => observer.disconnect();
  }, [feed, hasMessages]);
}

/**
 * Shows the latest activity, or a general text until there is one.
 */
function Running({ turn }: { turn: RunningTurn }) {
  return (
    <div className="guide-reply guide-reply--running" data-testid="guide-chat-running">
      <PelmMascotAnimated state="thinking" size={30} />
      <header>
        <b>{t('guides.chat.title')}</b>
        <Elapsed />
      </header>
      <p data-testid="guide-chat-activity">{turn.activities.at(-1) ?? t('guides.chat.thinking')}</p>
    </div>
  );
}

/** How long the running question has taken so far. */
export function Elapsed() {
  const startedAt = useAtomValue(turnAtom)?.startedAt;
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // The timer runs only during a turn and starts anew with the next one.
    if (startedAt === undefined) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [startedAt]);
  if (startedAt === undefined) return null;
  return (
    // A screen reader would read out every second.
    <span aria-hidden="true" className="guide-chat-note">
      {formatElapsed(now - startedAt)}
    </span>
  );
}

function formatElapsed(ms: number): string {
  // The clock's last tick can be older than the start of a new turn, which would give a negative
  // time. 125400 ms become 125 seconds, shown as 2:05.
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
