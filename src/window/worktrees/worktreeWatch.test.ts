/*
 * Runs two forced rounds of WorktreeWatch over three projects against a fake core. The fake counts
 * the calls in progress, and a subscription to the atom records each time the overviews are
 * replaced.
 */
import { expect, test, vi } from 'vitest';
import type { SharedWorktreeOverview } from '../../shared/git/worktrees';
import { sessionsAtom } from '../state/cells';
import { activeProjectIdAtom, projectsAtom } from '../state/projects/projects';
import { project, session, testWindow } from '../state/testWindow';
import { WorktreeWatch, worktreeOverviewsAtom } from './worktreeWatch';

test('projects are looked at one after the other, the active one first, and only news are shown', async () => {
  let running = 0;
  const getWorktreeOverview = async (projectPath: string): Promise<SharedWorktreeOverview> => {
    expect(running).toBe(0);
    running += 1;
    // Gives up the turn while the count is 1, so that an overlapping call would meet it.
    await new Promise((resolve) => setTimeout(resolve));
    running -= 1;
    const facts = { ok: true, isGitRepo: true, worktrees: [], scannedAtMs: 1 };
    return { projectPath, ...facts, companionSessions: [] };
  };
  const { window, called } = testWindow({ core: { getWorktreeOverview } });
  const { store } = window;
  const ids = ['a', 'b', 'c'];
  store.set(
    projectsAtom,
    ids.map((id) => project(id)),
  );
  store.set(
    sessionsAtom,
    ids.map((id) => session(id, id)),
  );
  store.set(activeProjectIdAtom, 'c');
  const shown: string[][] = [];
  store.sub(worktreeOverviewsAtom, () => shown.push([...store.get(worktreeOverviewsAtom).keys()]));
  const watch = new WorktreeWatch(window);
  watch.refresh();
  // The second entry comes at the end of the round. A refresh before that would cut the round
  // short, since a newer load stops the older one.
  await vi.waitUntil(() => shown.length === 2);
  watch.refresh();
  await vi.waitUntil(() => called('getWorktreeOverview').length === 6);
  // Leaves time for a third entry, which the unchanged facts of the second round must not cause.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(called('getWorktreeOverview').map(([path]) => path)).toEqual(
    ['c', 'a', 'b', 'c', 'a', 'b'].map((id) => `/work/${id}`),
  );
  expect(shown).toEqual([['/work/c'], ['/work/c', '/work/a', '/work/b']]);
});
