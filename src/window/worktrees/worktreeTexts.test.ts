/*
 * Checks the short texts shown for folders, ages and the state of a worktree, and the counting of
 * its sessions. Moments are passed in as plain numbers, so no test depends on the clock. The
 * language is shared state of the module under test: the test that changes it has to put English
 * back for the others.
 */
import { expect, test } from 'vitest';
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { openLanguages } from '../../shared/language';
import { formatDisplayCwd, shortCwd } from './displayPath';
import { changedText, formatAge, uncommittedText, worktreeBranchLabel } from './factTexts';
import { mergeWorktreeSessions, summarizeWorktreeSessions } from './sessionCounts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

// The project folder is given with a trailing slash, which must not matter. Below it, up to two
// levels are shown in full and deeper ones lose their middle.
test.each([
  ['/home/u/app', './'],
  ['/home/u/app/src', './src'],
  ['/home/u/app/src/net', './src/net'],
  ['/home/u/app/src/net/tcp/io', './src/…/io'],
  ['/home/u/other/x', '…/other/x'],
  ['/home/u', '/home/u'],
  ['/tmp', '/tmp'],
  ['/', '/'],
  ['C:\\Users\\me\\app', '…/me/app'],
  ['a/b', 'a/b'],
  ['', ''],
])('the folder %j is shown as %j', (folder, text) => {
  expect(formatDisplayCwd(folder, '/home/u/app/').text).toBe(text);
});

test('a short folder stays as it is', () => {
  expect([shortCwd('/home/u'), shortCwd('C:\\Users\\me\\app')]).toEqual(['/home/u', '…/me/app']);
});

// Ages are rounded down, and hours go on until 48: one millisecond less is still 47h, while 71
// hours are two full days. A moment in the future reads as less than a minute.
test.each([
  [-MINUTE, '<1m'],
  [MINUTE, '1m'],
  [HOUR - 1, '59m'],
  [48 * HOUR - 1, '47h'],
  [71 * HOUR, '2d'],
])('an age of %i ms', (age, text) => {
  expect(formatAge(0, age)).toBe(text);
});

test('what a worktree says of itself', () => {
  const facts = { branch: null, shortHead: 'abcdef1', existsOnDisk: true } as WorktreeOverviewEntry;
  expect(worktreeBranchLabel(facts)).toBe('detached@abcdef1');
  expect(uncommittedText({ ...facts, uncommittedCount: null })).toBe('Git status unknown');
  // A missing folder outranks the two uncommitted files.
  expect(uncommittedText({ ...facts, existsOnDisk: false, uncommittedCount: 2 })).toBe('Folder missing');
  const changed = (lastFileChangeMs: number | null, lastGitActivityMs: number | null) =>
    changedText({ ...facts, lastFileChangeMs, lastGitActivityMs }, 10 * MINUTE);
  // At equal times the file change is named. Now is minute 10, so a change at minute 1 is 9
  // minutes old.
  expect(changed(MINUTE, MINUTE)).toBe('Files changed 9m ago');
  expect(changed(MINUTE, 2 * MINUTE)).toBe('Last commit or checkout 8m ago');
  expect(changed(null, null)).toBe('No recorded change');
});

test("an age speaks the reader's language", () => {
  const speak = (selected: string) => {
    const stored = JSON.stringify({ selected, packs: [] });
    openLanguages(() => ({ getItem: () => stored, setItem: () => {} }));
  };
  speak('zh-TW');
  const facts = { lastFileChangeMs: 0, lastGitActivityMs: null } as WorktreeOverviewEntry;
  const texts = [0, 9 * MINUTE, 3 * HOUR, 48 * HOUR].map((now) => changedText(facts, now));
  // The texts are already made, so English is back before the comparison can fail.
  speak('en');
  expect(texts).toEqual([
    '檔案變更：不到 1 分鐘前',
    '檔案變更：9 分鐘前',
    '檔案變更：3 小時前',
    '檔案變更：2 天前',
  ]);
});

test('sessions count in the innermost worktree that is still there, and once in both windows', () => {
  const worktrees = ['/app', '/app/.worktrees/a'].map((path) => ({ path, existsOnDisk: true }));
  const session = { id: '1', cwd: '/app/.worktrees/a/src' };
  const companions = [
    { ...session, lastStatus: 'running' as const },
    { id: '2', cwd: '/app/.worktrees/a', lastStatus: 'needs_attention' as const },
    { id: '3', cwd: '/app/.worktrees/removed' },
  ];
  const sessions = mergeWorktreeSessions([session], companions);
  const count = (path: string) => summarizeWorktreeSessions(path, worktrees, sessions);
  // Session 1 is kept in its local form, which has no status, so the companion's 'running' is
  // dropped and working is 0. Session 2 is the one that needs its user.
  expect(count('/app/.worktrees/a/')).toEqual({ total: 2, working: 0, needsUser: 1 });
  // Session 3 lies below /app, but in a worktree that is not listed, and /app does not get it
  // either.
  expect(count('/app').total).toBe(0);
});
