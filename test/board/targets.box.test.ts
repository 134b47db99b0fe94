/*
 * Starts the built backend with a list of targets and drives its HTTP routes, once for a target on
 * this machine beside one on the board and once for programs that fail on the board. Each claim of
 * the backend about a running program is checked against the process itself, here by pid and on
 * the board through `/proc`. The box and the built program are shared by both tests, and the
 * second one switches the board off at its end.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  type BackendProgram,
  buildBackendProgram,
} from '../../src/backend/commandLine/backendProgram.fixture';
import { HERE, serveTargets } from '../../src/backend/host/hostBackend.fixture';
import { isPidAlive } from '../../src/node/process/processes';
import { BoardBox } from './box/boardBox.mjs';

let box: BoardBox;
let program: BackendProgram;
beforeAll(async () => {
  [box, program] = await Promise.all([BoardBox.start(), buildBackendProgram()]);
});
afterAll(() => Promise.all([box.dispose(), program.remove()]));

const SERVICE = '#include <unistd.h>\nint main(void) { for (;;) pause(); }';
const ON_BOARD = { project_type: 'arm-embedded-app', lang: 'c' };
/**
 * The id names source and artifact alike: `panel` with `cc` gives the command `cc panel.c -o
 * panel`.
 */
const compiled = (id: string, compiler: string) => ({
  id,
  build_cmd: `${compiler} ${id}.c -o ${id}`,
  host_artifact: id,
});

test('the same routes build, run, show and stop a target here and one on the board', async () => {
  const targets = [
    { ...HERE, ...compiled('panel', 'cc'), mode: 'service', run_cmd: 'env ./panel' },
    { ...ON_BOARD, ...compiled('sensor', 'aarch64-linux-gnu-gcc -static'), mode: 'service' },
  ];
  const { get, post, folder } = await serveTargets(program, targets, {
    'panel.c': SERVICE,
    'sensor.c': SERVICE,
  });
  // Posts the route for one target after the other and then reads a single status. The runtimes
  // come back in the order of `targets`, so the first is the one here and the second the one on
  // the board.
  const forBoth = async (route: string) => {
    for (const { id } of targets) expect(await post(route, { target_id: id })).toMatchObject({ ok: true });
    const status = await get('targets/status');
    return [status.targets[0].runtime, status.targets[1].runtime];
  };
  // `-s` silences a missing `/proc` entry, and the closing `true` keeps a failed search from
  // failing the command. A dead pid thus gives empty output and `false`.
  const runsOnBoard = (pid: number) =>
    box.run(`grep -qs sensor /proc/${pid}/cmdline && echo yes; true`) === 'yes';

  const built = { build_state: 'succeeded', artifact_ready: true, run_state: 'stopped' };
  expect(await forBoth('targets/build')).toMatchObject([built, built]);
  const [panel, sensor] = await forBoth('targets/run');
  expect(panel).toMatchObject({ run_state: 'running', is_desktop: true });
  expect(sensor).toMatchObject({
    run_state: 'running',
    board_sync_state: 'VERIFIED',
    transport_state: 'connected',
  });
  expect([isPidAlive(panel.pid), runsOnBoard(sensor.pid)]).toEqual([true, true]);
  expect((await get('targets/logs', { target_id: 'sensor' })).run_log).toContain("board target 'sensor'");

  // The broken source fails in the build, before anything on the board is touched, so the old
  // process must go on under the same pid.
  writeFileSync(join(folder, 'sensor.c'), 'no program');
  expect(await post('targets/run', { target_id: 'sensor' })).toMatchObject({
    ok: false,
    runtime: { build_state: 'failed', run_state: 'running', pid: sensor.pid },
  });
  expect(runsOnBoard(sensor.pid)).toBe(true);

  const stopped = { run_state: 'stopped', pid: null };
  expect(await forBoth('targets/stop')).toMatchObject([stopped, stopped]);
  expect(runsOnBoard(sensor.pid)).toBe(false);
  await expect.poll(() => isPidAlive(panel.pid)).toBe(false);
});

test('a program that fails on the board tells why, and a stop without the board is not believed', async () => {
  const app = { ...ON_BOARD, ...compiled('app', 'aarch64-linux-gnu-gcc -static'), mode: 'oneshot' };
  // The second target reuses the artifact of `app` and differs in its id and its place, which is
  // on a part of the board that cannot be written.
  const targets = [app, { ...app, id: 'misplaced', target_bin_path: '/opt/folder/app' }];
  const source = '#include <stdio.h>\nint main(void) { fputs("no sensor", stderr); return 3; }';
  const { post, runtimeText } = await serveTargets(program, targets, { 'app.c': source });
  // No `target_id` is given, and the result is that of `app`, the first target in the list.
  expect(await post('targets/run')).toMatchObject({
    ok: false,
    runtime: { run_state: 'failed', run_exit_code: 3, run_log_tail: expect.stringContaining('no sensor') },
  });
  expect(JSON.parse(runtimeText('debug-context.json'))).toMatchObject({
    source: 'target_deploy',
    stderr: 'no sensor',
    ssh_target: expect.stringMatching(/^169\.254\./),
  });
  expect(await post('targets/run', { target_id: 'misplaced' })).toMatchObject({
    ok: false,
    runtime: { run_log_tail: expect.stringContaining('Read-only file system') },
  });

  // With the board off nobody can confirm that the program has ended. The stop therefore fails and
  // leaves the state unknown instead of reporting `stopped`.
  await box.powerOff();
  expect(await post('targets/stop')).toMatchObject({
    ok: false,
    runtime: { run_state: 'failed', transport_state: 'unknown', board_sync_state: 'UNKNOWN' },
  });
});
