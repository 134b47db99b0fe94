import { afterEach, expect, test, vi } from 'vitest';
import { planOf } from './launchPlan';
import { InspectorSession } from './session';

afterEach(() => vi.useRealTimers());

/** Nobody listens at its port. After two minutes, its process ends with the code that is put there. */
function lateSession(pid: number | null) {
  vi.useFakeTimers({ toFake: ['Date'] });
  const process: { code: number | null } = { code: null };
  const end = vi.fn(async () => {
    process.code ??= 143;
  });
  const scope = { key: '', rootDir: '', workDir: '', runtimeRel: '', targetId: '', spec: null };
  const plan = { ...planOf('npm run dev', 'package.json scripts.dev'), isCustom: false };
  const session = new InspectorSession(scope, plan, 1, { pid, poll: () => process.code, end });
  vi.setSystemTime(Date.now() + 121_000);
  return { session, process, end };
}

const LATE = 'No application window appeared within 120s. Check .agents/runtime/app-run.log.';

test('a program without a window in reach goes on, and its tab says so until it is stopped', async () => {
  const { session, end } = lateSession(7);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(session.snapshot()).toMatchObject({ status: 'starting', running: true });
  expect(session.snapshot().error).toMatch(`${LATE} If it is open`);
  expect([end.mock.calls.length, session.hostView().error]).toEqual([0, undefined]);
  await session.stop();
  expect(session.snapshot()).toMatchObject({ status: 'stopped', error: '' });
});

test('one that ends so late, without ever a window, tells how it ended', async () => {
  const { session, process } = lateSession(7);
  process.code = 3;
  await expect.poll(() => session.snapshot().status).toBe('error');
  expect(session.snapshot().error).toMatch('exited with code 3 before a window appeared');
});

test('a program that somebody else has started is given up', async () => {
  const { session } = lateSession(null);
  await expect.poll(() => session.snapshot()).toMatchObject({ status: 'error', running: false, error: LATE });
});
