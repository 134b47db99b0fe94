/*
 * Carries out a verdict to answer by booking it everywhere first and only then typing it. The
 * counters, the shared instruction, the goal command and the state machine's event are dealt with
 * before submitText is called, and its promise is not awaited. The outcome is later written to the
 * same command and instruction and sent to the state machine. After that, either a confirmation is
 * scheduled or the failed delivery is noted.
 */
import type { GoalCommand } from '../../../../shared/autopilot/goalRuns';
import { markDelivery } from '../../context/sharedContext';
import type { QuestionVerdict } from '../../prompts/verdicts';
import { getBlockingWorktreePeer } from '../../runs/worktreePeers';
import { looksLikeQuestion } from '../../screen/questions';
import { extractConciseTurnReply } from '../../screen/turn';
import { createUserDecision } from '../../state/decisions';
import { participantOf } from '../../state/registry';
import { assignWork, defersToWorktree } from '../../typing/hold';
import { submitText } from '../../typing/submit';
import { isUndisturbed, logTurn, type TurnReview } from './turnReview';

/** Books the answer and types it. Its Enter comes later, when the project's lock is free again. */
export function deliverAnswer(review: TurnReview, verdict: QuestionVerdict): void {
  const { autopilot, session, s, run, seq, epoch = 0 } = review;
  const { answer, question, reason } = verdict;
  const sessionId = session.id;
  // Both are counted before the typing and not taken back here if it fails, so an undelivered
  // answer still brings the run nearer to the ceiling that stopAtLimit compares goalSteps with.
  s.answers += 1;
  s.goalSteps += 1;
  s.lastAnswer = answer;
  s.waitingForPeer = false;
  s.workObservedSinceAction = false;
  const baselineWorkSeq = session.workSeq();
  const instruction = assignWork(session, review.context, answer, 'prepared');
  autopilot.bumpProjectSteeringRev(run);
  const command = appendCommand(review, verdict);
  autopilot.dispatchGoalFsm({
    type: 'ReviewVerdict',
    sessionId,
    epoch,
    verdict: { action: 'answer', answer },
  });
  autopilot.runs.setParticipantState(run, sessionId, 'working');
  // Read after the calls above, which may move the machine on, so that the later EnterDelayFired
  // carries this epoch and not the review's. At 0 no such event is sent.
  const fsmEpoch = autopilot.getFsmEpoch(sessionId);

  void submitText(session, s, answer, {
    // An instruction that has been given up meanwhile, as isInstructionUnderWay does with a lost
    // one, no longer reads 'prepared', and this turns false.
    mayGoOn: () =>
      isUndisturbed(review) &&
      instruction.delivery === 'prepared' &&
      !getBlockingWorktreePeer(autopilot, run, sessionId),
    onTyped: () => logTurn(review, 'answered', question, reason, answer),
  }).then((submission) => {
    // Every outcome but 'sent' is a failure, and the command then reads 'uncertain' even when the
    // text was not typed.
    const failed = submission.outcome !== 'sent';
    command.delivery = failed ? 'uncertain' : 'sent';
    markDelivery([instruction], command.delivery);
    if (fsmEpoch > 0)
      autopilot.dispatchGoalFsm({ type: 'EnterDelayFired', sessionId, epoch: fsmEpoch, failed });
    autopilot.changed.goalRuns(run);
    autopilot.changed.sharedContexts();
    if (submission.outcome === 'notTyped' || submission.outcome === 'notCleared') {
      logTurn(review, 'reviewed', question, `Delivery error: ${submission.error}`);
    }
    if (submission.outcome === 'notCleared' && isUndisturbed(review)) askToClear(review, submission.error);
    // It has only had to wait: the same step is no repetition later.
    if (submission.outcome === 'calledOff' && s.lastAnswer === answer) s.lastAnswer = '';
    if (failed) return noteNotSent(review);
    autopilot.flows.schedulePostActionConfirm(session, s, {
      seq,
      kind: 'goal',
      decision: 'answer',
      typedAnswer: answer,
      actionSummary: `Typed reply "${answer}" and pressed Enter`,
      baselineWorkSeq,
      instructionId: instruction.id,
      fsmEpoch: fsmEpoch || undefined,
    });
  });
}

function appendCommand(
  { autopilot, session, run, trigger, rows, by }: TurnReview,
  { answer, question, reason }: QuestionVerdict,
): GoalCommand {
  // A participant that is not found gives undefined, which is not 0, so its command is not booked
  // as a kickoff.
  const isKickoff = trigger === 'periodic_check' && participantOf(run, session.id)?.dispatchCount === 0;
  const laterKind = looksLikeQuestion(rows) ? 'answer' : 'follow_up';
  return autopilot.runs.appendGoalCommand(run, session, {
    kind: isKickoff ? 'kickoff' : laterKind,
    questionFromAgent: isKickoff
      ? 'Goal started'
      : question || extractConciseTurnReply(rows) || 'Turn completed',
    promptSent: answer,
    delivery: 'prepared',
    reason,
    ...by,
  });
}

/** Nothing can be typed before somebody has emptied the input box. */
function askToClear({ autopilot, session, detail, screenSig }: TurnReview, autopilotReason: string): void {
  createUserDecision(autopilot, session, {
    kind: 'question',
    triggerSource: 'circuit_breaker',
    promptQuestion: 'Clear the terminal input, then continue the Goal',
    promptExcerpt: detail,
    screenSignature: screenSig,
    autopilotReason,
  });
}

function noteNotSent(review: TurnReview): void {
  const { autopilot, s, run } = review;
  // With the signature gone, isNews takes even an unchanged screen for news, so the step can be
  // decided again after the wait for the worktree.
  if (run.status === 'running' && defersToWorktree(review)) s.lastQuestionSig = '';
  autopilot.bumpProjectSteeringRev(run);
}
