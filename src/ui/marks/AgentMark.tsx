/*
 * Draws an agent as an inline SVG mark or as a short text pill, and gives its colour as a CSS
 * custom property. Names, badge texts and colours come from agentProfileOf, so this code holds the
 * shapes alone, in one table keyed by agent. The mark picks its shape from that table and wraps it
 * in a labelled span, while the pill shows text and takes its tint from agentColorVariable.
 */
import type { ReactNode } from 'react';
import { agentProfileOf } from '../../shared/agents/profiles';
import type { AgentType } from '../../shared/terminals/records';
import './AgentMark.css';
import { classNames } from '../classNames';
import { tooltip } from '../layers/tooltip';

export interface AgentMarkProps {
  agent: AgentType;
  size?: number;
  needsUser?: boolean;
}

/** Which agent runs in a session, as its own mark. */
export function AgentMark({ agent, size = 16, needsUser = false }: AgentMarkProps) {
  const { name } = agentProfileOf(agent);
  // An agent name that arrives from outside the type system may have no shape, and then the shell
  // drawing stands in while label and data-agent still follow the agent as given. Object.hasOwn
  // keeps inherited names such as "toString" from passing as a shape.
  const mark = Object.hasOwn(MARKS, agent) ? agent : 'shell';
  return (
    <span
      role="img"
      aria-label={name}
      data-agent={agent}
      {...tooltip(name)}
      className={classNames('ui-agent-mark', needsUser && 'ui-agent-mark--needs-user')}
    >
      <svg
        width={size}
        height={size}
        viewBox={mark === 'shell' ? '0 0 16 16' : '0 0 24 24'}
        aria-hidden="true"
      >
        {MARKS[mark]}
      </svg>
    </span>
  );
}

/** The agent's short name on a tint of its colour, such as "CLD". */
export function AgentPill({ agent }: { agent: AgentType }) {
  const profile = agentProfileOf(agent);
  return (
    <span
      className="ui-agent-pill"
      data-agent={agent}
      style={agentColorVariable(agent)}
      {...tooltip(profile.name)}
    >
      {profile.badgeText}
    </span>
  );
}

/** The agent's own colour as a style variable. */
export function agentColorVariable(agent: AgentType): Record<'--agent-color', string> {
  return { '--agent-color': agentProfileOf(agent).accentColor };
}

/**
 * Degrees, 360 / 8 = 45 apart. Each angle is also the React key of its ray, so none may appear
 * twice.
 */
const RAY_ANGLES = [0, 45, 90, 135, 180, 225, 270, 315];

/**
 * Shapes are drawn on a 24 by 24 grid, except the shell on 16 by 16; the viewBox in AgentMark
 * depends on this. A claude ray is centred on x = 10.7 + 2.6 / 2 = 12, so turning it about 12 12
 * spreads the rays evenly.
 */
const MARKS: Record<AgentType, ReactNode> = {
  pi: (
    <path
      transform="translate(1.2 1) scale(.9)"
      d="M2.5 4h19v3.2h-3.6V17c0 1 .5 1.5 1.4 1.5.4 0 .8-.1 1.2-.2v2.6c-.6.3-1.3.4-2 .4-2.5 0-3.8-1.4-3.8-4V7.2H9.6c0 5.6-.6 10-2.3 13.8H3.9C5.6 17 6.4 12.8 6.4 7.2H2.5z"
    />
  ),
  codex: (
    <path
      fillRule="evenodd"
      transform="translate(1.2 1.2) scale(.9)"
      d="M12 .8 21.8 6.4v11.2L12 23.2 2.2 17.6V6.4zM12 3.3 4.4 7.7v8.6L12 20.7l7.6-4.4V7.7zM8.9 8.1l3.7 3.9-3.7 3.9-1.6-1.5 2.3-2.4-2.3-2.4zM12.8 13.9h4v2.1h-4z"
    />
  ),
  claude: RAY_ANGLES.map((angle) => (
    <rect key={angle} x="10.7" y="2" width="2.6" height="9" rx="1.3" transform={`rotate(${angle} 12 12)`} />
  )),
  agy: (
    <path d="M10.7 3h2.6L21 21h-2.9c-1.2-2.9-3.4-4.5-6.1-4.5s-4.9 1.6-6.1 4.5H3zM12 6.4l-3.4 8.3a9.4 9.4 0 0 1 6.8 0z" />
  ),
  shell: (
    <g className="ui-agent-mark-lines">
      <rect x="1.9" y="3" width="12.2" height="10" rx="1.6" />
      <path d="M4.6 6.5 6.3 8 4.6 9.5M8 10h2.6" />
    </g>
  ),
};
