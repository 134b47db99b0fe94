/*
 * Maps the Autopilot requests of a window onto the goals and the report log. Arguments come
 * unchecked from the window, so handlers that take one test the ids or texts they rely on before
 * they pass it on, or let the goals refuse it. Starting a goal and drafting a plan also wait for a
 * working model. Starting, stopping and confirming a chat proposal leave an audit entry under the
 * caller's persona, written after the outcome is known.
 */
import type { Refused } from '../../../shared/autopilot/goalRuns';
import { textOf } from '../../../shared/jsonValues';
import type { Caller, RequestHandlers, WindowEventsOut } from '../../app/requests';
import type { AuditRecord, OperationAuditLog } from '../../guide/auditLog';
import type { SessionStore } from '../../settings/sessionStore';
import type { AutopilotGoals } from '../../terminals/autopilot/autopilotGoals';
import type { AutopilotLog } from '../../terminals/autopilot/autopilotLog';
import { type AutopilotModelCheck, checkAutopilotModel } from './autopilotGate';

export interface AutopilotRequestServices {
  goals: AutopilotGoals;
  log: Pick<AutopilotLog, 'recent' | 'clear'>;
  store: Pick<SessionStore, 'getSettings'>;
  models: AutopilotModelCheck;
  windows: Pick<WindowEventsOut, 'broadcastToAllWindows'>;
  audit: OperationAuditLog;
}

/** The Autopilot itself tells all windows of what these requests change. */
export function autopilotRequests(services: AutopilotRequestServices) {
  const { goals, log, store, models, windows, audit } = services;
  // Settings are read at each call, so a model chosen since the last request is the one that gets
  // checked.
  const checkModel = () => checkAutopilotModel(models, store.getSettings());
  // Puts the category and the autopilot prefix on each entry: the action stop-goal is recorded as
  // autopilot.stop-goal.
  const note = (
    { persona }: Caller,
    action: string,
    facts: Pick<AuditRecord, 'targetId' | 'status' | 'detail'>,
  ) => audit.record({ persona, category: 'project', action: `autopilot.${action}`, ...facts });

  return {
    getAutopilotReport: () => log.recent(),
    clearAutopilotReport: () => {
      log.clear();
      windows.broadcastToAllWindows('onAutopilotCleared');
      return true;
    },

    listAutopilotGoals: () => goals.listAutopilotGoals(),
    startAutopilotGoal: async (caller, request) => {
      // The model is asked before the goals see the request, so without one no run is created. The
      // refusal is audited without a target.
      const model = await checkModel();
      if (!model.ok) {
        note(caller, 'start-goal', { status: 'error', detail: model.error });
        return model;
      }
      // Spreading turns even a missing request into an object, so the goals can answer it with a
      // refusal instead of a failure here.
      const answer = await goals.startAutopilotGoal({ ...request });
      // A started run is recorded by its tag, with level 2 if the request gave none. A refused one
      // has no tag yet, so the project id stands in.
      note(
        caller,
        'start-goal',
        answer.ok
          ? {
              targetId: answer.goalRun.tag,
              status: 'ok',
              detail: `level=${request.level ?? 2} agents=${request.participants.length}`,
            }
          : { targetId: textOf(request?.projectId), status: 'error', detail: answer.error },
      );
      return answer;
    },
    stopAutopilotGoal: async (caller, goalRunId) => {
      // Without a usable id there is nothing to stop, and nothing is audited.
      if (!textOf(goalRunId)) return { ok: false };
      const goalRun = await goals.stopAutopilotGoal(goalRunId);
      // A run that was not found is noted as info under the id that was sent, while the caller
      // still gets a negative answer.
      note(caller, 'stop-goal', { targetId: goalRun?.tag ?? goalRunId, status: goalRun ? 'ok' : 'info' });
      return goalRun ? { ok: true, goalRun } : { ok: false };
    },
    continueAutopilotGoal: (_, goalRunId) =>
      textOf(goalRunId) ? goals.continueAutopilotGoal(goalRunId) : invalid('Goal Run ID'),
    clearAutopilotGoalHistory: () => goals.clearAutopilotGoalHistory(),

    listAutopilotDecisions: () => goals.listAutopilotDecisions(),
    resolveAutopilotDecision: (_, request) =>
      areTexts(request?.decisionId) ? goals.resolveAutopilotDecision(request) : invalid('decision request'),

    draftAutopilotPlan: async (_, request) => {
      // The cheap test of the text comes first, so a malformed request does not cost a question to
      // the model.
      if (!areTexts(request?.goal)) return invalid('Advanced plan draft request');
      const model = await checkModel();
      return model.ok ? goals.draftAutopilotPlan(request) : model;
    },
    reviseAutopilotPlan: (_, request) =>
      areTexts(request?.planId)
        ? goals.reviseAutopilotPlan(request)
        : invalid('Advanced plan revision request'),
    editAutopilotPlan: (_, request) =>
      areTexts(request?.planId) ? goals.editAutopilotPlan(request) : invalid('Advanced plan edit request'),
    // Answers a plain false for a project id that is not text, where the plan requests above
    // answer with an error message.
    cancelAutopilotPlanDraft: (_, projectId) =>
      areTexts(projectId) && goals.cancelAutopilotPlanDraft(projectId),
    listAutopilotGoalDecisions: () => goals.listAutopilotGoalDecisions(),
    resolveAutopilotGoalDecision: (_, request) =>
      areTexts(request?.decisionId)
        ? goals.resolveAutopilotGoalDecision(request)
        : invalid('Goal decision request'),

    sendAutopilotGoalChat: (_, request) =>
      areTexts(request?.goalRunId) ? goals.sendAutopilotGoalChat(request) : invalid('Goal Chat request'),
    // Here an empty id is turned away as well, which the areTexts test would let through.
    stopAutopilotGoalChat: (_, goalRunId) =>
      textOf(goalRunId) !== '' && goals.stopAutopilotGoalChat(goalRunId),
    clearAutopilotGoalChat: (_, goalRunId) =>
      textOf(goalRunId) !== '' && goals.clearAutopilotGoalChat(goalRunId),
    confirmAutopilotGoalChatProposal: async (caller, request) => {
      if (!areTexts(request?.goalRunId, request?.proposalId))
        return invalid('Goal Chat confirmation request');
      const answer = await goals.confirmAutopilotGoalChatProposal(request);
      // Failed confirmations are audited too. The detail is the kind of the proposal if the answer
      // has one, else the error; a success without a proposal has no detail. The decision is part
      // of the action, so a cancel is recorded as autopilot.goal-chat.cancel.
      note(caller, `goal-chat.${request.decision}`, {
        targetId: answer.goalRun?.tag ?? request.goalRunId,
        status: answer.ok ? 'ok' : 'error',
        detail: answer.proposal?.kind ?? (answer.ok ? undefined : answer.error),
      });
      return answer;
    },
  } satisfies RequestHandlers;
}

/**
 * Tests the type only: an empty string passes, and a single value that is not text fails the whole
 * set.
 */
const areTexts = (...values: unknown[]) => values.every((value) => typeof value === 'string');

/**
 * Gives the refusal its common form: Goal Run ID becomes the error "Invalid Goal Run ID."
 */
const invalid = (what: string): Refused => ({ ok: false, error: `Invalid ${what}.` });
