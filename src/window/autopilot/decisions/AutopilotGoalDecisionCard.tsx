/*
 * Draws one decision that holds up a run and turns a button or the Enter key into an answer. The
 * kind of the decision picks the buttons and the text field from KINDS, and ACTIONS gives each
 * button its label and icon. The typed text, the busy mark and the refusal live in the shared
 * cardInputsAtom instead of the component, so they survive an unmount. Answers go through
 * answerGoalDecision, which writes its outcome back to that atom and so redraws the card.
 */
import { useAtomValue } from 'jotai';
import { Shield } from 'lucide-react';
import { useRef } from 'react';
import type { GoalDecision, GoalDecisionAction } from '../../../shared/autopilot/decisions';
import { ANSWER_MAX_CHARS } from '../../../shared/autopilot/limits';
import type { DoneWhenCriterion } from '../../../shared/autopilot/plans';
import { t } from '../../../shared/language';
import {
  AutopilotGoalBadge,
  Button,
  type ButtonLook,
  Excerpt,
  goalColorVariables,
  Message,
  Tag,
  TextField,
} from '../../../ui';
import { useFocusBack } from '../../frame/focus';
import { useJustAsked } from '../../frame/useJustAsked';
import { useJustMoved } from '../../frame/useJustMoved';
import { GateResults } from '../marks';
import { useAutopilot } from '../state/context';
import {
  answerGoalDecision,
  type CardPlace,
  cardInputsAtom,
  changeCard,
  inputOf,
  lacksNote,
} from './answers';
import { ACTIONS, KINDS } from './goalActions';

/**
 * Counted from the end of the output: of 1000 characters the last 600 are shown, and a shorter
 * text is shown whole.
 */
const FAILURE_EXCERPT_CHARS = 600;

/**
 * Has no key for deterministic, so SignOff must look it up only for the other verifications.
 */
const HUMAN_CHECKS = { human_visual: 'VISUAL CHECK', hardware: 'HARDWARE', human_review: 'HUMAN REVIEW' };

/** What a run with a plan cannot go on without: what happened, the evidence, and the answers that fit. */
export function AutopilotGoalDecisionCard({ decision, place }: { decision: GoalDecision; place: CardPlace }) {
  const { id, kind } = decision;
  const { primary, withNote } = KINDS[kind];
  const window = useAutopilot();
  // A new object on each render does no harm, since the input is found by place and id and not by
  // identity.
  const card = { place, decisionId: id };
  const { text, isBusy, feedback } = inputOf(useAtomValue(cardInputsAtom), card);
  const element = useRef<HTMLElement>(null);
  const isJustAsked = useJustAsked(Date.parse(decision.createdAt));
  // Any one of the three disables the buttons. The text field looks at isBusy alone, so typing can
  // go on while a card that is new or has moved still rests.
  const isResting = useJustMoved(element) || isJustAsked || isBusy;
  useFocusBack(isResting);
  const field = useRef<HTMLInputElement>(null);
  // On a checkpoint the text can go out with either answer, on the other kinds with a field only
  // with the note action, hence two wordings.
  const placeholder = t(
    kind === 'checkpoint'
      ? 'autopilot.advanced.decision.notePlaceholder'
      : 'autopilot.advanced.decision.steerPlaceholder',
  );

  const resolve = (action: GoalDecisionAction) => {
    // Only moves the cursor to the field that has to be filled. answerGoalDecision makes the same
    // check again, sends nothing and sets the hint.
    if (lacksNote(window.store, card, action)) field.current?.focus();
    void answerGoalDecision(window, card, action);
  };
  const button = (action: GoalDecisionAction, look?: ButtonLook) => {
    // Icon and testId may be undefined: stop_goal has no icon, and continue has no test id.
    const { labelKey, testId, Icon } = ACTIONS[action];
    return (
      <Button
        look={look}
        icon={Icon && <Icon />}
        data-testid={testId}
        disabled={isResting}
        onClick={() => resolve(action)}
      >
        {t(labelKey)}
      </Button>
    );
  };

  return (
    <article
      ref={element}
      className="decision"
      style={goalColorVariables(decision.goalColorKey)}
      data-testid={`autopilot-goal-decision-${id}`}
      data-decision-kind={kind}
    >
      <Head decision={decision} />
      <p className="autopilot-prose">{decision.summary}</p>
      <Evidence decision={decision} />
      <div className="autopilot-line">
        {withNote && (
          <TextField
            ref={field}
            aria-label={placeholder}
            placeholder={placeholder}
            maxLength={ANSWER_MAX_CHARS}
            value={text}
            disabled={isBusy}
            onChange={(typed) => changeCard(window.store, card, { text: typed, feedback: '' })}
            onKeyDown={(event) => {
              // An Enter that confirms an input method's composition belongs to the text and must
              // not send it.
              if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
              event.preventDefault();
              // Enter stands for the note action, not the primary one: on a checkpoint it steers,
              // though continue would take the text too.
              resolve(withNote);
            }}
          />
        )}
        {button(primary, 'answer')}
        {withNote && button(withNote)}
        {button('stop_goal', 'danger')}
      </div>
      {feedback && <Message tone="err">{feedback}</Message>}
    </article>
  );
}

/**
 * With tag G2, plan version 2 and fingerprint 7c1e09af00 the line reads "G2 · v2" and
 * "snap:7c1e09af". Without a completion tier neither of the two tier tags appears.
 */
function Head({ decision }: { decision: GoalDecision }) {
  const { kind, goalTag, goalColorKey, planVersion, snapshotFingerprint, completionTier } = decision;
  return (
    <header className="autopilot-line">
      <h4>
        <Shield />
        {t(KINDS[kind].titleKey)}
      </h4>
      <AutopilotGoalBadge tag={`${goalTag} · v${planVersion}`} colorKey={goalColorKey} />
      {snapshotFingerprint && (
        <Tag className="autopilot-hash">{`snap:${snapshotFingerprint.slice(0, 8)}`}</Tag>
      )}
      {completionTier === 'sandbox_verified' && <Tag tone="ok">OS SANDBOX · VERIFIED</Tag>}
      {completionTier === 'host_checked' && <Tag tone="ask">HOST-CHECKED · UNSANDBOXED</Tag>}
    </header>
  );
}

function Evidence({ decision }: { decision: GoalDecision }) {
  const {
    kind,
    changedVerificationDiff,
    sandboxFailureDetail,
    diffStat,
    gateResults = [],
    doneWhen = [],
  } = decision;
  // A failed gate with blank output is passed over, so that it does not hide a later one that says
  // something. Trimming comes before the cut, so blank lines at the end do not use up the excerpt.
  const failure = gateResults.find((gate) => !gate.passed && gate.outputExcerpt.trim())?.outputExcerpt.trim();
  return (
    <>
      {changedVerificationDiff && <Excerpt>{changedVerificationDiff}</Excerpt>}
      {sandboxFailureDetail && <Excerpt>{sandboxFailureDetail}</Excerpt>}
      {diffStat && <Excerpt>{diffStat}</Excerpt>}
      <GateResults results={gateResults} withExit />
      {kind === 'human_acceptance' && doneWhen.length > 0 && (
        <div className="decision-criteria" data-testid="goal-decision-signoff-criteria">
          <b>{t('autopilot.advanced.decision.signOffCriteriaHeading')}</b>
          {doneWhen.map((criterion) => (
            <SignOff key={criterion.id} criterion={criterion} />
          ))}
        </div>
      )}
      {failure && !sandboxFailureDetail && <Excerpt>{failure.slice(-FAILURE_EXCERPT_CHARS)}</Excerpt>}
    </>
  );
}

/**
 * The tag's text and tone are chosen apart. A deterministic criterion reads VERIFIED or GATE, in
 * the ok tone unless its status is needs_human; a hardware one reads HARDWARE in the ask tone
 * whatever its status.
 */
function SignOff({ criterion: { verification, status, text } }: { criterion: DoneWhenCriterion }) {
  const byGate = verification === 'deterministic';
  const ofGate = status === 'verified' ? 'VERIFIED' : 'GATE';
  return (
    <p>
      <Tag tone={byGate && status !== 'needs_human' ? 'ok' : 'ask'}>
        {byGate ? ofGate : HUMAN_CHECKS[verification]}
      </Tag>{' '}
      {text}
    </p>
  );
}
