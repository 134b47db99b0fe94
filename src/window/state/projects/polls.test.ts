/*
 * Drives the poll loop with fake timers against a scripted backend and checks when a project list
 * is applied, dropped or asked for in full. Starting sends the first poll at once, advancing by 0
 * ms lets its answer settle, and each further 2500 ms is one tick of the timer. The stub's entries
 * are swapped between ticks to change what the next poll gets.
 */
import { expect, test, vi } from 'vitest';
import { project, testWindow } from '../testWindow';
import { backendReadyAtom } from './backendClient';
import { Polls } from './polls';
import { allProjectsAtom, isProjectStoreUnreadableAtom, Projects } from './projects';

test('a project store that cannot be read changes nothing, and the hub page looks again once it can', async () => {
  vi.useFakeTimers();
  // Without a `state` in the answer the poller remembers none, so a tick does not sort from the
  // local list and the count of `reconciled` stays at 1.
  const list = { ok: true, projects: [project('a')] };
  const backend: Record<string, unknown> = { '/api/projects': list };
  const { window, called } = testWindow({ backend });
  const reconciled = vi.fn();
  window.store.set(backendReadyAtom, true);
  const stop = new Polls(window, new Projects(window), reconciled).start();
  await vi.advanceTimersByTimeAsync(0);
  backend['/api/projects'] = { ok: true, projects: [], store_unreadable: true };
  await vi.advanceTimersByTimeAsync(2500);
  expect(window.store.get(allProjectsAtom)).toEqual(list.projects);
  expect(reconciled).toHaveBeenCalledTimes(1);
  expect(window.store.get(isProjectStoreUnreadableAtom)).toBe(true);
  backend['/api/projects'] = list;
  await vi.advanceTimersByTimeAsync(2500);
  // The list is the same as before the failure, so its fingerprint asks for no reload; this one
  // comes from the failed poll that went before.
  expect(called('hub.reload')).toHaveLength(1);
  expect(window.store.get(isProjectStoreUnreadableAtom)).toBe(false);
  stop();
  vi.useRealTimers();
});

test('a list that was asked for before a change sorts no terminals: it would end those of a new project', async () => {
  vi.useFakeTimers();
  let answer = (_: unknown) => {};
  const asked = new Promise((resolve) => {
    answer = resolve;
  });
  const { window } = testWindow({ backend: { '/api/projects': asked } });
  const projects = new Projects(window);
  const reconciled = vi.fn();
  window.store.set(backendReadyAtom, true);
  const stop = new Polls(window, projects, reconciled).start();
  // The open request noted turn 0; the turn is now 1, so its answer is dropped before the list is
  // applied or sorted.
  projects.nextTurn();
  answer({ ok: true, projects: [project('a')] });
  await vi.advanceTimersByTimeAsync(0);
  expect(reconciled).not.toHaveBeenCalled();
  stop();
  vi.useRealTimers();
});

test('a poll names the state that the window knows, unless the list has changed here since', async () => {
  vi.useFakeTimers();
  const backend = {
    '/api/projects': { ok: true, projects: [project('a')], state: 'first' },
    '/api/setup/live-connection': { ok: true },
  };
  const { window, called } = testWindow({ backend });
  const projects = new Projects(window);
  window.store.set(backendReadyAtom, true);
  const stop = new Polls(window, projects, vi.fn()).start();
  await vi.advanceTimersByTimeAsync(2500);
  projects.nextTurn();
  await vi.advanceTimersByTimeAsync(2500);
  // The second poll names 'first' because the turn is still 0. `nextTurn` then parts the
  // remembered state from the current turn, and the third poll asks for the full list.
  expect(called('GET /api/projects')).toEqual([[{ known: '' }], [{ known: 'first' }], [{ known: '' }]]);
  // The timer does not ask for the board itself: one request comes from the start and one follows
  // each project answer.
  expect(called('GET /api/setup/live-connection').length).toBeGreaterThan(2);
  stop();
  vi.useRealTimers();
});

test('while no news comes, the terminals are still sorted, and a board that was not answered for is asked for again', async () => {
  vi.useFakeTimers();
  const list = { ok: true, projects: [project('a')], state: 'first' };
  const backend: Record<string, unknown> = { '/api/projects': list };
  const { window, called } = testWindow({ backend });
  const projects = new Projects(window);
  const reconciled = vi.fn();
  window.store.set(backendReadyAtom, true);
  const stop = new Polls(window, projects, reconciled).start();
  await vi.advanceTimersByTimeAsync(0);
  backend['/api/setup/live-connection'] = { ok: true };
  await vi.advanceTimersByTimeAsync(2500);
  // The unanswered board request clears the remembered state, so the second poll names none
  // either.
  expect(called('GET /api/projects')).toEqual([[{ known: '' }], [{ known: '' }]]);
  // This request stays open, so later calls of `reconciled` can only come from the tick, which
  // sorts the list already here.
  backend['/api/projects'] = new Promise(() => {});
  await vi.advanceTimersByTimeAsync(2500);
  reconciled.mockClear();
  projects.nextTurn();
  await vi.advanceTimersByTimeAsync(2500);
  expect(reconciled).toHaveBeenCalledTimes(1);
  stop();
  vi.useRealTimers();
});
