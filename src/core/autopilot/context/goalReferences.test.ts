/*
 * Checks which words of a goal count as files, what is read from them, and when reading fails. The
 * tests share one temporary folder and go through `readCombinedGoalContext`, so they see the
 * finished text and not the steps between. Without `filesSoFar` a file that cannot be read rejects
 * the call; with it the file is only named with a reason.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readCombinedGoalContext } from './goalReferences';

const cwd = mkdtempSync(join(tmpdir(), 'goal-'));
mkdirSync(join(cwd, 'docs'));
/**
 * Each file meets one rule. The leading mark of 'plan.md' is dropped in decoding, 'binary' holds a
 * zero byte, and 'big' is one byte over 65,536. 'long' passes that limit but not the 32,000
 * characters of the whole context.
 */
const FILES = {
  'plan.md': '\ufeffPLAN',
  'my notes': 'NOTES',
  my_notes: 'MINE',
  binary: 'a\0',
  big: 'x'.repeat(65_537),
  long: 'x'.repeat(40_000),
};
for (const [name, text] of Object.entries(FILES)) writeFileSync(join(cwd, name), text);
afterAll(() => rmSync(cwd, { recursive: true }));

test.each([
  ['plan.md', ['PLAN']],
  ['plan.md please, a@plan.md', []],
  ["Follow @plan.md, then @'my notes' and @./plan.md", ['PLAN', 'NOTES']],
  ['Move the store to @/lib/store, from @/lib, and use @/ in imports', []],
  ['/review', []],
  ['An e-mail address must contain an @.', []],
  ['https://example.com/plan.md', []],
  ['请按照 @plan.md，实现购物车。', ['PLAN']],
  [`Follow @${cwd}/my_notes`, ['MINE']],
  ['Upgrade @angular/core; ask @anna, @bo, @cy, @di or @ed about @plan.md。', ['PLAN']],
])('%j is given with %j', async (globalGoal, texts) => {
  const context = await readCombinedGoalContext({ globalGoal, cwd });
  // Takes the first line behind each opening marker, so a goal without files gives an empty list.
  expect(context.match(/(?<=<<< goal file >>>\n).*/g) ?? []).toEqual(texts);
});

test.each([
  ['See @gone.md, then', /ENOENT/],
  ['@"gone"', /ENOENT/],
  ['按照 @gone.md实现', /ENOENT/],
  ['Follow @/lib/plan.md', /ENOENT/],
  ['Follow @"/lib"', /not a regular file/],
  ['@docs', /not a regular file: docs/],
  ['@binary', /is not text/],
  ['@big', /64 KiB/],
  ['@long', /exceeds 32000/],
  ['@a.md @b.md @c.md @d.md @e.md @f.md', /at most five/],
])('%j cannot be read', (globalGoal, error) =>
  expect(readCombinedGoalContext({ globalGoal, cwd })).rejects.toThrow(error),
);

test("a file of both goals stands once, under the agent's", async () => {
  // 'plan.md' needs no "@" here because it is the whole goal.
  const context = await readCombinedGoalContext({ agentGoal: 'plan.md', globalGoal: 'Do @plan.md', cwd });
  expect(context).toMatch(/^Agent-specific.*PLAN\n<<< end goal file >>>\n\nGlobal.*:\nDo @plan.md$/s);
});

test('a locked plan names no files and has no limits', async () => {
  const lockedPlan = `Done criteria:\n- imports use @/lib/cart and @docs\n${'x'.repeat(33_000)}`;
  const agentGoal = `Assigned focus: @plan.md\n\n${lockedPlan}`;
  const context = await readCombinedGoalContext({ agentGoal, globalGoal: 'Add a cart', lockedPlan, cwd });
  expect(context).toContain(
    `${lockedPlan}\nReferenced file: ${join(cwd, 'plan.md')}\n<<< goal file >>>\nPLAN`,
  );
});

test('once a goal runs, no file that it names fails: what cannot be given is named with what has become of it', async () => {
  const names = ['gone.md', 'a', 'docs', 'plan.md', 'binary', 'big', 'long', 'my_notes'];
  const globalGoal = names.map((name) => `@${name}`).join(' ');
  // 'a' has no ending and does not exist, so it counts as a file only because the goal has named
  // it before.
  const filesSoFar = new Set([join(cwd, 'a')]);
  const read = () => readCombinedGoalContext({ globalGoal, cwd, filesSoFar });
  const context = await read();
  // 'long' does not fit into the room that is left, but the shorter 'my_notes' behind it still
  // does.
  expect(context.match(/(?<=<<< goal file >>>\n).*/g)).toEqual(['PLAN', 'MINE']);
  expect(context.match(/\w+(?:\.md)? \(it is .*/g)).toEqual([
    'gone.md (it is gone)',
    'a (it is gone)',
    'docs (it is a folder)',
    'binary (it is no readable text)',
    'big (it is too long)',
    'long (it is too long)',
  ]);
  // Once 'a' exists it is shown, though empty, and the differing text tells a reviewer that the
  // goal has changed.
  writeFileSync(join(cwd, 'a'), '');
  expect(await read()).not.toBe(context);
});
