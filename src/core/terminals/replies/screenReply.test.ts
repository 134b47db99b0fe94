/*
 * Checks how replies are cut out of terminal screens, first on recorded sessions replayed into a
 * headless terminal, then on small hand-made rows. The recordings go through both the search for a
 * known prompt and the plain cut of the latest reply. The hand-made rows pin the rules for drafts,
 * closing notes, errors, tool calls and missing boundaries.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { HeadlessTerminal } from '../monitor/screen/headlessTerminal';
import { FIXTURES, readRecording } from '../monitor/testing/recording';
import { extractLastReply, extractScreenReply, replyFollowingPrompt } from './screenReply';

const SHOP = 'The shop adds up prices in src/cart.js. It has one test.';
const TESTS = 'All tests pass: 1 test, 0 failures.';

/** A recorded session at a moment after the answer, the prompt, and what was answered to it. */
const RECORDED = [
  ['claude-answer', 5500, 'what does the cart do?', SHOP],
  ['claude-inline', 17_000, 'run the tests', TESTS],
  ['claude-queue', 12_000, 'what does the cart do?', SHOP],
  ['codex-answer', 5400, 'what does the cart do?', SHOP],
  ['codex-inline', 16_700, 'run the tests', TESTS],
  ['pi-first-prompt', 6500, 'run the tests', TESTS],
  ['pi-permission-escape', 9000, 'remove the old files', 'Understood, I did not remove them.'],
] as const;

test.each(RECORDED)('%s: finds the reply', async (name, until, prompt, reply) => {
  const { agentType, cols, rows, events } = readRecording(join(FIXTURES, `${name}.cast.gz`));
  const terminal = new HeadlessTerminal(cols, rows);
  for (const event of events)
    if (event.kind === 'output' && event.at < until) terminal.write(event.data, () => {});
  await terminal.flush();
  const screen = terminal.readRows(3000);
  // Only the end is compared, because this path may put earlier paragraphs of the turn before the
  // last one; extractScreenReply below must give the exact text.
  expect(replyFollowingPrompt(screen, agentType, prompt)?.fullText).toMatch(new RegExp(`${reply}$`));
  expect(replyFollowingPrompt(screen, agentType, 'another prompt')).toBeUndefined();
  expect(extractScreenReply(screen, agentType)).toMatchObject({ fullText: reply, quality: 'detected' });
});

const RULE = '─'.repeat(20);

test('an unsent draft pushes the input box up', () => {
  // Thirteen rows are one more than COMPOSER_MAX_ROWS allows below an input box. Without the draft
  // flag the draft therefore counts as the last prompt and its rows as continuations, which leaves
  // no reply.
  const footers = Array.from({ length: 13 }, (_, row) => `  draft ${row}`);
  const screen = ['❯ go', '● Done.', '✻ Baked for 3s', RULE, '❯ and', ...footers];
  expect(extractScreenReply(screen, 'claude', true)).toEqual({
    fullText: 'Done.',
    quality: 'detected',
    partial: false,
  });
  expect(extractScreenReply(screen, 'claude').fullText).not.toBe('Done.');
});

test.each([
  ['claude', '● I look.', '∷ Interrupted · What should Claude do instead?'],
  ['codex', '• I look.', '■ Conversation interrupted - use /feedback if something went wrong'],
  ['codex', '• I look.', '  Worked for <1s • 09:40'],
] as const)("%s: %s, but not the tool's own words", (agentType, reply, note) => {
  expect(extractScreenReply(['❯ go', reply, '', note], agentType).fullText).toBe('I look.');
});

test('an error that has ended the turn is what the agent says', () => {
  // The mark before the error opens a reply only when "API Error" follows it; before "Interrupted"
  // the same mark is a closing note.
  const screen = ['❯ go', '● Done.', '❯ on', '', '∷ API Error: 529 Overloaded', '', '❯'];
  expect(extractScreenReply(screen, 'claude').fullText).toBe('API Error: 529 Overloaded');
});

test('several paragraphs after the last tool call make the reply', () => {
  const turn = [
    '❯ look at',
    '  the cart',
    '',
    '● I look.',
    '● Read(a.js)',
    '  … +12 lines',
    '● One.',
    '',
    '● Two.',
  ];
  const screen = [...turn, RULE, '❯', RULE, '  ? for shortcuts'];
  expect(replyFollowingPrompt(screen, 'claude', 'look  at the cart')).toEqual({
    fullText: 'One.\n\nTwo.',
    partial: true,
  });
  expect(replyFollowingPrompt([...screen, 'esc to interrupt'], 'claude', 'look at the cart')).toBeUndefined();
});

test('a screen without a boundary is an excerpt', () => {
  expect(extractScreenReply([], 'codex')).toEqual({ fullText: '', quality: 'excerpt', partial: true });
  // 240 rows of 120 characters and 239 line feeds make 29,039 characters, of which the last 24,000
  // are kept.
  const rows = Array.from({ length: 240 }, () => 'x'.repeat(120));
  const { text, ...rest } = extractLastReply(rows, 'agy');
  expect([text.length, rest]).toEqual([24_000, { quality: 'excerpt', truncated: true }]);
});
