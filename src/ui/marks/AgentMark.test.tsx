/*
 * Renders both marks to static markup for an unknown agent: one falls back to the raw name, the
 * other to `TERM`.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { AgentType } from '../../shared/terminals/records';
import { AgentMark, AgentPill } from './AgentMark';

test('a saved session may have an agent that only another version knows', () => {
  // `JSON.parse` returns `any`, which lets the name past the type check.
  const agent: AgentType = JSON.parse('"future"');
  expect(renderToStaticMarkup(<AgentMark agent={agent} />)).toContain('aria-label="future"');
  expect(renderToStaticMarkup(<AgentPill agent={agent} />)).toContain('TERM');
});
