/*
 * Shows one suggested action from a run's chat as a card, with an editable text and two buttons
 * while it can still be decided, and a plain quote afterwards. The card holds no state of its own:
 * edits and the id being decided are read per run from chatInputsAtom. Typing goes back there
 * through changeInput, and both buttons go through decideProposal, whose outcome returns as a
 * changed proposal or input.
 */
import { useAtomValue } from 'jotai';
import { Check, CircleCheck, OctagonX } from 'lucide-react';
import type { GoalChatProposal } from '../../../shared/autopilot/chat';
import { type GoalRun, MAX_GOAL_CHARS } from '../../../shared/autopilot/goalRuns';
import { ANSWER_MAX_CHARS } from '../../../shared/autopilot/limits';
import { t } from '../../../shared/language';
import { Button, classNames, Tag, TextArea } from '../../../ui';
import { AgentTag, factsOf, nameOf, type WordFacts } from '../marks';
import { useAutopilot } from '../state/context';
import { changeInput, chatInputsAtom, decideProposal, UNTOUCHED } from './chat';

/**
 * Keyed by every kind in the shared type, so a kind added there fails to compile here until it has
 * a label.
 */
const ACTION_KIND_LABEL_KEY: Record<GoalChatProposal['kind'], string> = {
  steer_agent: 'autopilot.chat.kindSteer',
  update_goal: 'autopilot.chat.kindUpdateGoal',
  resume_goal: 'autopilot.chat.kindResume',
  stop_goal: 'autopilot.chat.kindStop',
};

const STATUSES: Record<GoalChatProposal['status'], WordFacts> = {
  pending: { labelKey: 'autopilot.chat.statusPending', tone: 'ask' },
  executed: { labelKey: 'autopilot.chat.statusExecuted', tone: 'ok', icon: <CircleCheck /> },
  cancelled: { labelKey: 'autopilot.chat.statusCancelled', tone: 'idle' },
  failed: { labelKey: 'autopilot.chat.statusFailed', tone: 'err', icon: <OctagonX /> },
};

interface ProposalProps {
  run: GoalRun;
  messageId: string;
  proposal: GoalChatProposal;
}

/** What the model suggests doing; it is done only when the user confirms it. */
export function Proposal({ run, messageId, proposal }: ProposalProps) {
  const { id, kind, status, sessionTitle, title, reason, resultNote } = proposal;
  const window = useAutopilot();
  // A run whose chat has not been touched has no entry yet, hence the fallback.
  const { edits, decidingId } = useAtomValue(chatInputsAtom)[run.id] ?? UNTOUCHED;
  const mark = factsOf(STATUSES, status);
  // A proposal left pending by a run that is no longer running keeps its pending tag but gets
  // neither field nor buttons.
  const isPending = status === 'pending' && run.status === 'running';
  const isDeciding = decidingId === id;
  const hasText = kind !== 'stop_goal';
  // The user's edit counts only while the proposal is pending. With ?? an edit emptied to '' stays
  // empty instead of bringing the suggested text back.
  const text = (isPending ? edits[id] : undefined) ?? proposal.text ?? '';
  // The edited text travels only with a confirmation of a kind that has one, and also when it was
  // left unchanged. In the other cases the spread adds nothing, so the key is absent rather than
  // undefined.
  const decide = (decision: 'confirm' | 'cancel') =>
    decideProposal(window, {
      goalRunId: run.id,
      messageId,
      proposalId: id,
      decision,
      ...(hasText && decision === 'confirm' && { editedText: text }),
    });
  return (
    <article
      className={classNames('proposal', isPending && 'proposal--pending')}
      data-testid={`autopilot-chat-proposal-${kind}`}
    >
      <header className="autopilot-line">
        <h5>{nameOf(ACTION_KIND_LABEL_KEY, kind)}</h5>
        <Tag
          tone={mark.tone}
          icon={mark.icon}
          className="autopilot-end"
          data-testid={`autopilot-chat-proposal-status-${id}`}
        >
          {mark.name}
        </Tag>
      </header>
      <AgentTag title={sessionTitle} />
      <b>{title}</b>
      <p className="autopilot-note">{reason}</p>
      {hasText && isPending && (
        <TextArea
          aria-label={title}
          data-testid={`autopilot-chat-proposal-input-${kind}`}
          maxLength={kind === 'steer_agent' ? ANSWER_MAX_CHARS : MAX_GOAL_CHARS}
          value={text}
          disabled={isDeciding}
          onChange={(typed) => changeInput(window.store, run.id, { edits: { ...edits, [id]: typed } })}
        />
      )}
      {hasText && !isPending && text && <pre className="autopilot-quote">{text}</pre>}
      {resultNote && <p className="autopilot-note">{resultNote}</p>}
      {isPending && (
        <div className="autopilot-line">
          <Button
            look="answer"
            icon={<Check />}
            data-testid={`autopilot-chat-confirm-${kind}`}
            busy={isDeciding}
            onClick={() => decide('confirm')}
          >
            {t(isDeciding ? 'autopilot.chat.executing' : 'autopilot.chat.confirm')}
          </Button>
          <Button
            data-testid={`autopilot-chat-cancel-${kind}`}
            disabled={isDeciding}
            onClick={() => decide('cancel')}
          >
            {t('autopilot.chat.cancel')}
          </Button>
        </div>
      )}
    </article>
  );
}
