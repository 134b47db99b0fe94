/*
 * Covers the polling of live rows and the atoms derived from them, on fake timers and a store from
 * testWindow. The first two tests run pollRows against a core whose answers the test controls or
 * which offers none. The last two put rows in with storeRows and read the groups, queue, counts
 * and latest activity back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AutopilotEntry } from '../../shared/autopilot/goalRuns';
import type { AgentDashboardRow } from '../../shared/terminals/dashboard';
import { autopilotEntriesAtom } from '../frame/cells';
import { sessionsAtom } from '../state/cells';
import { completeCore } from '../state/core';
import { projectsAtom } from '../state/projects/projects';
import { project, session, testWindow } from '../state/testWindow';
import { asking, row } from './gallery/samples';
import { hasLoadErrorAtom, liveRowsAtom, pollRows, storeRows } from './liveRows';
import { agentCountsAtom, attentionQueueAtom, dashboardGroupsAtom, latestActivityAtom } from './overview';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The async form also lets promises settle between timers. The poll needs this, because it awaits
 * the core before it sets its next timer.
 */
const after = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test('the poll waits for each answer, keeps its rows through a failure and drops what comes after its end', async () => {
  // Each request replaces this with its own resolver, so a call to it answers the newest request.
  let settle: (rows: AgentDashboardRow[] | Promise<never>) => void = () => {};
  const getAgentDashboard = () => new Promise((resolve) => (settle = resolve));
  const { window, called } = testWindow({ core: { getAgentDashboard } });
  const { get } = window.store;
  const stop = pollRows(window);
  await after(5000);
  expect(called('getAgentDashboard')).toHaveLength(1);

  // Builds new objects at each call, so that rows equal only in content must be recognised as
  // unchanged.
  const answer = () => [row('one', { workMessage: { key: 'dashboard.work.manual', text: 'fix it' } })];
  settle(answer());
  await after(1000);
  const rows = get(liveRowsAtom);
  expect(rows.get('one')?.work).toBe('User requested: fix it');
  // A promise resolved with a rejected one rejects too, so this request fails.
  settle(Promise.reject(new Error('gone')));
  await after(1000);
  expect(get(hasLoadErrorAtom)).toBe(true);
  settle(answer());
  await after(1000);
  expect(get(hasLoadErrorAtom)).toBe(false);

  stop();
  // Answers the fourth request, which was already under way when the poll was stopped.
  settle([]);
  await after(5000);
  expect(get(liveRowsAtom)).toBe(rows);
  expect(called('getAgentDashboard')).toHaveLength(4);
});

test('a page without the core neither polls nor complains', async () => {
  const { store } = testWindow().window;
  pollRows({ store, core: completeCore({}) });
  await after(0);
  expect([store.get(hasLoadErrorAtom), vi.getTimerCount()]).toEqual([false, 0]);
});

test('agents are grouped by project, and each is counted once', () => {
  const { store } = testWindow().window;
  const agent = (id: string, projectId: string) => session(id, projectId, { agentType: 'claude' });
  store.set(projectsAtom, [project('a'), project('b')]);
  // No project has the id 'gone', so 'stray' falls into the last group. The shell is no agent and
  // appears nowhere.
  store.set(sessionsAtom, [
    agent('stray', 'gone'),
    agent('wonders', 'b'),
    session('shell', 'a'),
    ...['asks', 'done', 'silent'].map((id) => agent(id, 'a')),
  ]);
  // 'silent' gets no row and the last row has no session, so neither is counted.
  storeRows(store, [
    row('stray', { status: 'running' }),
    row('wonders', { question: 'Which one?' }),
    row('asks', asking('asks', 'make')),
    row('done'),
    row('of another window'),
  ]);
  expect(
    store.get(dashboardGroupsAtom).map(({ name, sessions }) => `${name}: ${sessions.map(({ id }) => id)}`),
  ).toEqual(['a: asks,done,silent', 'b: wonders', 'Other sessions: stray']);
  // The queue follows the groups, not the rows: 'asks' of project a precedes 'wonders'.
  expect(store.get(attentionQueueAtom).map(({ session }) => session.id)).toEqual(['asks', 'wonders']);
  // 'wonders' is completed but has a question, so it counts as attention and not as done.
  expect(store.get(agentCountsAtom)).toEqual({ attention: 2, running: 1, done: 1 });
  store.set(hasLoadErrorAtom, true);
  expect(store.get(attentionQueueAtom)).toEqual([]);
});

test('a card tells of the newest act of the Autopilot, but of none before its launch', () => {
  const { store } = testWindow().window;
  const entry = (sessionId: string, at: number) =>
    ({ sessionId, at: new Date(at).toISOString() }) as AutopilotEntry;
  storeRows(store, [row('old'), row('relaunched', { startedAt: 25 })]);
  // Entries stand newest first, and the first that fits wins. The one at 20 precedes the launch at
  // 25 and is dropped.
  store.set(autopilotEntriesAtom, [entry('old', 30), entry('relaunched', 20), entry('old', 10)]);
  expect([...store.get(latestActivityAtom).values()]).toEqual([entry('old', 30)]);
});
