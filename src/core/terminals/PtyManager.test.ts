/*
 * Drives a shell through the workbench's manager and checks what reaches the fake window: output,
 * statuses and the exit event. The hook bridge is ready before the shell is created.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { FakeWindow } from '../desktop/fake';
import { outputOf, statusesOf, TestWorkbench } from './testing/workbench';

let workbench: TestWorkbench;
let window: FakeWindow;

beforeEach(async () => {
  workbench = new TestWorkbench();
  window = await workbench.open('kest-arm');
  await workbench.manager.ensureHookBridgeReady();
});
afterEach(() => workbench.close());

const shows = (id: string, text: string | RegExp) =>
  vi.waitFor(() => expect(outputOf(window, id)).toMatch(text), { timeout: 5000, interval: 10 });

describe('a shell in a pane', () => {
  test('starts where it is told, takes input and sizes, and says how it ended', async () => {
    const { manager, home } = workbench;
    expect(workbench.create('a', { cols: 20 })).toMatchObject({ ok: true, reused: false });
    // Only the first size is taken: 25 columns straight after it are turned down, and no terminal
    // "b" exists. So `stty size` below has to print 9 rows and 35 columns.
    expect([manager.resize('a', 35, 9), manager.resize('a', 25, 9), manager.resize('b', 90, 30)]).toEqual([
      true,
      false,
      false,
    ]);
    manager.write('a', 'stty size; pwd\r');
    await shows('a', /9 35\r\n/);
    await shows('a', home);
    manager.write('a', 'exit 3\r');
    await vi.waitFor(() =>
      expect(window.sent).toContainEqual({ name: 'onPtyExit', args: [{ sessionId: 'a', exitCode: 3 }] }),
    );
    // Nothing is awaited here: the final status must be out by the time the exit event is seen.
    expect(statusesOf(window, 'a').at(-1)).toMatchObject({ status: 'exited', exitCode: 3, notify: true });
  });
});
