/*
 * Exercises the automatic and manual summaries of Summaries against a core that records what it is
 * asked. The dashboard helper fills the store with a model, the shown view and two rows, then
 * starts the watch. After that a test changes the store, consent or model and reads which texts
 * were requested. Reading empties the record, so each expectation covers only the requests since
 * the one before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type DashboardSummaryAnswer,
  type DashboardSummaryRequest,
  MODEL_CHANGED,
} from '../../../shared/terminals/dashboard';
import { workbenchViewAtom } from '../../state/cells';
import { providerStatusAtom } from '../../state/settings';
import { testWindow } from '../../state/testWindow';
import { providerStatus, result, row, SUMMARY, task } from '../gallery/samples';
import { storeRows } from '../liveRows';
import { isSummaryUnavailableAtom, Summaries } from './summaries';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ONE = row('one', { task: task('task 1'), result: result('reply 1') });
const TWO = row('two', { task: task('task 2'), result: result('reply 2') });

/**
 * Every request gets the same answer. Stored consent must be passed in here, because the
 * constructor of Summaries reads it once.
 */
function dashboard(answer: DashboardSummaryAnswer, stored = new Map<string, string>()) {
  const requests: string[] = [];
  const summarizeDashboardAgent = ({ snapshotId, revision }: DashboardSummaryRequest) => {
    // A reply is identified by its snapshot id and a task by its revision, so the record shows
    // texts such as 'reply 1' or 'task 1'.
    requests.push(`${snapshotId ?? revision}`);
    // A loop of requests would otherwise never give the test its turn back.
    return requests.length > 20 ? new Promise(() => {}) : answer;
  };
  const { window } = testWindow({ core: { summarizeDashboardAgent } });
  const { store } = window;
  const chooseModel = (model: string) => store.set(providerStatusAtom, providerStatus('maker', model));
  // The spaces are trimmed from the model's key, so this is the same model as a later 'small'.
  chooseModel(' small ');
  store.set(workbenchViewAtom, 'agent-dashboard');
  storeRows(store, [ONE, TWO]);
  const summaries = new Summaries(window, () => ({
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => stored.set(key, value),
    removeItem: (key) => stored.delete(key),
  }));
  summaries.watch();
  // Even zero milliseconds let a chain of requests run, as each answer starts the next pass.
  const askedWithin = async (ms = 0) => {
    await vi.advanceTimersByTimeAsync(ms);
    return requests.splice(0);
  };
  return { store, summaries, chooseModel, askedWithin };
}

test('texts go to a model only with consent for that model: tasks first, each once', async () => {
  const { store, summaries, chooseModel, askedWithin } = dashboard({ summary: SUMMARY });
  expect(await askedWithin()).toEqual([]);
  summaries.toggleAutoSummary('reply', true);
  summaries.toggleAutoSummary('task', true);
  // Tasks come first although replies were ticked first, because the pass looks through the scopes
  // in its own order.
  expect(await askedWithin()).toEqual(['task 1', 'task 2', 'reply 1', 'reply 2']);
  storeRows(store, [ONE, { ...TWO, result: result('reply 3') }]);
  expect(await askedWithin()).toEqual(['reply 3']);

  chooseModel('large');
  // Consent still names 'maker/small', which does not match 'maker/large'.
  expect(await askedWithin()).toEqual([]);
  summaries.toggleAutoSummary('reply', true);
  expect(await askedWithin()).toEqual(['reply 1', 'reply 3']);
  chooseModel('small');
  summaries.toggleAutoSummary('reply', true);
  // The slots kept the wording of the small model beside that of the large one, so nothing is due.
  expect(await askedWithin()).toEqual([]);
});

test('a failure is said and tried again only by hand', async () => {
  const { store, summaries, chooseModel, askedWithin } = dashboard({ error: 'No luck.' });
  summaries.toggleAutoSummary('reply', true);
  // A failed try is stored as a summary without members, so the pass takes that text as done even
  // after a minute.
  expect(await askedWithin(60_000)).toEqual(['reply 1', 'reply 2']);
  expect(store.get(isSummaryUnavailableAtom)).toBe(true);

  void summaries.runSummary(ONE, 'reply');
  // Returns at once, since the request for the first row holds the only place.
  void summaries.runSummary(TWO, 'reply');
  // The model changes while the request is under way, so its failure is neither stored nor shown.
  chooseModel('large');
  expect(await askedWithin()).toEqual(['reply 1']);
  expect(store.get(isSummaryUnavailableAtom)).toBe(false);
});

test('when the core knows a newer model the pass rests until news come, or for five seconds', async () => {
  const { store, summaries, chooseModel, askedWithin } = dashboard({ error: MODEL_CHANGED });
  summaries.toggleAutoSummary('reply', true);
  // The refusal is not stored, so the same reply is still due, and the pause keeps the pass from
  // going on to the second row.
  expect(await askedWithin(4999)).toEqual(['reply 1']);
  expect(await askedWithin(1)).toEqual(['reply 1']);
  // The key stays 'maker/small', but a new provider status is news and lifts the pause early.
  chooseModel('small');
  expect(await askedWithin()).toEqual(['reply 1']);
  expect(store.get(isSummaryUnavailableAtom)).toBe(false);
});

test('consent under the former key holds, and is withdrawn there too', async () => {
  const stored = new Map([['varnet.dashboard.autoSummaryModel.v1', 'maker/small']]);
  const { summaries, askedWithin } = dashboard({ summary: SUMMARY }, stored);
  expect(await askedWithin()).toEqual(['reply 1', 'reply 2']);
  // Withdrawal removes every key of the scope; a former key left behind would be read as consent
  // at the next start.
  summaries.toggleAutoSummary('reply', false);
  summaries.toggleAutoSummary('task', true);
  expect([...stored]).toEqual([['kest.dashboard.autoTaskRecapModel.v1', 'maker/small']]);
});
