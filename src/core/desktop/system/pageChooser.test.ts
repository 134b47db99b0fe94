import { expect, test, vi } from 'vitest';
import { PageChooser } from './pageChooser';

const LABELS = { choose: 'Choose', cancel: 'Cancel' };

/** A window that remembers which dialogs it was told to show. */
function windowOf(shown: unknown[]) {
  return { command: (_name: string, ...args: unknown[]) => void shown.push(...args), on: () => () => {} };
}

test('a second question closes the dialog of the first, which stays closed', async () => {
  const one: unknown[] = [];
  const two: unknown[] = [];
  const chooser = new PageChooser();
  const first = chooser.choose(windowOf(one), { title: 'One', files: false, start: '/' }, LABELS);
  await vi.waitFor(() => expect(one).toMatchObject([{ title: 'One' }]));
  // This starts reading a folder for the first dialog, and the second question comes before the
  // result does.
  chooser.receive({ browse: '/usr' });
  const second = chooser.choose(windowOf(two), { title: 'Two', files: false, start: '/' }, LABELS);
  expect(await first).toBeUndefined();
  await vi.waitFor(() => expect(two).toMatchObject([{ title: 'Two' }]));
  // Only the closing null followed: the late listing of `/usr` did not open the first dialog
  // again.
  expect(one.slice(1)).toEqual([null]);
  chooser.receive({ chosen: '/usr' });
  expect(await second).toBe('/usr');
});
