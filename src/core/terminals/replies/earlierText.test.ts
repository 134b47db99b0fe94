/*
 * Checks that withReplyInSight swaps scrolled-back or shell text for the agent's last reply and
 * otherwise hands the rows back unchanged.
 */
import { expect, test } from 'vitest';
import { withReplyInSight } from './earlierText';

const RULE = '─'.repeat(40);
const OLD = ['  Line 28 of an old answer', ''];

test.each([
  ['Claude Code', ['               1 new message (ctrl+end) ↓', '', RULE, '❯', RULE], 1],
  ['Codex', ['     New activity · ↓ Back to bottom · esc', '', '› Ask Codex to do anything', ''], 1],
  ['a user who reads the end', ['', RULE, '❯', RULE], undefined],
])('%s: the last reply stands in the place of earlier text', (_, bottom, below) => {
  const rows = [...OLD, ...bottom];
  // The number below counts the bottom rows up to and including the way back, which goes together
  // with OLD; undefined expects no change.
  const seen = below === undefined ? rows : ['● Done.', '  Apples or pears?', ...bottom.slice(below)];
  expect(withReplyInSight(rows, 'Done.\nApples or pears?')).toEqual(seen);
  expect(withReplyInSight(rows, undefined)).toEqual(rows);
});

test('the last reply stands in the place of what the shell of a stopped agent has printed', () => {
  // The input box begins at row 4, so everything above it gives way to the reply.
  const rows = ['● Done.', '$ fg', '(TOKEN="$(cat token)" codex)', '', '› Ask Codex to do anything', ''];
  expect(withReplyInSight(rows, 'Done.', true)).toEqual(['● Done.', ...rows.slice(4)]);
});
