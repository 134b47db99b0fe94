/*
 * Tests how stopping and continuing a goal affect each other and the page on show. The stop
 * request is held open until a test answers it, so the test can act while the stop is pending.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { activeTabAtom, localErrorAtom, selectedReportIdAtom } from '../state/dialog';
import { heldRequest, testAutopilot } from '../testAutopilot';
import { handleContinueGoal, handleStopGoal } from './actions';

/**
 * Takes the listeners that the handlers add globally, so a test can send a key press to them. A
 * new one for each test keeps old listeners out.
 */
let page: EventTarget;
beforeEach(() => {
  page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
});
afterEach(() => void vi.unstubAllGlobals());

test('a stop holds back every other stop and continue, and leads to its report unless it fails', async () => {
  const { request, answer } = heldRequest();
  const { window, store, called } = testAutopilot({
    stopAutopilotGoal: request,
    continueAutopilotGoal: () => ({ ok: false, error: 'No live agents.' }),
  });
  // Not awaited, so the stop is still pending during the next two calls.
  const failing = handleStopGoal(window, 'first');
  await handleStopGoal(window, 'second');
  await handleContinueGoal(window, 'second');
  answer(Promise.reject(new Error('The core is gone.')));
  await failing;
  // The null also proves that the continue was held back: had it gone through, its error would
  // stand here.
  expect([store.get(activeTabAtom), store.get(localErrorAtom)]).toEqual(['goals', null]);

  // A second try works only if the failed stop has released its hold.
  const stopping = handleStopGoal(window, 'first');
  answer({ ok: true });
  await stopping;
  // No "second" here: that stop never reached the core.
  expect(called('stopAutopilotGoal')).toEqual([['first'], ['first']]);
  expect([store.get(activeTabAtom), store.get(selectedReportIdAtom)]).toEqual(['report', 'first']);
  await handleContinueGoal(window, 'second');
  expect(store.get(localErrorAtom)).toBe('No live agents.');
});

test('who has gone on to something else meanwhile is not taken away from it', async () => {
  const { request, answer } = heldRequest();
  const { window, store } = testAutopilot({ stopAutopilotGoal: request });
  const stopping = handleStopGoal(window, 'first');
  // The key press comes while the stop is pending, so its success no longer switches to the
  // report.
  page.dispatchEvent(new Event('keydown'));
  answer({ ok: true });
  await stopping;
  expect(store.get(activeTabAtom)).toBe('goals');
});
