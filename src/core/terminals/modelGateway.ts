import type { AgentType } from '../../shared/terminals/records';
import type { AttentionModel } from './monitor/attentionAdvisor';

/** What terminals need of the application's models. Absent while the application has none. */
export interface TerminalModels extends AttentionModel {
  /** Variables for a terminal that runs this agent, such as the key of the active model's provider. */
  getExecutionEnvironment(agentType: AgentType): Record<string, string>;
  /** Arguments that make `pi` use the active model. */
  getPiDefaultCliArgs(): string[];
}
