/*
 * Runs provider requests from one window of a test workbench and checks both the answer and what a
 * second window hears. The table pairs successes with refusals, which must send no event.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { TestWorkbench } from '../../app/workbench.fixture';
import type { FakeWindow } from '../../desktop/fake';
import { providerRequests } from './providers';

let workbench: TestWorkbench;
let arm: FakeWindow;
let other: FakeWindow;

beforeEach(async () => {
  workbench = new TestWorkbench();
  workbench.requests.add(providerRequests({ ...workbench, suppressAutoOpen: false }));
  arm = await workbench.open('kest-arm');
  other = await workbench.open('kest-desktop');
});
afterEach(() => workbench.dispose());

// Columns are request, payload, expected ok and the events in order. configureProvider expects the
// settings event before the provider event, so swapping the two sends breaks its row.
it.each([
  ['saveProviderKey', { provider: 'groq', apiKey: 'very-secret' }, true, ['onProviderUpdated']],
  ['saveProviderKey', { provider: 'groq' }, false, []],
  ['configureProvider', { model: 'other' }, true, ['onSettingsUpdated', 'onProviderUpdated']],
  ['configureProvider', { model: 7 }, false, []],
  ['cancelCodexLogin', undefined, true, ['onProviderUpdated']],
  ['submitCodexLoginCode', undefined, false, []],
  ['applyInitialProviderSetup', undefined, false, []],
])('%s with %j goes well: %s, and the other window hears %j', async (name, sent, ok, events) => {
  const answer = await arm.request(name, sent);
  expect(answer).toMatchObject({ ok });
  // The asking window must receive no event of its own, since it has the answer.
  expect([arm.sent, other.sent.map((event) => event.name)]).toEqual([[], events]);
  // Searches answer and events as text, so a leaked key is found at any depth.
  expect(JSON.stringify([answer, other.sent])).not.toContain('very-secret');
});
