/*
 * Writes two blocks of prompt text for a reviewer: why it is asked now and what is known of its
 * agent, and a shortened list of the agents in the same project. The first brings the agent's
 * shared record up to date through `syncSession` and then reads it; the second only reads, through
 * `getAgentsStatus`. Both take their facts from the shared contexts that the Autopilot holds.
 */
import { truncateText } from '../../models/answers/text';
import type { Autopilot, Terminal } from '../state/autopilot';
import type { ClarificationUpdate } from '../state/records';
import type { SessionSteeringState } from '../state/steeringState';
import { effectiveGoalTextForSession } from './goalText';
import { syncSession } from './sharedContext';
import { type AgentStatusView, getAgentsStatus, pick } from './views';

/**
 * Limits the JSON alone; the heading before it comes on top.
 */
const AGENTS_STATUS_PROMPT_MAX_CHARS = 2600;

/** Tells a reviewer why it is asked, and what is known of the agent. */
export function buildTriggerContextText(
  autopilot: Autopilot,
  session: Terminal,
  s: SessionSteeringState,
  triggerReason: string,
  peerAnswers: readonly ClarificationUpdate[] = [],
): string {
  // Must come before the reads below: it makes the terminal known, and on a restart it marks
  // instructions uncertain, may dispatch to the goal's state machine and bumps the steering
  // revision.
  const context = syncSession(autopilot, session);
  const run = autopilot.runs.getActiveGoalForSession(session.id);
  const hint = run && autopilot.runs.goalContinueHints.get(run.id);
  const note = effectiveGoalTextForSession(autopilot, session).worktreeCoordinationNote;
  // The newest instruction from any other source, even when the Autopilot has given later ones.
  // Its delivery state is not looked at, so a superseded one can still appear.
  const manual = context.instructions.findLast(({ source }) => source !== 'autopilot');
  const result = context.results.at(-1);
  const revision = autopilot.getGoalSteeringRev(run);
  // Parts that do not apply are undefined or empty and are filtered out, so each optional line
  // simply vanishes. Any peer answers replace the given trigger reason with
  // "clarification_response".
  return [
    'Trigger context:',
    `- Triggering agent: ${session.title} (id=${session.id}, type=${session.agentType}, generation=${context.generation})`,
    `- Trigger reason: ${peerAnswers.length > 0 ? 'clarification_response' : triggerReason}`,
    hint && `- Goal completion check requested continuation: ${hint}`,
    note && `- Worktree coordination: ${note}`,
    `- Project group: ${context.projectKey} | Working directory: ${session.cwd}`,
    `- Revisions: inputSeq=${s.inputSeq}, inputRevision=${session.inputRevision()}, projectSteeringRev=${revision}`,
    manual
      ? `- Latest user/handover instruction (${manual.source} @ ${manual.at}): ${manual.text}`
      : '- Latest user instruction: none recorded',
    `- Current work summary (${context.workSummarySource} @ ${context.workSummaryAt}): ${context.workSummary}`,
    result &&
      `- Latest recorded result (${result.outcome}, verified=${result.verified} @ ${result.at}): ${result.summary}`,
    ...peerAnswers.map(
      ({ clarificationId, targetTitle, targetId, question, answer }) =>
        `- Clarification response received (id=${clarificationId}) from ${targetTitle} (${targetId}): Q="${question}" -> A="${answer}"`,
    ),
  ]
    .filter(Boolean)
    .join('\n');
}

/** Empty when the project has no agent to list. */
export function formatAgentsStatusForPrompt(
  autopilot: Autopilot,
  projectKey: string,
  selfId: string,
): string {
  const views = getAgentsStatus(autopilot, projectKey);
  if (views.length === 0) return '';
  // The end is cut off: records of terminals that never came back must not push the living peers out.
  const isGone = ({ sessionId }: AgentStatusView) => Number(!autopilot.liveSessions.has(sessionId));
  // Live agents get 0 and gone ones 1, so the live come first; the sort is stable and keeps the
  // order of `getAgentsStatus` within each group. Sorting in place is fine, as that array is made
  // anew for each call.
  const agents = views.sort((a, b) => isGone(a) - isGone(b)).map((view) => inShort(view, selfId));
  // The cut counts characters, not entries, so a long list can stop in the middle of an agent and
  // need not parse as JSON.
  return `Same-project agents (agents_status):\n${JSON.stringify(agents).slice(0, AGENTS_STATUS_PROMPT_MAX_CHARS)}`;
}

function inShort(view: AgentStatusView, selfId: string): object {
  const { sessionId, latestInstruction: told, pendingClarification: asked, latestResult: result } = view;
  // Long texts are shortened here so that one agent does not use up the space of the others. A
  // missing instruction, clarification or result stays undefined, and `JSON.stringify` then leaves
  // its key out.
  return {
    sessionId,
    isSelf: sessionId === selfId,
    ...pick(view, 'title', 'agentType', 'generation', 'cwd'),
    worktree: view.worktreeLabel,
    ...pick(view, 'status', 'activeDraft', 'needsRevalidation'),
    ...pick(view, 'workSummary', 'workSummarySource', 'workSummaryAt'),
    latestInstruction: told && {
      ...pick(told, 'source', 'kind', 'delivery'),
      text: truncateText(told.text, 160),
      at: told.at,
    },
    pendingClarification: asked && {
      ...pick(asked, 'id', 'status'),
      question: truncateText(asked.question, 140),
      attempts: asked.attempts,
    },
    latestResult: result && {
      ...pick(result, 'outcome', 'verified'),
      summary: truncateText(result.summary, 160),
      at: result.at,
    },
  };
}
