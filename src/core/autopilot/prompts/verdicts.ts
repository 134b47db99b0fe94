/*
 * Reads a model's free-text answer into a typed verdict, with one parser for permissions, one for
 * questions and one for screens that need attention. Each takes the JSON object out of the text,
 * checks the action against a fixed list, cuts the strings to a length and returns undefined when
 * the reply cannot be acted on. Callers therefore have to treat undefined as no decision.
 */
import { readJsonAnswer } from '../../models/answers/jsonAnswer';
import { sanitizeModelText, str } from '../../models/answers/text';
import { resolveKeyTokens } from '../screen/keys';

const REASON_CHARS = 200;
const TYPED_CHARS = 2000;
const WORK_SUMMARY_CHARS = 320;

/**
 * The verdict type is derived from this list, so an action added here is accepted by the parser
 * and known to the compiler at once.
 */
const QUESTION_ACTIONS = ['answer', 'ask_user', 'ask_agent', 'wait', 'none'] as const;
const ATTENTION_ACTIONS = ['send_keys', 'type_text', 'ask_user', 'none'] as const;

/** Neither approved nor denied, the request is left to the user. */
export interface PermissionVerdict {
  approve: boolean;
  decision?: 'deny';
  reason: string;
}

export interface QuestionVerdict {
  action: (typeof QUESTION_ACTIONS)[number];
  /** The agent's; with "ask_agent" the one for the peer. */
  question: string;
  answer: string;
  reason: string;
  targetAgentId?: string;
  workSummary?: string;
}

export interface AttentionVerdict {
  action: (typeof ATTENTION_ACTIONS)[number];
  keys: string[];
  text: string;
  question: string;
  reason: string;
}

export function parsePermissionReply(text: string): PermissionVerdict | undefined {
  const { decision, reason } = readJsonAnswer(text) ?? {};
  // The comparison is exact: "Approve" with a capital is no decision.
  if (decision !== 'approve' && decision !== 'escalate' && decision !== 'deny') return undefined;
  // "escalate" gives `approve: false` without a `decision`, which sets it apart from a denial.
  return {
    approve: decision === 'approve',
    reason: str(reason, REASON_CHARS),
    ...(decision === 'deny' && { decision }),
  };
}

export function parseQuestionReply(text: string): QuestionVerdict | undefined {
  const reply = readJsonAnswer(text) ?? {};
  const action = QUESTION_ACTIONS.find((known) => known === reply.action);
  // Sanitizing can leave nothing: " ! " becomes empty and the reply is refused below, while "! rm"
  // on one line and "-rf" on the next become "rm -rf".
  const answer = sanitizeModelText(str(reply.answer, TYPED_CHARS));
  const asked = str(reply.question, 400);
  // A question for a peer will be typed into its terminal, so it is sanitized like an answer.
  // Models also put it into `answer`, which serves when `question` is empty.
  const question = action === 'ask_agent' ? sanitizeModelText(asked) || answer : asked;
  // `??` moves on only from null or undefined: a `targetAgentId` of 1 is not replaced by a valid
  // `agentId`, and the reply is refused.
  const targetAgentId = str(reply.targetAgentId ?? reply.target_agent_id ?? reply.agentId, 200);
  const workSummary = str(reply.workSummary ?? reply.work_summary, WORK_SUMMARY_CHARS);
  if (!action || (action === 'answer' && !answer)) return undefined;
  if (action === 'ask_agent' && !(targetAgentId && question)) return undefined;
  return {
    action,
    question,
    answer,
    reason: str(reply.reason, REASON_CHARS),
    ...(targetAgentId && { targetAgentId }),
    ...(workSummary && { workSummary }),
  };
}

export function parseAttentionReply(replyText: string): AttentionVerdict | undefined {
  const reply = readJsonAnswer(replyText) ?? {};
  const action = ATTENTION_ACTIONS.find((known) => known === reply.action);
  const keys = Array.isArray(reply.keys) ? reply.keys.filter((key) => typeof key === 'string') : [];
  // An empty `text` stays empty and does not fall back to `answer`, so such a "type_text" is
  // refused.
  const text = sanitizeModelText(str(reply.text ?? reply.answer, TYPED_CHARS));
  if (!action || (action === 'type_text' && !text)) return undefined;
  // One key that cannot be resolved refuses the whole reply, so no partial sequence is sent.
  // Entries that are not strings were dropped before: ["Enter", 1] passes as ["Enter"].
  if (action === 'send_keys' && !resolveKeyTokens(keys).ok) return undefined;
  return { action, keys, text, question: str(reply.question, 300), reason: str(reply.reason, REASON_CHARS) };
}
