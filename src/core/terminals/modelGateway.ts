import type { ModelProfile } from '../../shared/agents/modelTiers';
import type { AgentType } from '../../shared/terminals/records';

/** What terminals need of the application's models. Absent while the application has none. */
export interface TerminalModels {
  /** Variables for a terminal that runs this agent, such as the key of the active model's provider. */
  getExecutionEnvironment(agentType: AgentType): Record<string, string>;
  /** Arguments that make `pi` use the active model. */
  getPiDefaultCliArgs(): string[];
  getActiveProfile(tier?: string): ModelProfile;
  completeText(request: CompleteTextRequest): Promise<TextAnswer>;
  runToolLoop(request: ToolLoopRequest): Promise<ToolLoopAnswer>;
}

export interface CompleteTextRequest {
  tier?: string;
  systemPrompt: string;
  userText: string;
  maxTokens?: number;
  timeoutMs?: number;
  signal?: AbortSignal;
  /** Provider and model joined by "/"; the request fails when the tier uses another one by now. */
  expectedModelKey?: string;
}

export interface TextAnswer {
  ok: boolean;
  provider: string;
  model: string;
  latencyMs: number;
  text?: string;
  error?: string;
}

/** Tools and their executor go through unread. */
export interface ToolLoopRequest extends CompleteTextRequest {
  maxSteps?: number;
  [member: string]: unknown;
}

export interface ToolLoopAnswer extends TextAnswer {
  steps?: number;
  finishedByTool?: boolean;
  toolsUnsupported?: boolean;
}
