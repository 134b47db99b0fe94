/*
 * Gathers what the chat's model gets to see: `buildGoalStatePayload` turns a run, its agents, open
 * decisions, latest commands and review log into one JSON text, and `readParticipantTerminal`
 * returns the screen of one agent. Long texts are shortened and lists capped to keep the result
 * small. An agent whose session is gone is still described, from what the run has stored.
 */
import type { AutopilotEntry, GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { str, truncateText } from '../../models/answers/text';
import { activeClarificationForTarget } from '../context/clarifications';
import { pick } from '../context/views';
import { trimRows } from '../screen/excerpts';
import type { Autopilot } from '../state/autopilot';
import { participantOf } from '../state/registry';

// What the chat's model is shown of a run.

const GOAL_STATE_CHARS = 14_000;
const CHANGES_WINDOW_MS = 60_000;
/** The review that starts a run may be logged a moment before it. */
const BEFORE_START_MS = 5000;

/** The run and what its reviewers have logged, newest first. A text that had to be cut is no whole JSON. */
export function buildGoalStatePayload(autopilot: Autopilot, run: GoalRun, log: AutopilotEntry[]): string {
  // For a run started at 12:00:00, an entry of 11:59:57 is kept and one of 11:59:50 is left out.
  const since = Date.parse(run.startedAt) - BEFORE_START_MS;
  // The comparison is negated on purpose of its result: a date that cannot be parsed gives NaN,
  // which is not less than anything, so its entry stays. The log must come newest first, since the
  // first 12 are taken.
  const recentReviewerLog = log
    .filter(({ sessionId, at }) => participantOf(run, sessionId) && !(Date.parse(at) < since))
    .slice(0, 12)
    .map((entry) => ({
      ...pick(entry, 'at', 'sessionId', 'sessionTitle', 'kind', 'outcome'),
      request: str(entry.request, 140),
      answer: str(entry.answer, 160),
      reason: str(entry.reason, 160),
      reviewer: entry.reviewer,
    }));
  // JSON leaves out a key whose value is undefined; null keeps `goalRun` visible as absent.
  const goalRun = getGoalDiagnostics(autopilot, run.id) ?? null;
  // The reviewer log stands last, so a cut takes from it before it reaches the run itself.
  return JSON.stringify({ goalRun, recentReviewerLog }).slice(0, GOAL_STATE_CHARS);
}

function getGoalDiagnostics(autopilot: Autopilot, goalRunId: string) {
  const run = autopilot.runs.getGoalRunById(goalRunId);
  if (!run) return undefined;
  // A Map keeps the order of insertion, so reversing puts the decision added last first. The
  // commands stay in logged order, and only the last 20 are shown.
  return {
    ...pick(run, 'id', 'tag', 'projectId', 'projectName', 'status', 'statusReason', 'level', 'allowAutoDeny'),
    ...pick(
      run,
      'goal',
      'startedAt',
      'endedAt',
      'totalDurationMs',
      'reviewerCalls',
      'reviewerLatencyMs',
      'report',
    ),
    participants: run.participants.map((participant) => describeParticipant(autopilot, run, participant)),
    pendingDecisions: [...autopilot.pendingDecisions.values()]
      .filter((decision) => decision.status === 'pending' && decision.goalRunId === run.id)
      .reverse(),
    recentCommands: run.commands.slice(-20).map((command) => ({
      ...pick(command, 'at', 'kind', 'sessionId', 'sessionTitle', 'delivery'),
      questionFromAgent: truncateText(command.questionFromAgent, 160),
      promptSent: truncateText(command.promptSent, 220),
      reason: truncateText(command.reason ?? '', 160),
    })),
  };
}

function describeParticipant(autopilot: Autopilot, run: GoalRun, participant: GoalParticipant) {
  const { sessionId } = participant;
  const live = autopilot.liveSessions.get(sessionId);
  const context = autopilot.sharedContexts.get(sessionId);
  const asked = activeClarificationForTarget(autopilot, sessionId);
  // Three views of the same agent stand side by side and may differ: the state stored on the run,
  // the phase in the state machine, and the status of the terminal. The phase is undefined, and so
  // missing from the JSON, when the machine does not hold this run or agent.
  return {
    ...pick(participant, 'sessionId', 'title', 'agentType', 'cwd', 'worktreeLabel', 'roleHint'),
    participantState: participant.state,
    fsmPhase: autopilot.fsmQueue.getState().runs.get(run.id)?.participants.get(sessionId)?.phase.kind,
    liveStatus: live?.status() ?? 'closed',
    hasActiveDraft: live?.hasActiveDraft() ?? false,
    hasPendingSubmit: live?.hasPendingSubmit() ?? false,
    ...pick(participant, 'dispatchCount', 'workingMs', 'waitingAutopilotMs', 'waitingUserMs', 'idleMs'),
    ...pick(participant, 'lastSummary', 'healthCheck'),
    workSummary: context?.workSummary,
    pendingClarification: asked && {
      status: asked.status,
      question: truncateText(asked.question, 220),
      createdAt: asked.createdAt,
    },
    recentResults: (context?.results ?? [])
      .slice(-2)
      .map(({ at, summary }) => ({ at, summary: truncateText(summary, 240) })),
  };
}

export function readParticipantTerminal(autopilot: Autopilot, run: GoalRun, sessionId: string, rows: number) {
  const participant = participantOf(run, sessionId);
  // Checked before the session is looked up, so that only terminals of this run can be read, even
  // if another one is live under that id.
  if (!participant) {
    return { ok: false, sessionId, error: `Session "${sessionId}" is not a participant in Goal ${run.tag}.` };
  }
  const live = autopilot.liveSessions.get(sessionId);
  // A live session's title and type win over those stored with the participant, which serve when
  // it is gone.
  const { title, agentType } = live ?? participant;
  if (!live) {
    const error = `Terminal ${title} is no longer live.`;
    return { ok: false, sessionId, title, agentType, status: 'exited', error };
  }
  // Covers the last minute, of which the final 8 changes are passed on.
  const history = live.recentContentChanges(CHANGES_WINDOW_MS);
  return {
    ok: true,
    sessionId,
    title,
    agentType,
    status: live.status(),
    rows: trimRows(live.readRows(rows)),
    recentContentChanges: {
      ...pick(history, 'windowMs', 'lastOutputAt', 'recentBytes'),
      changes: history.changes.slice(-8),
    },
  };
}
