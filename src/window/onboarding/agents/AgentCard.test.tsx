/*
 * Renders an agent card to static markup and checks when it offers an install command.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { AGENT_META, type AgentDetection } from '../../../shared/agents/agentTools';
import { testWindow } from '../../state/testWindow';
import { AgentCard } from './AgentCard';
import { AgentSetup } from './agentSetup';

/**
 * Starts from a missing agent that cannot be installed automatically; `found` overrides single
 * fields.
 */
function cardOf(found: Partial<AgentDetection>): string {
  const setup = new AgentSetup(testWindow({}).window);
  const agent = {
    ...AGENT_META.pi,
    installed: false,
    source: 'missing',
    canAutoInstall: false,
    ...found,
  } as const;
  return renderToStaticMarkup(
    <AgentCard setup={setup} state={testWindow({}).window.store.get(setup.stateAtom)} agent={agent} />,
  );
}

test('a command is offered for copying only where it would help', () => {
  expect(cardOf({})).toContain('Copy Command');
  // A needed Node.js version replaces both the command and its copy button, since the command
  // alone would not help.
  const blocked = cardOf({ needsNode: '22.19' });
  expect(blocked).toContain('Install Node.js 22.19 or newer');
  expect(blocked).not.toMatch(/Copy Command|npm install/);
});
