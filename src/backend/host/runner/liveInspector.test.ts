/*
 * Plays a whole life of an inspector session against a `HostRunner` whose inspector is a stub:
 * launch, failure, clearing, a custom command, removal from the manifest and shutdown. The stub's
 * `launch` and `forgetStopped` and the test itself all change the one variable `session`, which
 * `view` hands to the runner.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { resolveTargetExecution } from '../executionScope';
import { HERE } from '../hostBackend.fixture';
import { host_runner_clear_logs, host_runner_logs } from './hostPanel';
import { HostRunner } from './hostRunner';
import type { InspectorHostView, InspectorLaunch } from './liveInspector';

test("a target of the inspector shows the inspector's session", async () => {
  const targets = [{ ...HERE, id: 'app', lang: 'ts-react-electron', run_cmd: 'npm run dev' }];
  const folder = projectTree({ 'ipc-deploy.json': JSON.stringify({ targets }) });
  const scope = await resolveTargetExecution(folder, '', vi.fn());
  let session: InspectorHostView | undefined;
  const mark = vi.fn();
  const launch = async (_: unknown, { command_override }: InspectorLaunch) => {
    session = {
      command: command_override ?? 'planned <port>',
      isCustomCommand: command_override !== undefined,
      running: true,
      pid: 7,
      startedAtMs: Date.now(),
      stoppedAtIso: null,
      stopRequested: false,
      exitCode: null,
      failureRecordedForHost: false,
      markFailureRecordedForHost: mark,
    };
    return { ok: true };
  };
  const inspector = {
    stop: vi.fn(async () => {}),
    shutdown: async () => {},
    resume: () => {},
    targets: () => [scope],
    view: () => session,
    plannedCommand: async () => 'planned <port>',
    launch,
    forgetStopped: () => {
      session = undefined;
    },
  };
  const runner = new HostRunner(inspector, vi.fn());

  // The given command equals the inspector's plan, so no override is passed on and the answer
  // shows the manifest's `run_cmd` instead of the plan's text.
  expect(await runner.start(scope, { command: 'planned <port>' })).toMatchObject({
    pid: 7,
    command: 'npm run dev',
  });
  session &&= { ...session, running: false, exitCode: 3 };
  expect(await host_runner_logs(runner, scope)).toMatchObject({
    runner: { status: 'error', pid: null },
    debug_context: { error: 'Local Electron process exited with code 3' },
  });
  // The stub's flag stays false, so a second look at the failed session would have marked it
  // again.
  expect(mark).toHaveBeenCalledOnce();
  await host_runner_clear_logs(runner, scope);
  expect(await runner.state(scope)).toMatchObject({ status: 'stopped' });
  expect(await runner.start(scope, { command: 'mine' })).toMatchObject({ running: true, command: 'mine' });

  writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify({ targets: [{ ...HERE, id: 'other' }] }));
  await runner.state(await resolveTargetExecution(folder, '', vi.fn()));
  // `state` does not wait for the ending, hence the poll. The target is known to both the runner's
  // entries and the inspector, yet is stopped once, because the two lists are merged by key.
  await expect.poll(() => inspector.stop.mock.calls).toEqual([[scope]]);

  await runner.shutdown();
  expect(await runner.start(scope)).toEqual({ ok: false, error: 'Backend is shutting down.' });
});
