/*
 * Offers the agents and the plain shell as one group of radio buttons. Any change of the choice
 * reaches onChange, while onPick hears only of presses with a pointer, so a caller can tell a
 * deliberate pick from walking through the list with keys.
 */
import { AGENT_PROFILES } from '../../shared/agents/profiles';
import { say } from '../../shared/language';
import type { AgentType, EachOnce } from '../../shared/terminals/records';
import { AgentPill, classNames, moveFocus, Radio } from '../../ui';
import './AgentChoice.css';

/**
 * The order in which the rows are drawn.
 */
const AGENT_ORDER: EachOnce<AgentType> = ['pi', 'codex', 'claude', 'agy', 'shell'];

interface AgentChoiceProps {
  value: AgentType;
  onChange: (agent: AgentType) => void;
  /** A press with the pointer; keys only walk through the list. */
  onPick: (agent: AgentType) => void;
}

export function AgentChoice({ value, onChange, onPick }: AgentChoiceProps) {
  return (
    <fieldset className="agent-choice">
      <legend>{say('Select Coding Agent')}</legend>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it adds keys to the choices inside */}
      <div
        onKeyDown={(event) => {
          const next = moveFocus(event, 'input');
          // Clicking selects the radio that took the focus, so its onChange runs as it would for a
          // press.
          if (next instanceof HTMLInputElement) next.click();
        }}
      >
        {AGENT_ORDER.map((agent) => {
          const { name, description, command } = AGENT_PROFILES[agent];
          return (
            <Radio
              key={agent}
              name="agent"
              checked={agent === value}
              onChange={() => onChange(agent)}
              onClick={(event) => {
                // The detail of a click counts pointer presses; it is 0 for a click made by a key
                // or by the click() above.
                if (event.detail > 0) onPick(agent);
              }}
              data-testid={`new-session-agent-${agent}`}
              className={classNames('agent-choice-row', agent === value && 'chosen')}
            >
              <AgentPill agent={agent} />
              <span className="agent-choice-name">{name}</span>
              <span className="agent-choice-about">{description}</span>
              <code>{command}</code>
            </Radio>
          );
        })}
      </div>
    </fieldset>
  );
}
