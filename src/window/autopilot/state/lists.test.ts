/*
 * Tests how pushed and loaded Autopilot data reaches the cells that the frame draws from,
 * including which values must keep their identity.
 */
import { expect, test } from 'vitest';
import {
  activeAutopilotGoalRunsAtom,
  autopilotEntriesAtom,
  sessionActiveGoalMapAtom,
  totalPendingAutopilotDecisionsAtom,
} from '../../frame/cells';
import { COMPLETED, GATE_FAILURE, QUESTION, RUNNING } from '../gallery/samples';
import { heldRequest, testAutopilot } from '../testAutopilot';

test('badges and counts follow the lists, and are left alone by a change that they do not show', () => {
  const { store, push } = testAutopilot();
  push('onAutopilotGoalRunsUpdated', [RUNNING, COMPLETED]);
  push('onAutopilotDecisionsUpdated', [QUESTION]);
  push('onAutopilotGoalDecisionsUpdated', [GATE_FAILURE]);
  // A payload that is no list is ignored, so the gate failure still counts: one question and one
  // failure make the total of 2.
  push('onAutopilotGoalDecisionsUpdated', null);
  const [runs, badges] = [store.get(activeAutopilotGoalRunsAtom), store.get(sessionActiveGoalMapAtom)];
  expect(runs).toMatchObject([{ tag: 'G2', participantCount: 2 }]);
  expect([...badges.values()]).toMatchObject([{ pendingDecisionCount: 1 }, { pendingDecisionCount: 0 }]);
  expect(store.get(totalPendingAutopilotDecisionsAtom)).toBe(2);

  // The clone shares no object with the first push and differs in a field the badges leave out, so
  // `toBe` proves a comparison by content.
  push('onAutopilotGoalRunsUpdated', structuredClone([{ ...RUNNING, reviewerCalls: 12 }, COMPLETED]));
  expect(store.get(activeAutopilotGoalRunsAtom)).toBe(runs);
  expect(store.get(sessionActiveGoalMapAtom)).toBe(badges);
});

test('entries that were pushed before the report has loaded stand first and once; 500 are kept', async () => {
  const { request, answer } = heldRequest();
  const { store, push } = testAutopilot({ getAutopilotReport: request });
  push('onAutopilotEntry', { id: 'new' });
  answer([{ id: 'new' }, { id: 'old' }]);
  await expect.poll(() => store.get(autopilotEntriesAtom)).toEqual([{ id: 'new' }, { id: 'old' }]);
  // With the two entries already there, 499 more make 501. The oldest, "old", falls off, which
  // leaves id 0 at index 498 and "new" at 499.
  for (let id = 0; id < 499; id++) push('onAutopilotEntry', { id });
  expect(store.get(autopilotEntriesAtom).slice(498)).toEqual([{ id: 0 }, { id: 'new' }]);
  push('onAutopilotCleared');
  expect(store.get(autopilotEntriesAtom)).toEqual([]);
});
