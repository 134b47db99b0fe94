/*
 * Shows one open decision as a card: a permission gets buttons to approve or deny, anything else a
 * field for a reply. The typed text, the busy state and the feedback come from cardInputsAtom, not
 * from the component, and are looked up by place and decision id. All answers leave through
 * answerEscalation, while typing goes through changeCard. Approve and deny also rest while the
 * card has just been asked or moved; the reply field and its button only wait for a running
 * answer.
 */
import { useAtomValue } from 'jotai';
import { Check, Send, Shield, SquareTerminal, X } from 'lucide-react';
import { useRef } from 'react';
import type { DecisionAction, UserDecision } from '../../../shared/autopilot/decisions';
import { ANSWER_MAX_CHARS } from '../../../shared/autopilot/limits';
import { t } from '../../../shared/language';
import {
  AutopilotGoalBadge,
  Button,
  Excerpt,
  goalColorVariables,
  Message,
  TextField,
  tooltip,
} from '../../../ui';
import { useFocusBack } from '../../frame/focus';
import { useJustAsked } from '../../frame/useJustAsked';
import { useJustMoved } from '../../frame/useJustMoved';
import { useAutopilot } from '../state/context';
import { answerEscalation, type CardPlace, cardInputsAtom, changeCard, inputOf } from './answers';

interface DecisionCardProps {
  decision: UserDecision;
  /**
   * Forms the card's key together with the decision's id, so it must be the same for reading the
   * input and for changing it.
   */
  place: CardPlace;
  onOpenTerminal: (sessionId: string) => void;
}

/** A permission or a question of an agent that the Autopilot has left to the user. */
export function AutopilotDecisionCard({ decision, place, onOpenTerminal }: DecisionCardProps) {
  const { id, kind, goalTag, goalColorKey, promptQuestion, promptExcerpt, autopilotReason } = decision;
  const window = useAutopilot();
  const card = { place, decisionId: id };
  // Since the text lives in the store, it does not depend on this component staying mounted.
  const { text, isBusy, feedback } = inputOf(useAtomValue(cardInputsAtom), card);
  // Approve, deny and reply differ only in the action; the reply's text is not passed along, as it
  // is already in the card's stored input.
  const resolve = (action: DecisionAction) => answerEscalation(window, card, action);
  const element = useRef<HTMLElement>(null);
  // createdAt is a date string, and the hook is given milliseconds.
  const isJustAsked = useJustAsked(Date.parse(decision.createdAt));
  // useJustMoved has to stay leftmost: behind another operand of || it would be skipped whenever
  // that one is true, and React needs the same hooks in each render. The result disables approve
  // and deny, so a click meant for whatever stood there a moment ago does not answer a permission.
  const isResting = useJustMoved(element) || isJustAsked || isBusy;
  useFocusBack(isResting);
  return (
    <article
      ref={element}
      className="decision"
      style={goalColorKey ? goalColorVariables(goalColorKey) : undefined}
      data-testid={`autopilot-decision-${id}`}
      data-decision-kind={kind}
    >
      <header className="autopilot-line">
        <h4>
          <Shield />
          {t(kind === 'permission' ? 'autopilot.decision.kindPermission' : 'autopilot.decision.kindQuestion')}
        </h4>
        {goalTag && <AutopilotGoalBadge tag={goalTag} colorKey={goalColorKey ?? ''} />}
        <div className="autopilot-line autopilot-line--single decision-agent">
          <b className="autopilot-name" {...tooltip(decision.sessionTitle)}>
            {decision.sessionTitle}
          </b>
          <Button
            look="plain"
            size="small"
            icon={<SquareTerminal />}
            tooltip={t('autopilot.decision.openTerminal')}
            onClick={() => onOpenTerminal(decision.sessionId)}
          >
            {t('autopilot.decision.openTerminal')}
          </Button>
        </div>
      </header>
      {promptQuestion && <p>{promptQuestion}</p>}
      {autopilotReason && <p className="autopilot-note">{autopilotReason}</p>}
      {promptExcerpt && promptExcerpt !== promptQuestion && (
        <Excerpt atEnd={kind !== 'permission'}>{promptExcerpt}</Excerpt>
      )}
      {kind === 'permission' ? (
        <div className="autopilot-line">
          <Button
            look="answer"
            icon={<Check />}
            data-testid={`decision-approve-${id}`}
            disabled={isResting}
            onClick={() => resolve('approve')}
          >
            {t('autopilot.decision.approveOnce')}
          </Button>
          <Button
            icon={<X />}
            data-testid={`decision-deny-${id}`}
            disabled={isResting}
            onClick={() => resolve('deny')}
          >
            {t('autopilot.decision.deny')}
          </Button>
        </div>
      ) : (
        <form
          className="autopilot-line"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            // Enter in the field and the send button both arrive here. With blank text the button
            // is disabled, and browsers then don't submit on Enter either, so an empty reply is
            // not sent.
            void resolve('reply');
          }}
        >
          <TextField
            aria-label={t('autopilot.decision.replyPlaceholder')}
            placeholder={t('autopilot.decision.replyPlaceholder')}
            data-testid={`decision-reply-input-${id}`}
            maxLength={ANSWER_MAX_CHARS}
            value={text}
            disabled={isBusy}
            onChange={(typed) => changeCard(window.store, card, { text: typed })}
          />
          <Button
            type="submit"
            look="answer"
            icon={<Send />}
            data-testid={`decision-reply-send-${id}`}
            disabled={isBusy || !text.trim()}
          >
            {t('autopilot.decision.sendReply')}
          </Button>
        </form>
      )}
      {feedback && <Message tone="err">{feedback}</Message>}
    </article>
  );
}
