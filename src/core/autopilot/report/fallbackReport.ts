/*
 * Builds a goal report by fixed rules, without asking a model. The run's status picks the opening
 * sentence and the next step, while the participants' states supply the blocks and their last
 * summaries the completed items. When no state yields a block, an unfinished run falls back to its
 * last escalation to the user. Everything is read from the run that is passed in, so the result is
 * ready at once. The block for an exited participant is exported so that reports written by a
 * model word an exit in the same way.
 */
import type {
  GoalEnding,
  GoalParticipant,
  GoalReport,
  GoalReportBlock,
  GoalReportNextStep,
  GoalRun,
} from '../../../shared/autopilot/goalRuns';

const SUMMARY_CHARS = 320;

const VERIFY_IT: GoalReportNextStep = {
  action: 'Run independent local build/test verification',
  rationale:
    'Autopilot completion reflects agent reports and requires independent verification before acceptance.',
};

const ENDINGS: Record<GoalEnding, GoalReportNextStep & { text: string }> = {
  completed: { text: 'Goal Run completed', ...VERIFY_IT },
  stopped: {
    text: 'Goal Run stopped manually',
    action: 'Review terminal changes and continue remaining work',
    rationale: 'Goal Run was manually stopped before automatic completion.',
  },
  limit_reached: {
    text: 'Goal Run reached automatic step ceiling',
    action: 'Inspect progress and start a follow-up Goal for remaining tasks',
    rationale: 'Goal Run reached the automatic step safety ceiling.',
  },
  blocked: {
    text: 'Goal Run ended with blockers',
    action: 'Resolve reported blockers and re-run verification',
    rationale: 'Goal Run encountered a blocker requiring manual action.',
  },
};

/** The report of an ended run for which no model has written one. It calls nothing verified. */
export function buildFallbackGoalReport(run: GoalRun, reviewer = 'rule'): GoalReport {
  const { status, statusReason, commands, participants } = run;
  // ENDINGS has no entry for a run still marked as running, so such a run is worded as blocked.
  const { text, action, rationale } = ENDINGS[status === 'running' ? 'blocked' : status];
  const summary = `${text} after ${commands.length} recorded Autopilot actions across ${participants.length} participant(s).`;
  const blocks = participants.flatMap(participantBlock);
  // An empty block list is accepted as it is only for a completed run. A status reason is added to
  // the summary for every ending, but replaces the rationale only when the run did not complete,
  // so a completed run keeps its advice to verify.
  return {
    generatedAt: new Date().toISOString(),
    reviewer,
    source: 'fallback',
    executiveSummary: statusReason ? `${summary} ${statusReason}` : summary,
    completed: participants.flatMap(({ title, agentType, lastSummary = '' }) => {
      // Trimming comes before the cut, so leading blanks do not use up the 320 characters, and a
      // summary of blanks alone becomes empty and yields no item.
      const detail = lastSummary.trim().slice(0, SUMMARY_CHARS);
      return detail ? { title: `${title} (${agentType})`, detail, agentTitle: title, verified: false } : [];
    }),
    blocks: blocks.length > 0 || status === 'completed' ? blocks : lastEscalation(run),
    nextSteps: [{ action, rationale: (status !== 'completed' && statusReason) || rationale }],
  };
}

export function exitedBlock({ title }: GoalParticipant): GoalReportBlock {
  return systemBlock(
    title,
    `${title} exited during Goal Run`,
    `Session ${title} exited before the Goal Run finished.`,
  );
}

function participantBlock(participant: GoalParticipant): GoalReportBlock[] {
  // Only two states make a block; a settled participant, for one, adds nothing.
  const { state, title } = participant;
  if (state === 'exited') return [exitedBlock(participant)];
  if (state !== 'waiting_user') return [];
  const detail = 'An escalated permission or question was still pending when the Goal ended.';
  return [systemBlock(title, `${title} is waiting for your decision`, detail)];
}

function lastEscalation({ commands }: GoalRun): GoalReportBlock[] {
  const command = commands.findLast(({ kind }) => kind === 'user_escalation');
  if (!command) return [];
  const { sessionTitle, reason, questionFromAgent } = command;
  // An empty reason gives way to the agent's own question as the detail.
  const block = systemBlock(
    sessionTitle,
    `Escalated decision on ${sessionTitle}`,
    reason || questionFromAgent,
  );
  // The severity must follow the spread, or the 'blocker' set by systemBlock would win.
  return [{ ...block, severity: 'warning' }];
}

function systemBlock(agentTitle: string, title: string, detail: string): GoalReportBlock {
  return { title, detail, severity: 'blocker', agentTitle, source: 'system' };
}
