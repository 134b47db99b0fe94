import { expect, test } from 'vitest';
import type { Backend } from './backend';
import { Page } from './page';
import { payloadAtom } from './state';

test('a slow look at the projects does not hide what became known after it', async () => {
  const answers: ((answer: object) => void)[] = [];
  const backend = (() => new Promise<object>((resolve) => answers.push(resolve))) as Backend;
  const window = { isFramed: false, tell: () => {}, listen: () => () => {} };
  const page = new Page(backend, window, {
    persona: undefined,
    view: 'projects',
    settingsProjectId: undefined,
  });
  const answer = () => ({ ok: true, projects: [] });
  const [second, changed] = [answer(), answer()];

  const looks = [page.loadProjects(), page.loadProjects()];
  answers[1]?.(second);
  await looks[1];
  answers[0]?.(answer());
  await looks[0];
  expect(page.store.get(payloadAtom)).toBe(second);

  const look = page.loadProjects();
  page.adopt(changed);
  answers[2]?.(answer());
  await look;
  expect(page.store.get(payloadAtom)).toBe(changed);
});
