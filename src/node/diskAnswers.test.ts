/*
 * Tests diskAnswers against a faked statfs, with no real disk involved. Paths under `/net/share`
 * hang until comeBack is called, and each call then rejects with ENOENT, which still counts as an
 * answer. Patience values of 10 and 50 ms make the waits run out quickly.
 */
import { statfs } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { diskAnswers } from './diskAnswers';

/**
 * Hoisted because the vi.mock factory, itself moved above the imports, uses it.
 */
const share = vi.hoisted(() => {
  let comeBack = () => {};
  const back = new Promise<void>((resolve) => {
    comeBack = resolve;
  });
  return { back, comeBack };
});
vi.mock('node:fs/promises', () => ({
  statfs: vi.fn(async (path: string) => {
    if (path.startsWith('/net/share')) await share.back;
    throw new Error('ENOENT');
  }),
}));

test('a disk that has gone away is asked once for all that lies on it, and holds up nothing else', async () => {
  const onIt = Array.from({ length: 8 }, (_, at) => `/net/share/team/project-${at}`);
  const ask = (patienceMs: number) => Promise.all(onIt.map((folder) => diskAnswers(folder, patienceMs)));
  const waking = diskAnswers('/net/share', 60_000);
  expect(await ask(50)).not.toContain(true);
  expect(await ask(50)).not.toContain(true);
  expect(await diskAnswers('/net/other')).toBe(true);
  const asked = vi.mocked(statfs).mock.calls.filter(([path]) => String(path).startsWith('/net/share'));
  // Parents are asked first, so the eight projects stop at their shared parent's open question.
  expect(asked).toEqual([['/net/share']]);

  share.comeBack();
  expect(await waking).toBe(true);
  expect(await ask(5000)).not.toContain(false);
});

test('while all threads for files are busy, no disk counts as gone', async () => {
  const busy = wait(100);
  vi.mocked(statfs).mockImplementation(async () => {
    await busy;
    throw new Error('ENOENT');
  });
  // The check of the own disk waits for `busy` too, so the folder's answer wins.
  expect(await diskAnswers('/home/project', 10)).toBe(true);
});
