/*
 * Keeps the decisions that are left to the user, from the card that asks to the status that closes
 * it. A new one is first compared with the terminal's open ones, then stored, reported to the goal
 * run if there is one, and announced. Closing changes the stored object in place and leaves it in
 * `pendingDecisions`, so that map also holds closed decisions and its readers have to filter by
 * status. The signature checks tell whether a prompt still stands in the terminal.
 */
import { randomUUID } from 'node:crypto';
import type { GoalDecision, UserDecision } from '../../../shared/autopilot/decisions';
import { str } from '../../models/answers/text';
import { PERMISSION_MAX_ROWS, QUESTION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { isSameSignature, signature } from '../screen/signature';
import type { Autopilot, Terminal } from './autopilot';

export const MAX_DECISION_QUESTION_CHARS = 400;
const MAX_EXCERPT_CHARS = 1200;
export const MAX_DECISION_REASON_CHARS = 300;
/** A card that is answered late is told so, as long as its decision is known. */
const KEPT_CLOSED_DECISIONS = 100;

export type DecisionFacts = Pick<UserDecision, 'kind' | 'triggerSource'> &
  Partial<
    Pick<
      UserDecision,
      'promptQuestion' | 'promptExcerpt' | 'promptTruncated' | 'screenSignature' | 'autopilotReason'
    >
  >;

/** The terminal's open decision about this permission or this screen; with neither given, any. */
export function hasPendingDecisionForSession(
  autopilot: Autopilot,
  sessionId: string,
  promptQuestion?: string,
  screenSignature?: string,
): UserDecision | undefined {
  // Shortened exactly as newDecision shortens the stored question; otherwise a question over the
  // limit would never equal its own card.
  const question = str(promptQuestion, MAX_DECISION_QUESTION_CHARS);
  return pendingOf(autopilot, sessionId).find(
    (decision) =>
      (!question && !screenSignature) ||
      (question && decision.kind === 'permission' && decision.promptQuestion === question) ||
      (screenSignature && isSameSignature(decision.screenSignature, screenSignature)),
  );
}

/** Leaves something to the user. What is open already is not asked again. */
export function createUserDecision(
  autopilot: Autopilot,
  session: Terminal,
  facts: DecisionFacts,
): UserDecision {
  // Other kinds are matched by their screen signature alone. With no signature either, the
  // terminal's oldest open decision is taken as equal, whatever it is about.
  const question = facts.kind === 'permission' ? facts.promptQuestion : undefined;
  const equal = hasPendingDecisionForSession(autopilot, session.id, question, facts.screenSignature);
  // The open card keeps its old facts, and nobody is alerted a second time.
  if (equal) return equal;
  const decision = newDecision(autopilot, session, facts);
  const { id: decisionId, sessionId, kind, autopilotReason } = decision;
  const asked = decision.promptQuestion || decision.promptExcerpt;
  dropOldDecisions(autopilot);
  autopilot.pendingDecisions.set(decisionId, decision);
  const run = autopilot.runs.getActiveGoalForSession(sessionId);
  // The decision is in the map before the event goes out, so effects of the event can already find
  // it by its id. A terminal outside a run skips this and still alerts the user.
  if (run) {
    autopilot.dispatchGoalFsm({ type: 'ParticipantEscalated', sessionId, decisionId, decisionKind: kind });
    autopilot.runs.appendGoalCommand(run, session, {
      kind: 'user_escalation',
      questionFromAgent: asked || 'Agent needs decision',
      promptSent: `[Escalated to user notification · ${kind}]`,
      reason: autopilotReason,
      reviewer: 'rule',
    });
  }
  autopilot.changed.decisions();
  // A copy, so that the receiver cannot replace fields of the stored decision.
  autopilot.services.onDecisionCreated({ ...decision });
  session.alertUser(asked || 'Autopilot needs your decision', autopilotReason);
  return decision;
}

/**
 * The given facts are spread before the shortened question, excerpt and reason, which therefore
 * win; in the other order the card would carry the full texts.
 */
function newDecision(autopilot: Autopilot, session: Terminal, facts: DecisionFacts): UserDecision {
  const run = autopilot.runs.getActiveGoalForSession(session.id);
  return {
    id: randomUUID(),
    goalRunId: run?.id,
    goalTag: run?.tag,
    goalColorKey: run?.colorKey,
    projectId: run?.projectId || session.projectId(),
    projectName: run?.projectName,
    persona: run?.persona ?? session.persona(),
    sessionId: session.id,
    sessionTitle: session.title,
    agentType: session.agentType,
    generation: session.generation(),
    ...facts,
    promptQuestion: str(facts.promptQuestion, MAX_DECISION_QUESTION_CHARS),
    promptExcerpt: cardExcerpt(facts),
    autopilotReason: str(facts.autopilotReason, MAX_DECISION_REASON_CHARS) || 'Requires user decision',
    createdAt: new Date().toISOString(),
    status: 'pending',
  };
}

/** A permission is read from its top; a question has its options at the end. */
function cardExcerpt({ kind, promptExcerpt = '' }: DecisionFacts): string {
  // The first line keeps its indentation, beside which the others are read.
  const text = promptExcerpt.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd();
  // Of 3000 characters a permission keeps the first 1200, any other kind the last 1200.
  return kind === 'permission' ? text.slice(0, MAX_EXCERPT_CHARS) : text.slice(-MAX_EXCERPT_CHARS);
}

function dropOldDecisions({ pendingDecisions }: Autopilot): void {
  const closed = [...pendingDecisions.values()].filter(({ status }) => status !== 'pending');
  // A Map keeps the order of insertion, so the oldest come first: of 103 closed decisions the
  // first 3 go, of 100 or fewer none. Open ones are not counted and not dropped.
  for (const { id } of closed.slice(0, -KEPT_CLOSED_DECISIONS)) pendingDecisions.delete(id);
}

/** Closes what the terminal has left behind without an answer on a card. */
export function autoResolveDecisionsForSession(
  autopilot: Autopilot,
  sessionId: string,
  status: 'expired' | 'resolved_in_terminal',
  summary: string,
  stays?: (decision: UserDecision) => boolean,
): void {
  // The list is a fresh array, so closing entries does not disturb the loop. Those for which
  // `stays` answers true remain open.
  for (const decision of pendingOf(autopilot, sessionId)) {
    if (!stays?.(decision)) closeDecision(autopilot, decision, status, summary);
  }
}

export function closeDecision(
  autopilot: Autopilot,
  decision: UserDecision,
  status: Exclude<UserDecision['status'], 'pending'>,
  summary?: string,
): void {
  // The former status is not looked at: a second call overwrites the time and the summary of the
  // first. The goal state machine hears nothing from here.
  decision.status = status;
  decision.resolvedAt = new Date().toISOString();
  decision.resolutionSummary = summary;
  autopilot.changed.decisions();
}

/** Whether the prompt of a permission decision still stands. Its signature is that of the request, or of the screen. */
export function showsPromptOf(session: Terminal, decision: UserDecision): boolean {
  const { screenSignature } = decision;
  // Without a signature only the terminal's status and its question can tell.
  if (!screenSignature) return session.status() === 'waiting_permission' && asksQuestionOf(session, decision);
  if (isSameSignature(screenSignature, signature(session.readRows(QUESTION_MAX_ROWS)))) return true;
  // The whole screen may have changed around a request that still stands, so the request is
  // compared by itself, which needs a current question.
  const question = session.promptQuestion();
  return (
    question !== null &&
    isSameSignature(screenSignature, requestSignature(session.readRows(PERMISSION_MAX_ROWS), question))
  );
}

export function asksQuestionOf(session: Terminal, { promptQuestion }: UserDecision): boolean {
  // A decision stored without a question fits whatever the terminal asks now.
  return !promptQuestion || promptQuestion === str(session.promptQuestion(), MAX_DECISION_QUESTION_CHARS);
}

/** Copies of the open ones, as the windows get them. */
export function pendingNewestFirst<Decision extends UserDecision | GoalDecision>(
  decisions: Map<string, Decision>,
): Decision[] {
  // The filter makes a new array, so reversing it leaves the map's order alone; the deep clone
  // keeps later changes from reaching the receivers.
  return structuredClone([...decisions.values()].filter(({ status }) => status === 'pending').reverse());
}

/**
 * Gives the stored objects themselves, oldest first: closeDecision relies on that, as it writes
 * into them.
 */
function pendingOf({ pendingDecisions }: Autopilot, sessionId: string): UserDecision[] {
  return [...pendingDecisions.values()].filter(
    (one) => one.status === 'pending' && one.sessionId === sessionId,
  );
}
