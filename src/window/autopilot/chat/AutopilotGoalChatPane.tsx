/*
 * Shows the chat about one goal run: a header, the messages and a form for the next question.
 * Draft, sending flag and error are kept in chatInputsAtom under the run's id, so the parts read
 * the same entry without passing it along, while the messages come with the run. Prompt buttons
 * and the form both lead to sendChat; during sending they are locked and the send button gives way
 * to one that stops. Whether the run's status is "running" decides the wording, the prompts and
 * where a follow-up goal is offered.
 */
import { useAtomValue, useSetAtom } from 'jotai';
import { Bot, CornerUpLeft, Eraser, Wrench, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { type GoalChatMessage, MAX_GOAL_CHAT_CHARS } from '../../../shared/autopilot/chat';
import { say, t } from '../../../shared/language';
import {
  AutopilotGoalBadge,
  Button,
  classNames,
  IconButton,
  Message,
  Tag,
  TextArea,
  Working,
} from '../../../ui';
import { useFocusBack } from '../../frame/focus';
import { GuideMarkdownText, MarkedLines } from '../../markdown/GuideMarkdownText';
import { handleStartFollowUpGoal } from '../composer/actions';
import type { RunProps } from '../runs/runMarks';
import { useAutopilot } from '../state/context';
import { chatOpenAtom, reviewerAtom } from '../state/dialog';
import { handleStopAutopilotGoalChat } from '../state/requests';
import { formatTime } from '../times';
import './AutopilotGoalChatPane.css';
import { changeInput, chatInputsAtom, clearChat, sendChat, UNTOUCHED } from './chat';
import { Proposal } from './Proposal';

/**
 * Endings of translation keys: "quickStatus" becomes "autopilot.chat.quickStatus" in QuickPrompts.
 * The full keys are put together at run time, so a search for one of them does not lead here.
 */
const QUICK_PROMPTS = {
  live: ['quickStatus', 'quickWhyStopped', 'quickNextStep'],
  ended: ['quickSummary', 'quickWhyStopped', 'quickDraftFollowUp'],
};

/**
 * A run without an entry gets UNTOUCHED, the same object for all such runs, so the result must not
 * be changed in place; edits go through changeInput.
 */
const useInput = (runId: string) => useAtomValue(chatInputsAtom)[runId] ?? UNTOUCHED;

/** Questions about one run; while it runs, also the way to steer it. */
export function AutopilotGoalChatPane({ run }: RunProps) {
  // This is the Autopilot's window from context, and it hides the browser's global of the same
  // name within the function.
  const window = useAutopilot();
  const { error } = useInput(run.id);
  const setOpen = useSetAtom(chatOpenAtom);
  // Every status but "running" counts as ended. The notice and the follow-up button then appear,
  // while the form for questions stays.
  const isLive = run.status === 'running';
  // Messages is keyed by run, so another run gets a fresh list that scrolls to its end on
  // mounting, even if both runs have equally many messages. Draft needs no key for its text, which
  // is looked up by the run's id.
  return (
    <aside className="chat" aria-label={t('autopilot.chat.title')} data-testid="autopilot-goal-chat-pane">
      <header className="autopilot-bar">
        <h3 className="autopilot-heading">
          <Bot />
          {t('autopilot.chat.title')}
        </h3>
        <AutopilotGoalBadge tag={run.tag} colorKey={run.colorKey} />
        <Tag tone={isLive ? 'run' : 'idle'} data-testid="autopilot-goal-chat-mode">
          {t(isLive ? 'autopilot.chat.liveBadge' : 'autopilot.chat.readOnlyBadge')}
        </Tag>
        <span className="autopilot-grow" />
        {Boolean(run.chatMessages?.length) && (
          <IconButton
            label={t('autopilot.chat.clear')}
            icon={<Eraser />}
            data-testid="autopilot-goal-chat-clear"
            onClick={() => clearChat(window, run.id)}
          />
        )}
        <IconButton
          label={say('Close')}
          icon={<X />}
          data-testid="autopilot-goal-chat-close"
          onClick={() => setOpen(false)}
        />
      </header>
      {!isLive && (
        <div className="chat-ended autopilot-line">
          <p className="autopilot-note">{t('autopilot.chat.readOnlyNotice')}</p>
          <Button
            size="small"
            data-testid="autopilot-chat-followup-goal-btn"
            onClick={() => handleStartFollowUpGoal(window, run)}
          >
            {t('autopilot.reports.startFollowUpGoal')}
          </Button>
        </div>
      )}
      <Messages key={run.id} run={run} />
      {error && <Message tone="err">{error}</Message>}
      <Draft run={run} />
    </aside>
  );
}

function Messages({ run }: RunProps) {
  const { isSending } = useInput(run.id);
  const messages = run.chatMessages ?? [];
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what makes the list longer
  useEffect(() => {
    // Jumps to the newest entry. The sending flag counts as well as the number of messages,
    // because the line shown while waiting adds height too. A message that changes its text
    // without changing the count does not move the list.
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [messages.length, isSending]);
  return (
    <div ref={list} className="chat-messages" data-testid="autopilot-goal-chat-messages">
      {messages.length === 0 && <QuickPrompts run={run} />}
      {messages.map((message) => (
        <ChatMessage key={message.id} run={run} message={message} />
      ))}
      {isSending && <Working>{t('autopilot.chat.thinking')}</Working>}
    </div>
  );
}

function QuickPrompts({ run }: RunProps) {
  const window = useAutopilot();
  const { isSending } = useInput(run.id);
  const { isReady } = useAtomValue(reviewerAtom);
  const isLive = run.status === 'running';
  // The translated text is the label, the React key and the message that is sent, so the question
  // goes out in the user's language, and two prompts of one set must not translate to the same
  // words.
  const prompts = QUICK_PROMPTS[isLive ? 'live' : 'ended'].map((name) => t(`autopilot.chat.${name}`));
  return (
    <div className="chat-start">
      <p className="autopilot-note">
        {t(isLive ? 'autopilot.chat.emptyRunning' : 'autopilot.chat.emptyFinished')}
      </p>
      {prompts.map((prompt) => (
        <Button
          key={prompt}
          size="small"
          disabled={!isReady || isSending}
          onClick={() => sendChat(window, run.id, prompt)}
        >
          {prompt}
        </Button>
      ))}
    </div>
  );
}

function ChatMessage({ run, message }: RunProps & { message: GoalChatMessage }) {
  // A message may come without activities or proposals; the defaults then leave those blocks out.
  // They stand in for undefined, not for null.
  const { id, role, at, text, activities = [], proposals = [] } = message;
  const window = useAutopilot();
  // Decides how the text is rendered and whether it can become a goal. The follow-up button needs
  // a message that is not the user's, a run that has ended and text beyond white space. It passes
  // that text along, which the button in the pane's notice does not.
  const isOwn = role === 'user';
  return (
    <div
      className={classNames('chat-message', isOwn && 'chat-message--own')}
      data-testid={`autopilot-chat-msg-${role}`}
    >
      <p className="autopilot-note">
        <b>{t(isOwn ? 'autopilot.chat.roleUser' : 'autopilot.chat.title')}</b> {formatTime(at)}
      </p>
      {activities.length > 0 && (
        <div className="autopilot-line">
          {activities.map((activity, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a tool may be used twice
            <Tag key={place} icon={<Wrench />}>
              {activity}
            </Tag>
          ))}
        </div>
      )}
      {isOwn ? <MarkedLines text={text} /> : <GuideMarkdownText text={text} />}
      {!isOwn && run.status !== 'running' && text.trim() && (
        <Button
          look="plain"
          size="small"
          icon={<CornerUpLeft />}
          onClick={() => handleStartFollowUpGoal(window, run, text)}
        >
          {t('autopilot.chat.useAsFollowUp')}
        </Button>
      )}
      {proposals.map((proposal) => (
        <Proposal key={proposal.id} run={run} messageId={id} proposal={proposal} />
      ))}
    </div>
  );
}

function Draft({ run }: RunProps) {
  const window = useAutopilot();
  const { draft, isSending } = useInput(run.id);
  const { isReady } = useAtomValue(reviewerAtom);
  const field = useRef<HTMLTextAreaElement>(null);
  const placeholder = t(
    run.status === 'running' ? 'autopilot.chat.placeholderRunning' : 'autopilot.chat.placeholderFinished',
  );
  // Serves both the form's submit and the Enter key, so the event type asks for no more than
  // preventDefault. That call stops the browser from submitting the form itself, or from adding a
  // line break to the field. No text is passed, unlike in QuickPrompts: the draft is already
  // stored under the run's id.
  const send = (event: { preventDefault(): void }) => {
    event.preventDefault();
    void sendChat(window, run.id);
  };
  // The field is disabled during sending and cannot hold the keyboard focus then, so the hook gets
  // both the flag and the field.
  useFocusBack(isSending, field);
  // The stop and send buttons have different keys, so React swaps the elements. With one reused
  // element, a focused send button would turn into stop and keep the focus.
  return (
    <form className="chat-draft" onSubmit={send}>
      <TextArea
        ref={field}
        rows={2}
        className="autopilot-grow"
        aria-label={placeholder}
        placeholder={placeholder}
        data-testid="autopilot-goal-chat-input"
        maxLength={MAX_GOAL_CHAT_CHARS}
        value={draft}
        disabled={!isReady || isSending}
        onChange={(typed) => changeInput(window.store, run.id, { draft: typed })}
        onKeyDown={(event) => {
          // Shift+Enter stays a line break. While an input method is composing, as when typing
          // Japanese, Enter confirms the word and must not send the draft.
          if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) send(event);
        }}
      />
      {isSending ? (
        <Button
          key="stop"
          data-testid="autopilot-goal-chat-stop"
          onClick={() => handleStopAutopilotGoalChat(window, run.id)}
        >
          {t('autopilot.chat.stop')}
        </Button>
      ) : (
        <Button
          key="send"
          type="submit"
          data-testid="autopilot-goal-chat-send"
          disabled={!isReady || !draft.trim()}
        >
          {t('autopilot.chat.send')}
        </Button>
      )}
    </form>
  );
}
