import type { AgentType, EachOnce } from '../../shared/terminals/records';
import { agentColorVariable } from '../../ui';
import './agentMenu.css';

/** The order in which menus offer the programs of a new terminal. */
export const AGENT_MENU_ORDER: EachOnce<AgentType> = ['pi', 'agy', 'claude', 'codex', 'shell'];

/** A dot in the agent's own colour. */
export function AgentDot({ agent }: { agent: AgentType }) {
  return <span className="agent-dot" style={agentColorVariable(agent)} />;
}
