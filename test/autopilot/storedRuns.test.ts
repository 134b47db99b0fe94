/*
 * Changes a sample run one member at a time, passes it through repairRun and renders the result as
 * the reports page. pathsIn finds the members and withChange makes a changed copy for each, so a
 * member added to the sample is tested without further work. Rendering to static markup is enough
 * to find values on which the page throws.
 */
import { Provider } from 'jotai';
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { repairRun } from '../../src/core/autopilot/runs/repairRun';
import type { GoalRun } from '../../src/shared/autopilot/goalRuns';
import { COMPLETED } from '../../src/window/autopilot/gallery/samples';
import { Reports } from '../../src/window/autopilot/runs/Reports';
import { AutopilotProvider } from '../../src/window/autopilot/state/context';
import { goalRunsAtom } from '../../src/window/autopilot/state/lists';
import { testAutopilot } from '../../src/window/autopilot/testAutopilot';

// What another version has stored, from the file to the page.

const participants = COMPLETED.participants.map((participant) => ({
  ...participant,
  healthCheck: { at: '', status: 'stalled', summary: 'No output', reason: '', reviewer: '' },
}));
/**
 * The health check is added so that its members are tried as well. An undefined plan vanishes in
 * the JSON copy, but its name is still yielded as a path and gets the odd values too.
 */
const SAMPLE: object = { ...COMPLETED, participants, advancedPlan: undefined };

/** The paths of all members, below lists too. */
function* pathsIn(value: unknown, path: string[] = []): Generator<string[]> {
  // Lists and objects are yielded themselves before their members: { a: [{ b: 1 }] } gives a, a.0
  // and a.0.b.
  if (path.length > 0) yield path;
  if (typeof value !== 'object' || value === null) return;
  for (const [name, member] of Object.entries(value)) yield* pathsIn(member, [...path, name]);
}

function withChange(path: string[], value: unknown) {
  // A deep copy, because the change is written in place and SAMPLE serves every case.
  const run = JSON.parse(JSON.stringify(SAMPLE));
  const owner = path.slice(0, -1).reduce((record, name) => record[name], run);
  owner[path.at(-1) ?? ''] = value;
  return run;
}

/** The history, the report and the chat of a run, as the dialog shows them. */
function draw(run: GoalRun): string {
  const { window, store } = testAutopilot();
  store.set(goalRunsAtom, [run]);
  const provided = createElement(AutopilotProvider, { value: window }, createElement(Reports));
  return renderToStaticMarkup(createElement(Provider, { store }, provided));
}

test('a stored run can be read, whichever of its members another version has written', () => {
  const unreadable: string[] = [];
  for (const path of pathsIn(SAMPLE)) {
    for (const value of ['future', 7, [{ en: 'future' }]]) {
      const run = withChange(path, value);
      // Without these two it is no run.
      if (typeof run.id !== 'string' || typeof run.goal !== 'string') continue;
      // Repairs the run in place, and draw gets the same object.
      repairRun(run);
      try {
        draw(run);
      } catch (error) {
        // Collected instead of thrown, so that one failure names each unreadable member and value.
        unreadable.push(`${path.join('.')} = ${JSON.stringify(value)}: ${error}`);
      }
    }
  }
  expect(unreadable).toEqual([]);
});

test.each([
  'status',
  'participants.0.state',
  'participants.0.healthCheck.status',
  'commands.0.kind',
  'chatMessages.1.proposals.0.kind',
  'chatMessages.1.proposals.0.status',
])('a word that only another version knows stays, and is shown as it stands: %s', (path) => {
  const run = withChange(path.split('.'), 'future');
  // False goes with a run left as it was, which the next line compares with a fresh copy.
  expect(repairRun(run)).toBe(false);
  expect(run).toEqual(withChange(path.split('.'), 'future'));
  expect(draw(run)).toContain('future');
});
