import type { ContextResult } from '../../../shared/autopilot/context';
import type { AgentType } from '../../../shared/terminals/records';
import { replyFollowingPrompt, rowsFollowingPrompt } from '../../terminals/replies/screenReply';
import { extractStructuredVerificationChecks, extractVerificationEvidence } from '../report/claims';
import type { Rows } from '../screen/excerpts';
import { extractConciseTurnReply } from '../screen/turn';
import type { Autopilot, Terminal } from '../state/autopilot';
import type { SharedContext } from '../state/records';
import { recordParticipantVerifiedResult } from '../state/registry';
import { recordResult } from './sharedContext';

/** The reply that the terminal has captured, when it is of the work that began then; else the empty text. */
export function pickFreshTurnResultSummary(session: Terminal, baselineWorkSeq: number, since = ''): string {
  const reply = session.lastResult();
  if (!reply || reply.generation !== session.generation()) return '';
  const isOld = reply.workSeq <= baselineWorkSeq || Date.parse(reply.at) < Date.parse(since);
  return isOld ? '' : reply.summary;
}

/** What the screen shows of the latest turn. pi marks no prompts: only their words tell them from the answers. */
export function shownTurn(agentType: AgentType, rows: Rows, prompt = ''): { rows: Rows; reply: string } {
  const own = agentType === 'pi' && prompt ? rowsFollowingPrompt(rows, agentType, prompt) : undefined;
  const reply = own && replyFollowingPrompt(rows, agentType, prompt)?.fullText;
  return { rows: own ?? rows, reply: reply ?? extractConciseTurnReply(own ?? rows) };
}

/** Records what a turn has brought, with the checks that the screen tells of; the run keeps it for its report. */
export function recordTurnResult(
  autopilot: Autopilot,
  context: SharedContext,
  outcome: ContextResult['outcome'],
  summary: string,
  rows: Rows,
): void {
  const evidence = extractVerificationEvidence(rows);
  const checks = extractStructuredVerificationChecks(rows);
  const result = recordResult(context, { outcome, summary, evidence, checks, verified: Boolean(evidence) });
  context.needsRevalidation = false;
  const run = autopilot.runs.getSteeredGoalForSession(context.sessionId);
  if (run) recordParticipantVerifiedResult(run, context.sessionId, result);
}
