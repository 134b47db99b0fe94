/*
 * Checks how terminals come by distinct names: blank, repeated and padded titles, the precedence
 * of names that did not change, and the separation of projects. The helpers vary id, title and
 * project and reduce the result to its titles.
 */
import { expect, test } from 'vitest';
import type { WorkspaceSession } from '../../../shared/workspace';
import { session as savedSession } from '../testWindow';
import { nextProjectDefaultTitle, uniqueTerminalNames } from './sessionNames';

const session = (id: string, title: string, projectId = 'p') => savedSession(id, projectId, { title });
const titles = (next: WorkspaceSession[], previous: WorkspaceSession[] = []) =>
  uniqueTerminalNames(next, previous).map((s) => s.title);

test.each([
  ['numbers blank names', ['build', '', ''], ['build', '#1', '#2']],
  ['ignores letter case', ['build', 'Build'], ['build', 'Build (2)']],
  ['counts duplicates on', ['x', 'x', 'x'], ['x', 'x (2)', 'x (3)']],
  ['skips a taken number', ['', '#1'], ['#2', '#1']],
  ['trims', ['  api  '], ['api']],
])('%s', (_, given, expected) => {
  expect(titles(given.map((title, index) => session(String(index), title)))).toEqual(expected);
});

test('an unchanged name wins over one that was just given', () => {
  const a = session('a', '#1');
  const b = session('b', 'work');
  // The renamed record comes first in the list, so list order alone would hand it `#1`. The
  // earlier list shows that `a` already had that name.
  const renamed = [{ ...b, title: '#1' }, a];
  const next = uniqueTerminalNames(renamed, [b, a]);
  expect(next.map((s) => s.title)).toEqual(['#1 (2)', '#1']);
  // A record whose title stays is returned itself, not as a copy.
  expect(next[1]).toBe(a);
});

test('projects do not share names', () => {
  expect(titles([session('a', 'x', 'one'), session('b', 'x', 'two')])).toEqual(['x', 'x']);
  expect(nextProjectDefaultTitle([session('a', '#1')], session('', '', 'other'))).toBe('#1');
});
