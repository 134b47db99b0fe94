/*
 * Supplies an autopilot controller, a chat and models that work without any provider. The
 * controller keeps the sessions and the latest instruction of each, and a test steers it through
 * plain fields that are read at each call. Requests it has no script for are answered with a
 * refusal instead of an exception. Sessions should be synced before instructions are noted,
 * because the instruction takes its generation from them.
 */
import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { AutopilotSession } from '../autopilot/autopilotSession';
import type { AutopilotFactory } from '../autopilot/autopilotWiring';
import type { AgentWork, AutopilotController } from '../autopilot/controller';
import type { TerminalModels } from '../modelGateway';

/** An Autopilot that notes what it is told, and does what a test tells it. */
export class ScriptedAutopilot implements AutopilotController {
  /**
   * Sync adds or replaces by id and removes nothing, so a session missing from a later list is
   * still known.
   */
  sessions = new Map<string, AutopilotSession>();
  takesPromptsOver = false;
  pursuesGoal = false;
  sweeps = 0;
  readonly contexts = new Map<string, AgentWork>();

  syncSessions(sessions: AutopilotSession[]): void {
    for (const session of sessions) this.sessions.set(session.id, session);
  }

  /**
   * True means that the Autopilot takes the request over. It needs the test's switch, a new alert
   * and 'waiting_permission' together.
   */
  onStatus: AutopilotController['onStatus'] = (_session, status, _snippet, isNewAlert) =>
    this.takesPromptsOver && isNewAlert && status === 'waiting_permission';

  sweep(): void {
    this.sweeps++;
  }

  /**
   * Only the last text counts: ['a', 'b'] notes 'b'. With no texts, or an empty last one, nothing
   * is noted, and the raw data is ignored.
   */
  noteUserInput(sessionId: string, _data?: string, texts: string[] = []): ContextInstruction | undefined {
    const text = texts.at(-1);
    return text ? this.noteManualInstruction(sessionId, text, 'user') : undefined;
  }

  noteManualInstruction(sessionId: string, text: string, source: 'user' | 'handover'): ContextInstruction {
    // A session that was not synced gets an empty generation rather than an error.
    const generation = this.sessions.get(sessionId)?.generation() ?? '';
    const instruction = {
      id: text,
      at: '',
      inputRevision: 0,
      source,
      kind: 'work',
      text,
      delivery: 'sent',
      generation,
    } as const;
    const context = { sessionId, generation, needsRevalidation: false, latestInstruction: instruction };
    // Keeps one context for each session, so a second instruction replaces the first.
    this.contexts.set(sessionId, context);
    return instruction;
  }

  getAgentsStatus(): AgentWork[] {
    return [...this.contexts.values()];
  }

  hasActiveGoalRuns = () => this.pursuesGoal;
  listGoalRuns = () => [];
  clearIdleUserSubmit = () => {};
  correctUserInstruction = () => undefined;
  correctTurnSummary = () => {};
  forget = () => {};
  prepareShutdown = () => {};
  /**
   * refuse is declared below the class. That works because fields are set at construction; an
   * instance made while this module is still loading, before that line, would throw.
   */
  startGoalRun = refuse;
  stopGoalRun = async () => undefined;
  continueGoalRun = refuse;
  clearGoalHistory = async () => {};
  listDecisions = () => [];
  resolveDecision = refuse;
  listGoalDecisions = () => [];
  resolveGoalDecision = refuse;
  confirmGoalChatProposal = async () => ({ ok: true as const });
  draftPlan = refuse;
  revisePlan = refuse;
  editPlan = refuse;
  cancelPlanDraft = () => true;
  written = async () => {};
}

/**
 * Resolves rather than rejects, so callers go through their handling of ok: false.
 */
const refuse = async () => ({ ok: false as const, error: 'Not scripted.' });

/** Makes the given controller, and a chat that answers nothing. */
export function withoutChat(controller: () => AutopilotController): AutopilotFactory {
  // The controller function is passed on uncalled, so the receiver decides when one is made.
  return { controller, goalChat: () => ({ send: refuse, stop: () => {}, clear: () => true }) };
}

/**
 * The text is valid JSON with no fields, so parsing succeeds but yields nothing to act on.
 */
const ANSWER = { ok: true, provider: 'test', model: 'model', latencyMs: 1, text: '{}' };

/** Models that answer at once and mean nothing by it. */
export const scriptedModels: TerminalModels = {
  getExecutionEnvironment: () => ({}),
  getPiDefaultCliArgs: () => [],
  getActiveProfile: () => ({ provider: 'test', model: 'model', thinkingLevel: 'off' }),
  completeText: async () => ANSWER,
  runToolLoop: async () => ({ ...ANSWER, messages: [] }),
};
