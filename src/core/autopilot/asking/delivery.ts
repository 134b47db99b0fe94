/*
 * Types one agent's question into another agent's terminal and records how that went. A queued
 * question enters through processQueuedClarification, which checks that the target is free;
 * deliverClarificationNow relies on its caller for that. Everything is booked before the first
 * character is typed, because Enter follows later, after the call has returned. The outcome then
 * reaches conclude, which either schedules a check of the answer or ends the clarification. The
 * clarification's status is shared with other code: once it is no longer 'sent', the typing must
 * not go on.
 */
import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { GoalCommand, GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { activeClarificationForTarget, endClarification } from '../context/clarifications';
import { markDelivery, recordInstruction, syncSession } from '../context/sharedContext';
import { getBlockingWorktreePeerForSession, wakeWorktreePeers } from '../runs/worktreePeers';
import { QUESTION_MAX_ROWS } from '../screen/excerpts';
import { CLARIFICATION_MARKER } from '../screen/promptRows';
import { signature } from '../screen/signature';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';
import type { Clarification } from '../state/records';
import { participantOf } from '../state/registry';
import { hasLeftover, type Submission, submitText } from '../typing/submit';

const CLARIFICATION_PREFIX = `${CLARIFICATION_MARKER} — answer briefly without modifying files or starting new work]:`;
const USUAL_REASON = 'Requested clarification from peer coding agent';

/** A question on its way into a terminal, with all that records it. */
interface Delivery {
  target: Terminal;
  run: GoalRun;
  clarification: Clarification;
  text: string;
  instruction: ContextInstruction;
  command: GoalCommand;
  /**
   * The state machine's epoch right after the booking. The later events of this delivery carry it,
   * so they can be matched to the state they belong to.
   */
  epoch: number;
}

/** True when a question that has waited for this agent was typed now. */
export function processQueuedClarification(autopilot: Autopilot, session: Terminal): boolean {
  const clarification = activeClarificationForTarget(autopilot, session.id);
  if (clarification?.status !== 'queued') return false;
  // Checked before anything else: a terminal without Autopilot ends the question, while the
  // obstacles below only leave it queued for the next try.
  if (!autopilot.isSessionEnabled(session)) {
    endClarification(autopilot, clarification, 'cancelled', 'Target terminal Autopilot was disabled');
    return false;
  }
  // The order matters, since waitForWorktree also marks the participant as waiting. It may only do
  // so for a terminal that is otherwise ready.
  if (!canTakeQuestion(autopilot, session) || waitForWorktree(autopilot, session)) return false;
  // The delivery answers with an error text, so undefined means that the question was typed.
  return deliverClarificationNow(autopilot, session, clarification) === undefined;
}

/** What the agent has asked the user is not answered with a question. */
export function canTakeQuestion(autopilot: Autopilot, target: Terminal): boolean {
  return (
    isIdle(target) &&
    target.canOperateTerminal() &&
    !autopilot.state(target.id).isLeftToUser(target) &&
    !hasPendingDecisionForSession(autopilot, target.id)
  );
}

/** Answers who holds the terminal's worktree; the terminal then shows as waiting for it. */
export function waitForWorktree(autopilot: Autopilot, target: Terminal): GoalParticipant | undefined {
  const peer = getBlockingWorktreePeerForSession(autopilot, target);
  const run = autopilot.runs.getActiveGoalForSession(target.id);
  // An exited participant keeps that state: it must not come back as waiting. The peer is returned
  // all the same.
  if (peer && run && participantOf(run, target.id)?.state !== 'exited') {
    autopilot.runs.setParticipantState(run, target.id, 'waiting_worktree');
  }
  return peer;
}

/**
 * What later checks compare with to see work, input or screen changes that came after the
 * question. Take it before typing, or the question itself could count as such a change.
 */
export function baselinesOf(autopilot: Autopilot, target: Terminal) {
  return {
    baselineWorkSeq: target.workSeq(),
    baselineInputSeq: autopilot.state(target.id).inputSeq,
    baselineScreenSig: signature(target.readRows(QUESTION_MAX_ROWS)),
  };
}

/** For a target that is free. Types the question, and Enter a moment later. Answers why it could not. */
export function deliverClarificationNow(
  autopilot: Autopilot,
  target: Terminal,
  clarification: Clarification,
): string | undefined {
  // Ends the clarification and hands the same reason to the caller, so that the record and the
  // returned error agree.
  const cancel = (reason: string) => {
    endClarification(autopilot, clarification, 'cancelled', reason);
    return reason;
  };
  const askers = autopilot.runs.getActiveGoalForSession(clarification.requesterSessionId);
  const run = autopilot.runs.getActiveGoalForSession(target.id);
  // Runs are compared by identity: asker and target must share the same one. If the asker's run is
  // gone by now, this check is passed over and the target only needs some active run.
  if (askers && askers !== run)
    return cancel(`Target terminal is not participating in active Goal ${askers.tag}`);
  if (!run) return cancel('Target terminal is not participating in an active Autopilot Goal');
  // The question was meant for the session as it was when asked. A queued one can outlive that
  // session under the same terminal id.
  if (target.generation() !== clarification.targetGeneration) {
    return cancel('Target session generation changed before delivery');
  }
  // Must come before typing: the booking sets the status to 'sent', and without it mayGoOn would
  // stop the submission before Enter.
  const delivery = book(autopilot, target, run, clarification);
  // Only a refusal at once shows up here. If Enter fails later, this function has long answered
  // undefined, and conclude deals with it.
  const error = type(autopilot, delivery);
  autopilot.changed.sharedContexts();
  if (error) return error;
  autopilot.entry(target, {
    kind: 'question',
    outcome: 'answered',
    request: `Clarification requested from ${target.title}`,
    detail: clarification.reason ?? 'Requested factual clarification to avoid duplicate work',
    answer: delivery.text,
    reason: clarification.reason ?? USUAL_REASON,
    reviewer: 'autopilot',
  });
  return undefined;
}

function book(autopilot: Autopilot, target: Terminal, run: GoalRun, clarification: Clarification): Delivery {
  const { id: clarificationId, question, reason, requesterSessionId } = clarification;
  const sessionId = target.id;
  const text = `${CLARIFICATION_PREFIX} ${question}`;
  const context = syncSession(autopilot, target);
  // Recorded as 'prepared', as is the command below. conclude turns both into 'sent' or
  // 'uncertain' together.
  const instruction = recordInstruction(context, {
    source: 'autopilot',
    kind: 'clarification',
    text,
    delivery: 'prepared',
    inputRevision: target.inputRevision(),
  });
  Object.assign(clarification, baselinesOf(autopilot, target));
  // Set before the text is really out. Until the submission ends, 'sent' means that the question
  // is still open and in the hands of this delivery.
  clarification.status = 'sent';
  clarification.sentAt = new Date().toISOString();
  // Two counts: this one belongs to the single question, the next to the target's context, where
  // questions add up towards the attempt cap.
  clarification.attempts += 1;
  context.clarificationAttempts += 1;
  autopilot.bumpProjectSteeringRev(sessionId);
  autopilot.state(sessionId).workObservedSinceAction = false;
  const command = autopilot.runs.appendGoalCommand(run, target, {
    kind: 'clarification',
    questionFromAgent: reason ?? 'Peer coordination check',
    promptSent: text,
    delivery: 'prepared',
    reason: reason ?? USUAL_REASON,
    reviewer: 'autopilot',
  });
  autopilot.dispatchGoalFsm({
    type: 'ClarificationDispatched',
    sessionId,
    clarificationId,
    requesterSessionId,
  });
  autopilot.runs.setParticipantState(run, sessionId, 'working');
  // The epoch is read after the dispatch above, so it is the one that this delivery has brought
  // about or found, and not an earlier one.
  return { target, run, clarification, text, instruction, command, epoch: autopilot.getFsmEpoch(sessionId) };
}

/** Answers at once when the terminal has refused the text. */
function type(autopilot: Autopilot, delivery: Delivery): string | undefined {
  const { target, clarification, text } = delivery;
  const s = autopilot.state(target.id);
  // With a leftover in the box the submission counts as under way from the start, even if the new
  // text has not been typed when submitText returns.
  let isUnderWay = hasLeftover(target, s);
  // onTyped has to run before submitText returns to count as accepted, because isUnderWay is read
  // right after the call. mayGoOn lets the submission stop when the question has ended elsewhere,
  // the user has typed since the baseline, the terminal cannot be operated, or a peer has taken
  // the worktree.
  const submission = submitText(target, s, text, {
    onTyped: () => {
      isUnderWay = true;
    },
    mayGoOn: () =>
      clarification.status === 'sent' &&
      autopilot.stillOwns(target, s, clarification.baselineInputSeq) &&
      target.canOperateTerminal() &&
      !getBlockingWorktreePeerForSession(autopilot, target),
  });
  if (isUnderWay) {
    // Not awaited, so the asker gets its reply now and not after Enter.
    void submission.then((submitted) => conclude(autopilot, delivery, submitted));
    return undefined;
  }
  conclude(autopilot, delivery, { outcome: 'notTyped', error: 'The terminal does not accept input now.' });
  // conclude has ended the clarification by now, and its reason holds why the delivery failed, no
  // longer why the question was asked.
  return clarification.reason;
}

function conclude(autopilot: Autopilot, delivery: Delivery, submission: Submission): void {
  const { target, run, instruction, command, epoch } = delivery;
  const failed = submission.outcome !== 'sent';
  // A failure is 'uncertain' and not 'unsent', since text may already have reached the terminal.
  command.delivery = failed ? 'uncertain' : 'sent';
  markDelivery([instruction], command.delivery);
  // The command was changed in place, so the run has to be announced for the new delivery state to
  // be stored and shown.
  autopilot.runs.emitGoalRunsChanged(run);
  autopilot.dispatchGoalFsm({ type: 'EnterDelayFired', sessionId: target.id, epoch, failed });
  if (failed) giveUp(autopilot, delivery, submission);
  else watch(autopilot, delivery);
  autopilot.changed.sharedContexts();
}

/**
 * Ties the later check to this delivery through the ids and the epoch. The baselines date from
 * before the typing, so work the agent begins right after Enter is seen as new.
 */
function watch(autopilot: Autopilot, { target, clarification, text, instruction, epoch }: Delivery): void {
  autopilot.flows.schedulePostActionConfirm(target, autopilot.state(target.id), {
    seq: clarification.baselineInputSeq,
    kind: 'question',
    decision: 'clarification',
    actionSummary: `Sent clarification request to ${target.title}`,
    baselineWorkSeq: clarification.baselineWorkSeq,
    typedAnswer: text,
    instructionId: instruction.id,
    clarificationId: clarification.id,
    fsmEpoch: epoch,
  });
}

function giveUp(
  autopilot: Autopilot,
  { target, run, clarification }: Delivery,
  submission: Submission,
): void {
  // A question that was ended elsewhere meanwhile keeps that ending and its reason. The worktree
  // is still dealt with below.
  if (clarification.status === 'sent') {
    // An error means that the write failed and the text's fate is unknown, hence 'uncertain'.
    // Without one the submission was stopped on purpose, hence 'cancelled'.
    if ('error' in submission) {
      endClarification(
        autopilot,
        clarification,
        'uncertain',
        `Clarification write failed: ${submission.error}`,
      );
    } else {
      // A stopped run, for instance, gives "Target terminal Autopilot was disabled before Enter
      // could be sent".
      const change = autopilot.isSessionEnabled(target)
        ? 'session changed'
        : 'terminal Autopilot was disabled';
      endClarification(autopilot, clarification, 'cancelled', `Target ${change} before Enter could be sent`);
    }
  }
  // The booking had set the participant to 'working', which no longer holds. Either it now waits
  // for the worktree itself, or its peers are woken, as they may have been waiting for it.
  if (!waitForWorktree(autopilot, target)) wakeWorktreePeers(autopilot, run, target.id);
}
