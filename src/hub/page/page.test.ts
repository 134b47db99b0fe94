/*
 * Checks Page and ProjectWork against hand-made backends, without a service or a drawn page. The
 * tests cover which of several overlapping answers stays in the store, when an equal list keeps
 * the old object, and the order of steps in a deletion.
 */
import { expect, test } from 'vitest';
import type { HubNotice } from '../../shared/hubMessages';
import { type EnrichedProject, FOLDER_IN_USE } from '../../shared/projects/records';
import { ProjectWork } from '../projects/projectWork';
import type { Backend } from './backend';
import { Page } from './page';
import { payloadAtom } from './state';

const window = { isFramed: false, tell: () => {}, listen: () => () => {} };
const parameters = { persona: undefined, view: 'projects', settingsProjectId: undefined } as const;

test('a slow look at the projects does not hide what became known after it', async () => {
  // Collects the resolvers in call order, so the test decides which request is answered first.
  const answers: ((answer: object) => void)[] = [];
  const backend = (() => new Promise<object>((resolve) => answers.push(resolve))) as Backend;
  const page = new Page(backend, window, parameters);
  const answer = () => ({ ok: true, projects: [] });
  const [second, changed] = [answer(), answer()];

  const looks = [page.loadProjects(), page.loadProjects()];
  // Look 2 is answered before look 1. The late answer then has 1 < 2 and is dropped.
  answers[1]?.(second);
  await looks[1];
  answers[0]?.(answer());
  await looks[0];
  expect(page.store.get(payloadAtom)).toBe(second);

  const look = page.loadProjects();
  // adopt takes number 4 while look 3 is still open, so the answer to look 3 comes too late.
  page.adopt(changed);
  answers[2]?.(answer());
  await look;
  expect(page.store.get(payloadAtom)).toBe(changed);
});

test('a list that is new only in its time leaves the page as it is', async () => {
  const list = (last_checked: string, ...ids: string[]) => ({
    ...{ ok: true, catalog: { last_checked } },
    projects: ids.map((id) => ({ id })),
  });
  const answers = [list('10:00', 'a'), list('10:01', 'a'), list('10:02', 'a', 'b')];
  const page = new Page((async () => answers.shift()) as unknown as Backend, window, parameters);
  const seen = [];
  while (answers.length > 0) {
    await page.loadProjects();
    seen.push(page.store.get(payloadAtom)?.catalog.last_checked);
  }
  // The second list differs only in last_checked, so the known object stays and still shows
  // '10:00'. The third brings project 'b' and replaces it.
  expect(seen).toEqual(['10:00', '10:00', '10:02']);
});

test('a folder that a terminal keeps from being deleted is tried again without that terminal', async () => {
  // Requests and messages to the window share one list, which lets the test check their order
  // across both.
  const done: string[] = [];
  const answers = [
    { ok: false, error: 'EBUSY', error_code: FOLDER_IN_USE },
    { ok: true, projects: [] },
  ];
  const backend = async (route: string) => {
    done.push(route);
    return answers.shift();
  };
  const tell = ({ type }: HubNotice) => done.push(type);
  const page = new Page(backend as unknown as Backend, { ...window, tell }, parameters);
  expect(await new ProjectWork(page).delete({ id: 'a', name: 'A' } as EnrichedProject, true)).toBeUndefined();
  const request = 'POST /api/projects/delete';
  expect(done).toEqual([request, 'torvane:end-terminals', request, 'torvane:project-deleted']);
});
