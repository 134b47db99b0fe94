import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { AutopilotSession } from '../autopilot/autopilotSession';
import type { AgentStatusView, AutopilotController, GoalAnswer, GoalRun } from '../autopilot/controller';
import type { TerminalModels } from '../modelGateway';

/** An Autopilot that notes what it is told, and does what a test tells it. */
export class ScriptedAutopilot implements AutopilotController {
  sessions = new Map<string, AutopilotSession>();
  takesPromptsOver = false;
  goalRuns: GoalRun[] = [];
  sweeps = 0;
  readonly contexts = new Map<string, AgentStatusView>();

  syncSessions(sessions: AutopilotSession[]): void {
    for (const session of sessions) this.sessions.set(session.id, session);
  }

  onStatus: AutopilotController['onStatus'] = (_session, status, _snippet, isNewAlert) =>
    this.takesPromptsOver && isNewAlert && status === 'waiting_permission';

  sweep(): void {
    this.sweeps++;
  }

  noteUserInput(sessionId: string, _data?: string, texts: string[] = []): ContextInstruction | undefined {
    const text = texts.at(-1);
    return text ? this.noteManualInstruction(sessionId, text, 'user') : undefined;
  }

  noteManualInstruction(sessionId: string, text: string, source: 'user' | 'handover'): ContextInstruction {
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
    this.contexts.set(sessionId, context);
    return instruction;
  }

  getAgentsStatus(): AgentStatusView[] {
    return [...this.contexts.values()];
  }

  startGoalRun(): GoalAnswer {
    this.goalRuns.push({ status: 'running' });
    return { ok: true };
  }

  listGoalRuns = () => this.goalRuns;
  clearIdleUserSubmit = () => {};
  forget = () => {};
  prepareShutdown = () => {};
  stopGoalRun = () => undefined;
  continueGoalRun = () => ({ ok: true });
  clearGoalHistory = () => {};
  listDecisions = () => [];
  resolveDecision = () => ({ ok: true });
  listGoalDecisions = () => [];
  resolveGoalDecision = () => ({ ok: true });
  confirmGoalChatProposal = () => ({ ok: true });
  draftPlan = async () => ({ ok: true });
  revisePlan = async () => ({ ok: true });
  editPlan = async () => ({ ok: true });
  cancelPlanDraft = () => true;
}

const ANSWER = { ok: true, provider: 'test', model: 'model', latencyMs: 1, text: '{}' };

/** Models that answer at once and mean nothing by it. */
export const scriptedModels: TerminalModels = {
  getExecutionEnvironment: () => ({}),
  getPiDefaultCliArgs: () => [],
  getActiveProfile: () => ({ provider: 'test', model: 'model', thinkingLevel: 'off' }),
  completeText: async () => ANSWER,
  runToolLoop: async () => ({ ...ANSWER, messages: [] }),
};
