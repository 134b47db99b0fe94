/*
 * Finds out whether an idle terminal has answered the question that was typed into it, and passes
 * the answer back to the agent that asked. Evidence that the turn belongs to something else is
 * ruled out first: input by the user, no sign of work, an interruption, another prompt. The answer
 * is then written to the clarification and the target's shared context before the requester is
 * woken. In the cases where the user stepped in or the turn was cancelled, the clarification is
 * ended; in the other unclear ones it stays open for a later call.
 */
import { truncateText } from '../../models/answers/text';
import {
  activeClarificationForTarget,
  endClarification,
  wakeWaitingPeersInProject,
} from '../context/clarifications';
import { currentInstruction, markDelivery, setWorkMessage } from '../context/sharedContext';
import { pickFreshTurnResultSummary, recordTurnResult, shownTurn } from '../context/turnResult';
import { hasActiveCancellation } from '../screen/cancellation';
import type { Rows } from '../screen/excerpts';
import { isSameSignature, signature } from '../screen/signature';
import {
  extractLastSubmittedPrompt,
  hasUnsubmittedDraftTip,
  stripClarificationPromptEcho,
} from '../screen/turn';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import { type Clarification, MAX_WORK_SUMMARY_CHARS, type SharedContext } from '../state/records';

const WAKE_MS = 20;
const RECOGNISED_CHARS = { most: 32, least: 6 };

/** For an idle terminal. True when its last turn has answered the question that it was sent. */
export function tryCorrelateClarificationResponse(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  rows: Rows,
): boolean {
  const clarification = activeClarificationForTarget(autopilot, session.id);
  // Also covers a target without an active clarification, and one whose question is still queued
  // and so cannot have been answered.
  if (clarification?.status !== 'sent') return false;
  const { baselineWorkSeq, question, sentAt } = clarification;
  const s = autopilot.state(session.id);
  // Any further input since the baseline means that the reply on the screen may belong to the
  // user's words and not to the question.
  if (s.inputSeq !== clarification.baselineInputSeq) {
    const reason = 'User interacted with target terminal after clarification was sent';
    endClarification(autopilot, clarification, 'cancelled', reason);
    return false;
  }
  // Either sign of work is enough. Without one, the screen has to have changed and show no unsent
  // draft, or an old reply would be taken for the answer.
  const hasWorked = s.sawWork || session.workSeq() > baselineWorkSeq;
  // A function, so that the screen signature is not computed when work has been seen or a submit
  // is pending.
  const isUnmoved = () =>
    isSameSignature(signature(rows), clarification.baselineScreenSig) || hasUnsubmittedDraftTip(rows);
  if (session.hasPendingSubmit() || (!hasWorked && isUnmoved())) return false;
  if (hasActiveCancellation(rows, s)) {
    endClarification(autopilot, clarification, 'cancelled', 'Target agent turn was interrupted/cancelled');
    return false;
  }
  if (answersSomethingElse(rows, question)) return false;
  const turn = shownTurn(session.agentType, rows, currentInstruction(context)?.text);
  // A fresh turn result is preferred to the reply read from the screen, from which the echoed
  // question has to be stripped first.
  const answer =
    pickFreshTurnResultSummary(session, baselineWorkSeq, sentAt) ||
    stripClarificationPromptEcho(turn.reply, question);
  if (!answer) return false;
  recordAnswer(autopilot, session, context, clarification, { answer, rows: turn.rows });
  wakeRequester(autopilot, session, clarification);
  return true;
}

/**
 * A prompt counts as this question if it contains the request's heading or the question's first 32
 * characters, in any case. A question of fewer than 6 characters, such as "Why?", is too short to
 * be recognised by its text. When no prompt can be read, nothing speaks against the answer and the
 * result is false.
 */
function answersSomethingElse(rows: Rows, question: string): boolean {
  const prompt = extractLastSubmittedPrompt(rows).toLowerCase();
  const beginning = question.slice(0, RECOGNISED_CHARS.most).toLowerCase();
  const showsQuestion = beginning.length >= RECOGNISED_CHARS.least && prompt.includes(beginning);
  return prompt !== '' && !prompt.includes('autopilot clarification request') && !showsQuestion;
}

function recordAnswer(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  clarification: Clarification,
  { answer, rows }: { answer: string; rows: Rows },
): void {
  clarification.status = 'answered';
  clarification.answeredAt = new Date().toISOString();
  // The stored answer is cut to the limit, while `recordTurnResult` below gets the full text.
  clarification.answer = truncateText(answer, MAX_WORK_SUMMARY_CHARS);
  const questions = context.instructions.filter(({ kind }) => kind === 'clarification');
  markDelivery(questions, 'confirmed');
  setWorkMessage(context, 'dashboard.work.clarified', clarification.answer);
  recordTurnResult(autopilot, context, 'completed', answer, rows);
  autopilot.bumpProjectSteeringRev(session.id);
  wakeWaitingPeersInProject(autopilot, context.projectKey, session.id);
  autopilot.changed.sharedContexts();
  autopilot.entry(session, {
    kind: 'question',
    outcome: 'reviewed',
    request: `Clarification answered by ${session.title}`,
    detail: clarification.question,
    answer: clarification.answer,
    reason: 'Correlated response to pending Autopilot clarification',
    reviewer: 'autopilot',
  });
}

function wakeRequester(autopilot: Autopilot, target: Terminal, clarification: Clarification): void {
  const { id: clarificationId, requesterSessionId, question, answer = '' } = clarification;
  const requester = autopilot.liveSessions.get(requesterSessionId);
  // The answer is recorded by now, so a requester that has gone or is switched off merely is not
  // woken.
  if (!requester || !autopilot.isSessionEnabled(requester)) return;
  const s = autopilot.state(requester.id);
  const update = { clarificationId, targetTitle: target.title, targetId: target.id, question, answer };
  // Stored before the checks on whether the requester is free, so a busy one has the answer in its
  // state even though no review is started here.
  s.peerAnswers = [...s.peerAnswers, update];
  s.endPeerWait();
  if (s.busy || s.timer || !isIdle(requester) || !requester.canOperateTerminal()) return;
  // Waits 20 ms, or the settle time if that is shorter.
  s.startTimer('clarificationTimer', Math.min(WAKE_MS, autopilot.times.settleMs), () => {
    void autopilot.flows.reviewTurnEnd(requester, s, 'clarification_response');
  });
}
