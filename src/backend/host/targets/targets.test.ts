import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { sha256Text } from '../../../node/digest';
import { type BackendProgram, buildBackendProgram } from '../../commandLine/backendProgram.fixture';
import { HERE, serveTargets } from '../hostBackend.fixture';
import { afterFailedDeploy, afterStop } from './boardReports';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

const BOARD = { project_type: 'arm-embedded-app', lang: 'c', id: 'app' };
const GATE = 'until [ -e go ]; do sleep 0.02; done';

test('a run waits for the build that it needs, also in the background', async () => {
  const target = {
    ...HERE,
    id: 'app',
    mode: 'oneshot',
    build_cmd: `true; ${GATE}; echo built | tee out`,
    host_artifact: 'out',
    run_cmd: 'cat out && echo $WHO',
  };
  const { get, post, folder } = await serveTargets(program, [target]);
  expect(await post('targets/build', { background: true })).toMatchObject({
    started: true,
    runtime: { build_state: 'building', artifact_ready: false },
  });
  const run = post('targets/run', { build_if_needed: true, background: true, env: { WHO: 'me' } });
  writeFileSync(join(folder, 'go'), '');
  expect(await run).toMatchObject({
    ok: true,
    runtime: { run_state: 'exited', run_exit_code: 0, artifact_sha256: sha256Text('built\n') },
  });
  await post('host/task', { kind: 'test', command: 'false' });
  expect(await get('targets/logs')).toMatchObject({
    build_log: 'built',
    run_log: 'built\nme',
    runtime: { build_state: 'succeeded', is_desktop: true, log_dir: '.agents/runtime/targets/app' },
  });
});

test("a board's build runs once at a time, tells why it failed, and clears that when it passes", async () => {
  const noise = `node -e "console.error('編譯中\\n'.repeat(500000))"`;
  const build_cmd = `${GATE}; [ -e mended ] && exit; ${noise}; echo "錯誤 password=abc" >&2; exit 2`;
  const { get, post, folder, runtimePath, runtimeText } = await serveTargets(program, [
    { ...BOARD, build_cmd },
  ]);
  expect(await post('targets/build', { background: true })).toMatchObject({ started: true });
  expect(await post('targets/build')).toMatchObject({
    already_building: true,
    runtime: { build_state: 'building' },
  });
  writeFileSync(join(folder, 'go'), '');
  const runtime = async () => (await get('targets/status')).targets[0].runtime;
  await expect.poll(runtime).toMatchObject({ build_state: 'failed', build_exit_code: 2 });
  const lastError = /編譯中\s+錯誤 password=\[REDACTED\]/;
  expect((await runtime()).build_error).toMatch(lastError);
  expect(runtimeText('build.log')).toMatch(lastError);
  expect(runtimeText('build.log')).toMatch(/^\[\.\.\. log truncated[\s\S]+Build failed \(exit 2\)\.\n$/);
  expect(JSON.parse(runtimeText('debug-context.json'))).toMatchObject({
    source: 'target_build',
    error: expect.stringMatching(lastError),
  });

  writeFileSync(join(folder, 'mended'), '');
  expect(await post('targets/build')).toMatchObject({ ok: true, runtime: { build_error: null } });
  expect(existsSync(runtimePath('debug-context.json'))).toBe(false);
  expect(runtimeText('build.log')).not.toContain('abc');
});

test.each([HERE, BOARD])('what a compiler prints is why the build of %j has failed', async (kind) => {
  const build_cmd = 'echo "a.ts: error TS2322"; echo "npm notice run tsc" >&2; exit 2';
  const { post, runtimeText } = await serveTargets(program, [{ ...kind, id: 'app', build_cmd }]);
  const error = 'a.ts: error TS2322';
  expect(await post('targets/build')).toMatchObject({ error, runtime: { build_error: error } });
  const context = JSON.parse(runtimeText('debug-context.json'));
  expect(context).toMatchObject({ error, stderr: 'npm notice run tsc' });
  expect(runtimeText('build.log')).toContain('npm notice run tsc');
});

test("a board's build may tidy up when the backend stops its programs", async () => {
  const build_cmd = `trap 'echo > tidied; exit 1' TERM; echo begun; sleep 600 & wait`;
  const { get, post, folder } = await serveTargets(program, [{ ...BOARD, build_cmd }]);
  const build = post('targets/build');
  await expect.poll(async () => (await get('targets/logs')).build_log).toMatch(/^begun/m);
  await post('host/shutdown');
  expect(await build).toMatchObject({ ok: false, runtime: { build_error: 'Build cancelled on shutdown.' } });
  expect(readFileSync(join(folder, 'tidied'), 'utf8')).toBe('\n');
});

test.each([
  [[BOARD], { project_dir: '', project_id: 'x' }, "Project path not found for 'x'."],
  [[BOARD], { target_id: 'other' }, "Target 'other' not found in"],
  [[BOARD, { id: 'api' }, { id: 'API' }], {}, "Duplicate target id 'api'."],
  [[{ ...BOARD, cwd: '../x' }], {}, "Target 'app' has unsafe cwd '../x'."],
  [[{ ...BOARD, cwd: 'gone' }], {}, "Target subdirectory 'gone' does not exist at"],
  [[{ ...BOARD, target_bin_path: 'local-desktop' }], {}, 'both for this computer and for the board'],
])('the build of %j is refused', async (targets, request, error) => {
  const { post } = await serveTargets(program, targets);
  expect(await post('targets/build', request)).toMatchObject({
    ok: false,
    error: expect.stringContaining(error),
  });
});

test.each([
  [{ stage: 'build' }, { run_state: 'failed', build_state: 'failed', transport_state: 'unknown' }],
  [{ transport_state: 'unknown' }, { run_state: 'starting', board_sync_state: 'UNKNOWN' }],
  [
    { run_state: 'running', transport_state: 'connected', pid: 4 },
    { run_state: 'running', pid: 4 },
  ],
])('after a deploy that failed with %j', (report, facts) => {
  expect(afterFailedDeploy(report, 'why', false)).toMatchObject({ ...facts, run_error: 'why' });
});

test.each([
  [{}, 'running'],
  [{ stage: 'staging_sha256' }, 'running'],
  [{ stage: 'service_start', transport_state: 'unknown' }, 'starting'],
  [{ run_state: 'failed', transport_state: 'connected' }, 'failed'],
])('a service that ran before a deploy that failed with %j', (report, run_state) => {
  expect(afterFailedDeploy(report, 'why', true)).toMatchObject({ run_state });
});

test.each([
  [{ run_state: 'stopped', transport_state: 'connected' }, 'stopped', undefined],
  [{ run_state: 'running', transport_state: 'connected' }, 'running', undefined],
  [{ run_state: 'stopped' }, undefined, 'UNKNOWN'],
])('after a stop that failed with %j', (report, run, sync) => {
  const { run_state, board_sync_state } = afterStop({ ok: false, ...report }, 'now');
  expect([run_state, board_sync_state]).toEqual([run, sync]);
});
