import type { AgentType } from '../../shared/terminals/records';
import { agentColorVariable } from '../../ui';

/** The order in which menus offer the programs of a new terminal. */
export const AGENT_MENU_ORDER: readonly AgentType[] = ['pi', 'agy', 'claude', 'codex', 'shell'];

/** A dot in the agent's own colour. */
export function AgentDot({ agent }: { agent: AgentType }) {
  return (
    <svg width="8" height="8" viewBox="0 0 8 8" aria-hidden="true" style={agentColorVariable(agent)}>
      <circle cx="4" cy="4" r="4" fill="var(--agent-color)" />
    </svg>
  );
}
