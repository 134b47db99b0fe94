/*
 * Plays real tours against a test window whose core answers on demand, to pin down what happens
 * when clicks, hub changes and late answers overlap. Fake timers hold back the run's delayed
 * advances until a test lets them fire.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_ONBOARDING_STATE, type GuidedTourId } from '../../../shared/settings/onboarding';
import { HUB_MODAL_CLOSED, HubLink, hubModalStateAtom } from '../../hub/hubLink';
import { workbenchViewAtom } from '../../state/cells';
import { testWindow } from '../../state/testWindow';
import { isToursDialogOpenAtom, runningTourAtom, startMicroTour } from '../layers';
import { TourRun } from './tourRun';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A tour that was started in the settings, beside a core that answers when it is told to. */
function play(tourId: GuidedTourId, startStep = 0) {
  let settle = (_works: boolean) => {};
  // The executor runs at once, so `settle` is the real one before play() goes on. Both core calls
  // share this promise, and one answer settles both.
  const promise = new Promise((resolve, reject) => {
    settle = (works) => (works ? resolve(DEFAULT_ONBOARDING_STATE) : reject(new Error('The disk is full')));
  });
  const { window, called } = testWindow({
    core: { markTourSeen: () => promise, updateOnboardingState: () => promise },
  });
  const { store } = window;
  // Set before the TourRun is made, because its constructor records the view that Skip must bring
  // back.
  store.set(workbenchViewAtom, 'settings');
  startMicroTour(store, tourId, startStep);
  const run = new TourRun(window, new HubLink(window), tourId, startStep);
  run.start();
  const answer = (works = true) => {
    settle(works);
    return vi.runAllTimersAsync();
  };
  return { run, store, called, answer, step: () => store.get(run.stepAtom).id };
}

test('a click on the control and then Next is one step', () => {
  const { run, step } = play('first-project');
  run.controlClicked();
  // Showing the second step clears the timer the click had set. Were it left, runAllTimers would
  // carry the tour to the third.
  run.advanceStepOrFinish();
  vi.runAllTimers();
  expect(step()).toBe('first-arm-2');
});

test('after Skip nothing changes the view again, and a core that fails does not keep the tour open', async () => {
  const { run, store, called, answer } = play('quick-start', 1);
  run.controlClicked();
  run.handleCloseCleanly();
  run.advanceStepOrFinish();
  run.back();
  run.handleReturnToCatalog();
  await answer(false);
  expect(store.get(workbenchViewAtom)).toBe('settings');
  expect([store.get(runningTourAtom), store.get(isToursDialogOpenAtom)]).toEqual([null, false]);
  expect(called('updateOnboardingState')).toMatchObject([[{ toursDismissed: true }]]);
  expect(called('markTourSeen')).toEqual([]);
});

test('a tour that waits for the core at its end leaves the next one alone', async () => {
  const { run, store, called, answer } = play('first-project', 99);
  // Index 99 falls back to the last step, and showing that step already records the tour.
  expect(called('markTourSeen')).toEqual([['first-project:kest-arm']]);
  run.advanceStepOrFinish();
  // Turns 'leaving' into 'gone', so the late answer does not clear the new tour.
  run.stop();
  startMicroTour(store, 'quick-actions');
  await answer();
  expect(store.get(runningTourAtom)?.tourId).toBe('quick-actions');
});

test.each([
  [['new'], 'first-arm-3'],
  [['edit'], 'first-arm-2'],
  [['import', 'new'], 'first-arm-3'],
  [['new', 'closed'], 'first-arm-2'],
] as const)("the hub's dialog going through %j leads to %s", (modes, expected) => {
  // Index 1 waits for 'new'. Another mode after it cancels the advance, so 'new' then 'closed'
  // stays on the second step.
  const { store, step } = play('first-project', 1);
  for (const mode of modes) {
    store.set(hubModalStateAtom, mode === 'closed' ? HUB_MODAL_CLOSED : { open: true, mode });
  }
  vi.runAllTimers();
  expect(step()).toBe(expected);
});
