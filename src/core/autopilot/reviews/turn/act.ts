/*
 * Carries out the verdict reached on an agent's turn: the agent is settled, made to wait for a
 * peer, given an answer, or left to the user. actOnVerdict stores the work summary first and then
 * branches. An answer goes through admitAnswer, whose rules can still turn it into a user decision
 * before deliverAnswer runs. Wait flags and repetition counts live in review.s, and follow-up work
 * is merely flagged in review.afterLock instead of being done on the spot.
 */
import { answersTooSimilar, sanitizeAnswer, truncateText } from '../../../models/answers/text';
import { askAgent } from '../../asking/askAgent';
import { activeClarificationForTarget } from '../../context/clarifications';
import { setWorkSummary } from '../../context/sharedContext';
import type { Verdict } from '../../machine/events';
import type { QuestionVerdict } from '../../prompts/verdicts';
import { dialogDetail } from '../../screen/excerpts';
import { afterPrompt } from '../../screen/promptRows';
import { detectHumanRequiredQuestion, looksLikeQuestion } from '../../screen/questions';
import {
  conversationRows,
  extractAgentWords,
  extractConciseTurnReply,
  extractLatestTurnOutput,
} from '../../screen/turn';
import { createUserDecision } from '../../state/decisions';
import { MAX_WORK_SUMMARY_CHARS } from '../../state/records';
import { participantOf } from '../../state/registry';
import { defersToWorktree, isMax, steeringRev } from '../../typing/hold';
import type { ReviewEnd } from '../review';
import { deliverAnswer } from './deliverAnswer';
import { discard, logTurn, type TurnReview } from './turnReview';

/**
 * Counts repeats, not replies: the first reply is stored, the second similar one makes 1, the
 * third makes 2 and trips the rule in stagnates.
 */
const MAX_TURNS_WITHOUT_PROGRESS = 2;

type Source = 'agent_question' | 'circuit_breaker';

export function actOnVerdict(review: TurnReview, verdict: QuestionVerdict): ReviewEnd {
  const participant = participantOf(review.run, review.session.id);
  if (verdict.workSummary) {
    setWorkSummary(review.context, verdict.workSummary, 'inferred');
    if (participant) participant.lastSummary = review.context.workSummary;
  }
  review.autopilot.changed.sharedContexts();
  switch (verdict.action) {
    case 'none':
      // The reason is a fallback. A summary set just above, or one left from before, is kept,
      // because ||= writes only over an empty value.
      if (participant && verdict.reason)
        participant.lastSummary ||= truncateText(verdict.reason, MAX_WORK_SUMMARY_CHARS);
      return settle(review, verdict);
    case 'wait':
      return wait(review, verdict);
    case 'ask_agent':
      return askPeer(review, verdict);
    case 'ask_user': {
      // At the max level the model's own answer may replace the question to the user, provided no
      // rule reserves the question for a human. It still enters through admitAnswer, so the
      // repetition rules apply to it as well.
      const answersItself =
        isMax(review.level) && verdict.answer && !whyOnlyUserAnswers(review, verdict.question);
      if (answersItself) return admitAnswer(review, verdict);
      const question = extractConciseTurnReply(review.rows) || 'Agent asked a question';
      return leaveToUser(
        review,
        verdict,
        'agent_question',
        question,
        verdict.reason || 'Only the user can answer this',
      );
    }
    case 'answer':
      return admitAnswer(review, verdict);
  }
}

/**
 * The verdict is dispatched before isAwaited looks at the phases, so the check sees the machine as
 * this settling has left it. The steering revision moves only if some participant of the run is
 * waiting for a peer.
 */
function settle(review: TurnReview, { question, reason }: QuestionVerdict): ReviewEnd {
  review.s.waitingForPeer = false;
  logTurn(review, 'reviewed', question, reason);
  rest(review, { action: 'none' }, 'settled');
  if (isAwaited(review)) review.autopilot.bumpProjectSteeringRev(review.run);
  review.afterLock.checkCompletion = true;
  return 'decided';
}

/** Who waits for an agent that has settled has to look again. */
function isAwaited({ autopilot, run }: TurnReview): boolean {
  return run.participants.some(
    ({ sessionId }) => autopilot.fsmParticipant(sessionId)?.phase.kind === 'waiting_peer',
  );
}

/**
 * The wait is recorded before the machine hears of it, and is taken back below if it cannot stand.
 * Three outcomes follow: the wait holds, the user is asked because nobody can end it, or another
 * review is requested.
 */
function wait(review: TurnReview, { question, reason }: QuestionVerdict): ReviewEnd {
  const { autopilot, session, s } = review;
  beginPeerWait(review);
  logTurn(review, 'reviewed', question, reason || 'Waiting for peer work or clarification');
  rest(review, { action: 'wait' }, 'idle');
  // Has to be read after rest, since the dispatched verdict is what moves the phase. Without a
  // phase neither branch below applies and the wait flag stays set.
  const phase = autopilot.fsmParticipant(session.id)?.phase.kind;
  if (phase === 'waiting_peer' && waitsInVain(review)) {
    s.waitingForPeer = false;
    askUser(
      review,
      'circuit_breaker',
      question || reason,
      'Rule: waiting for other agents, but none is at work; user input is needed',
    );
  } else if (phase && phase !== 'waiting_peer') {
    // The machine has refused the wait, since nobody is left who could end it.
    s.waitingForPeer = false;
    s.allowTurnReview();
    review.afterLock.reviewAgain = true;
  }
  return 'decided';
}

/** The machine refuses such a wait only once. After that the run would stand still without a word. */
function waitsInVain({ autopilot, projectKey }: TurnReview): boolean {
  const agents = [...autopilot.sharedContexts.values()].filter(
    (context) => context.projectKey === projectKey,
  );
  // The waiting agent is in this list too and counts as resting, being in waiting_peer itself.
  // Example: A waits, B is settled, and neither has an open clarification, so the wait is in vain.
  // One open clarification aimed at B is enough to keep it alive. An agent without a phase is
  // judged by its live session, and a missing session counts as resting.
  return agents.every(({ sessionId }) => {
    const phase = autopilot.fsmParticipant(sessionId)?.phase.kind;
    const rests = phase
      ? ['settled', 'exited', 'waiting_peer'].includes(phase)
      : autopilot.liveSessions.get(sessionId)?.status() !== 'running';
    return rests && !activeClarificationForTarget(autopilot, sessionId);
  });
}

function askPeer(review: TurnReview, { targetAgentId = '', question, reason }: QuestionVerdict): ReviewEnd {
  const { autopilot, session, run } = review;
  // The question is placed before any wait state is set, so a refused request leaves no wait
  // behind that nobody would answer.
  const result = askAgent(autopilot, session.id, targetAgentId, question, reason);
  if (!result.ok) {
    logTurn(review, 'reviewed', question, result.error || 'Could not ask peer coding agent');
    return discard(review, 'failed');
  }
  beginPeerWait(review);
  logTurn(
    review,
    'reviewed',
    question,
    reason || result.note || 'Requested clarification from peer coding agent',
  );
  // A target without a live session gets no goal command, yet the wait goes ahead, since askAgent
  // has already accepted the question.
  const target = autopilot.liveSessions.get(targetAgentId);
  if (target) {
    autopilot.runs.appendGoalCommand(run, target, {
      kind: 'clarification',
      questionFromAgent: `Clarification requested by ${session.title}`,
      promptSent: question,
      delivery: 'prepared',
      reason,
      ...review.by,
    });
  }
  rest(review, { action: 'ask_agent', targetSessionId: targetAgentId }, 'idle');
  return 'decided';
}

/**
 * The revision is stored with the flag, so the wait can be told apart from steering that changes
 * later. In askPeer this runs after askAgent, and therefore records the revision as it stands once
 * the question is placed.
 */
function beginPeerWait(review: TurnReview): void {
  review.s.waitingForPeer = true;
  review.s.waitingForPeerAtRev = steeringRev(review);
}

/**
 * Machine and run record are updated together here, so a branch that ends a turn should come
 * through this function rather than set one of them alone. A review without an epoch reports 0.
 */
function rest(review: TurnReview, verdict: Verdict, state: 'settled' | 'idle'): void {
  const { autopilot, session, run, epoch = 0 } = review;
  autopilot.dispatchGoalFsm({ type: 'ReviewVerdict', sessionId: session.id, epoch, verdict });
  autopilot.runs.setParticipantState(run, session.id, state);
  review.afterLock.wakePeers = true;
}

/** The rules that take an answer away from the model. */
function admitAnswer(review: TurnReview, verdict: QuestionVerdict): ReviewEnd {
  const { s, rows } = review;
  const reply = extractConciseTurnReply(rows);
  const forHuman = whyOnlyUserAnswers(review, verdict.question);
  if (forHuman)
    return leaveToUser(review, verdict, 'agent_question', reply || 'Agent requires your input', forHuman);
  // Repeating an answer is allowed when there is something to answer. The rule trips only if the
  // verdict names no question and the screen shows none either, as with the same "continue" sent
  // twice to an agent that asked nothing.
  if (verdict.answer === s.lastAnswer && !verdict.question && !looksLikeQuestion(rows)) {
    const reason = 'Rule: reviewer repeated the same next step; user input is needed';
    return leaveToUser(review, verdict, 'circuit_breaker', 'Autopilot repeated the same instruction', reason);
  }
  // The order of the two conditions matters: stagnates changes the counter, and a periodic check
  // must not reach it, or looking twice at the same unchanged reply would count as a lack of
  // progress.
  if (review.trigger !== 'periodic_check' && stagnates(review, sanitizeAnswer(reply))) {
    const reason = 'Rule: agent repeated identical output without progress; user input is needed';
    return leaveToUser(
      review,
      verdict,
      'circuit_breaker',
      'Agent appears stuck repeating the same output',
      reason,
    );
  }
  if (defersToWorktree(review)) return discard(review);
  deliverAnswer(review, verdict);
  return 'decided';
}

/**
 * Has side effects, so call it once per turn. Replies X, X, X give counts 0, 1, 2, and the third
 * returns true; X, X, Y falls back to 0 and stores Y. A similar reply does not replace the stored
 * one, so comparison is with the first of the series. An empty reply changes nothing, and the
 * count reached so far still decides.
 */
function stagnates({ s }: TurnReview, reply: string): boolean {
  if (reply && s.lastTurnReply && answersTooSimilar(s.lastTurnReply, reply)) s.consecutiveNoProgress += 1;
  else if (reply) {
    s.consecutiveNoProgress = 0;
    s.lastTurnReply = reply;
  }
  return s.consecutiveNoProgress >= MAX_TURNS_WITHOUT_PROGRESS;
}

/**
 * The verdict's own question takes precedence over the caller's wording, which serves only when
 * the model gave none.
 */
function leaveToUser(
  review: TurnReview,
  { question }: QuestionVerdict,
  source: Source,
  otherQuestion: string,
  reason: string,
): ReviewEnd {
  logTurn(review, 'left_to_user', question, reason);
  askUser(review, source, question || otherQuestion, reason);
  return 'decided';
}

export function askUser(
  review: TurnReview,
  triggerSource: Source,
  promptQuestion: string,
  autopilotReason: string,
): void {
  const { autopilot, session, detail, screenSig } = review;
  createUserDecision(autopilot, session, {
    kind: 'question',
    triggerSource,
    promptQuestion,
    promptExcerpt: detail,
    screenSignature: screenSig,
    autopilotReason,
  });
}

/**
 * Returns the reason a human must decide, or undefined if the model may answer. With no turn
 * output, the dialog detail of the conversation rows is judged alone, and the verdict's question
 * plays no part.
 */
function whyOnlyUserAnswers({ rows, level, s, context }: TurnReview, question: string): string | undefined {
  const output = extractLatestTurnOutput(rows);
  if (output === '') return detectHumanRequiredQuestion(dialogDetail(conversationRows(rows)), level);
  // pi does not mark prompts: they would be taken for the agent's words.
  const prompts = [...context.instructions.map(({ text }) => text), s.lastAnswer];
  // Output and agent words each pass through all prompts in turn, the result of one afterPrompt
  // being the input of the next. Without this, an instruction typed earlier could trigger the
  // human-required rules as if the agent had said it.
  const [text = '', words] = [output, extractAgentWords(rows)].map((said) =>
    prompts.reduce(afterPrompt, said),
  );
  return detectHumanRequiredQuestion(text, level, words, question);
}
