/*
 * Drives ContentHistory with made-up times, which its methods take as arguments, and checks what
 * it keeps, cuts and forgets.
 */
import { expect, test } from 'vitest';
import { ContentHistory } from './contentHistory';

test('records the last new lines of each sample, without footers', () => {
  const history = new ContentHistory();
  const long = 'x'.repeat(200);
  history.sample(['one', '────', 'Claude Opus · 12%'], 'running', 1000);
  expect([history.isSampleDue(2999), history.isSampleDue(3000)]).toEqual([false, true]);
  history.sample(['one', 'two', 'three', 'four', 'five', long], 'waiting_input', 3000);
  // Adds no change: both lines stood in the sample before, which is remembered uncut.
  history.sample(['one', long], 'waiting_input', 5000);
  expect(history.recent(60_000, 5000).changes).toEqual([
    { at: 1000, status: 'running', addedLines: ['one'] },
    { at: 3000, status: 'waiting_input', addedLines: ['three', 'four', 'five', 'x'.repeat(140)] },
  ]);
});

test('forgets what is older than a minute', () => {
  const history = new ContentHistory();
  for (let second = 0; second < 100; second++) {
    history.noteOutput(10, second * 1000);
    history.sample([`line ${second}`], 'running', second * 1000);
  }
  const { recentBytes, changes, lastOutputAt } = history.recent(120_000, 99_000);
  // The last prune keeps seconds 39 to 99, so 61 buckets of 10 characters; the cap then leaves 16
  // of the 61 changes.
  expect({ recentBytes, changes: changes.length, lastOutputAt }).toEqual({
    recentBytes: 610,
    changes: 16,
    lastOutputAt: 99_000,
  });
  // Both ends count: seconds 89 to 99 are 11 buckets.
  expect(history.recent(10_000, 99_000).recentBytes).toBe(110);
});
