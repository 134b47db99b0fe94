/*
 * Tests how reported statuses become alerts, session states and answers to prompts. Each test
 * builds its own bench with two sessions, of which 'a' is active, pushes partial events through
 * StatusEvents and then reads the store or the recorded calls to the core.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PtyStatusEvent } from '../../../shared/terminals/records';
import { activeSessionIdAtom, sessionsAtom } from '../cells';
import { Projects } from '../projects/projects';
import { Sessions } from '../sessions/sessions';
import { settingsSnapshotAtom } from '../settings';
import { session, testWindow } from '../testWindow';
import { notificationsAtom, unacknowledgedCountAtom } from './alerts';
import { StatusEvents } from './statusEvents';

// The bench replaces the global document, so it is put back after each test.
afterEach(() => void vi.unstubAllGlobals());

function bench(hasFocus = false) {
  // There is no page here, and the alert code asks the document only for its focus.
  vi.stubGlobal('document', { hasFocus: () => hasFocus });
  const { window, called } = testWindow({ core: { respondPermission: () => true } });
  const { store } = window;
  store.set(sessionsAtom, [session('a', 'p'), session('b', 'p')]);
  store.set(activeSessionIdAtom, 'a');
  const events = new StatusEvents(window, new Sessions(window, new Projects(window)));
  // Unless a test says otherwise, the event is a failure of 'a' that asks for an alert.
  const push = (event: Partial<PtyStatusEvent>) =>
    events.pushStatusNotification({ sessionId: 'a', status: 'exited', reason: '', notify: true, ...event });
  return { store, called, events, push };
}

test('a failure becomes an alert, one for each that says something else', () => {
  const { store, push } = bench();
  push({ snippet: 'one' });
  push({ snippet: 'one' });
  push({ snippet: 'two' });
  push({ sessionId: 'b', status: 'completed' });
  push({ sessionId: 'b', notify: false });
  push({ sessionId: 'unknown' });
  // The second 'one' took the place of the first, and neither 'completed', nor an event without
  // notify, nor an unknown session added anything.
  expect(store.get(notificationsAtom).map(({ snippet }) => snippet)).toEqual(['two', 'one']);
  // Session 'b' has 'exited' from the event without notify: its status is kept even when no alert
  // is made.
  expect(store.get(sessionsAtom).map(({ lastStatus }) => lastStatus)).toEqual(['exited', 'exited']);
});

test('who looks at the terminal has seen its alert; who wants none gets none', () => {
  const { store, push } = bench(true);
  push({});
  push({ sessionId: 'b' });
  // Both alerts are in the list, but only 'a' is active in the focused window, so that of 'b'
  // stays unread.
  expect(store.get(unacknowledgedCountAtom)).toBe(1);
  const settings = { notifications: { notify_on_error: false } };
  store.set(settingsSnapshotAtom, { path: '', rawText: '', settings });
  push({ sessionId: 'b', snippet: 'again' });
  expect(store.get(notificationsAtom)).toHaveLength(2);
});

test('an answer names the prompt that the user has seen, and goes nowhere without one', async () => {
  const { called, events, push } = bench();
  push({ status: 'waiting_permission', promptId: 7 });
  await events.answerPermission('a', 'approve');
  // Without a promptId the event removes the prompt kept for 'a', so the second answer finds none
  // and the core is called only once.
  push({ status: 'waiting_permission', snippet: 'Which database?' });
  expect(await events.answerPermission('a', 'approve')).toBe(false);
  expect(called('respondPermission')).toEqual([['a', 'approve', 7]]);
});
