/*
 * Checks that a signature survives redrawing, rewrapping and a smaller pane, yet changes once the
 * agent says more. Plain strings test the comparison first, then whole screens go through
 * `signature` as well.
 */
import { expect, test } from 'vitest';
import { isSameSignature, signature } from './signature';

// Without white space both paths read "rm-r./build/tmp/x"; the blank after the "." ends no row, so
// it must stand in both.
test.each([
  ['wrapped between words', 'git push origin main', 'git push\norigin main', true],
  ['wrapped inside words', 'git pu\nsh origin main', 'git push ori\ngin main', true],
  ['another path', 'rm -r ./build /tmp/x', 'rm -r . /build /tmp/x', false],
  ['another path, wrapped elsewhere', 'rm -r ./build\n/tmp/x', 'rm -r . /build /tmp/x', false],
  ['a longer command', 'npm test', 'sudo npm test', false],
  ['nothing', '', 'npm test', false],
])('%s', (_, one, other, isSame) => {
  expect([isSameSignature(one, other), isSameSignature(other, one)]).toEqual([isSame, isSame]);
});

const RULE = '─'.repeat(40);
const SAID = Array.from({ length: 20 }, (_, line) => `  ${line}. part of the long answer`);
const IDLE = [...SAID, '', RULE, '❯', RULE, '  ? for shortcuts'];
/**
 * The narrow pane cuts "13. part of" inside "of", and its last 14 rows hold just seven answer
 * lines, which must match the end of the longer signature.
 */
const screens = {
  'with a hint, a draft and another footer': [
    ...SAID,
    '      ◐ medium · /effort',
    RULE,
    '❯ and',
    RULE,
    '  auto',
  ],
  'in a narrow pane': [...SAID.flatMap((row) => [row.slice(0, 12), `  ${row.slice(12)}`]), RULE, '❯', RULE],
};

test.each(Object.entries(screens))('the same answer %s', (_, rows) => {
  expect(isSameSignature(signature(IDLE), signature(rows))).toBe(true);
  // The bullet is stripped, so the word "More" has to make the difference.
  const more = rows.toSpliced(rows.indexOf(RULE) - 1, 0, '● More');
  expect(isSameSignature(signature(IDLE), signature(more))).toBe(false);
});

// Three lines are the fewest that `signature` marks as a tail below a found input box.
test.each([3, 9])('the last %i rows of an answer below the prompt that Codex 0.177.3 keeps', (height) => {
  const draw = (said: string[]) => signature(['› Build it', ...said, '', '› Ask Codex', '', '  gpt-6-sol']);
  const shown = SAID.slice(-height);
  expect(isSameSignature(draw(shown), draw(SAID))).toBe(true);
  expect(isSameSignature(draw([...shown.slice(1), '• More']), draw(SAID))).toBe(false);
});
