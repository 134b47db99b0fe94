import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readDiagnosis } from './diagnosisReport';
import { isOwnEntry, ownerOf } from './owner';
import { _resolve_project_applications } from './projectApplications';
import { parseBoardAppObservation } from './running/observation';
import { unitText } from './running/systemdUnit';

const BINS = '[[bin]]\nname = "am64x-device-service"\n[[bin]]\nname = "ipc-board-agent"';

test.each<[Record<string, string>, object[]]>([
  [{ 'ipc-deploy.json': '{"targets": []}', 'Cargo.toml': '' }, []],
  [{ 'ipc-deploy.json': '{', 'Cargo.toml': '', 'go.mod': '' }, [{ id: 'am64x-app', mode: 'oneshot' }]],
  [{ 'Cargo.toml': '[package]\nversion = "1"\nname = "blink"' }, [{ target_bin_path: '/tmp/brenvik/blink' }]],
  [
    { 'Cargo.toml': BINS },
    [{ mode: 'service', args: ['--bind', '0.0.0.0:8771'], health_check: { type: 'http' } }],
  ],
  [{ 'go.mod': '' }, [{ id: 'app', build_cmd: expect.stringContaining("-o 'target/app' .") }]],
  [{ 'src/main.c': '', 'src/main.cpp': '' }, [{ lang: 'cpp', host_artifact: 'target/app' }]],
  [{ 'README.md': '' }, []],
])('the applications of a folder with %j', async (files, expected) => {
  const parent = mkdtempSync(join(tmpdir(), 'applications-'));
  onTestFinished(() => rmSync(parent, { recursive: true }));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(parent, 'app', name)), { recursive: true });
    writeFileSync(join(parent, 'app', name), text);
  }
  expect(await _resolve_project_applications(join(parent, 'app'))).toMatchObject(expected);
});

test('what a project has put on the board is free once its folder is gone, not when it cannot be seen', async () => {
  const parent = mkdtempSync(join(tmpdir(), 'applications-'));
  onTestFinished(() => rmSync(parent, { recursive: true }));
  const owner = await ownerOf(parent);
  // Like the folder of another user, it answers with an error.
  symlinkSync('locked', join(parent, 'locked'));
  const isFree = (name: string) => isOwnEntry({ project_path: join(parent, name) }, owner);
  expect([await isFree('gone'), await isFree('locked')]).toEqual([true, false]);
});

test.each([
  [255, 'KEST_APP_RUNNING 42', 'running', { ok: false, run_state: 'unknown', transport_state: 'unknown' }],
  [0, 'KEST_APP_STOPPED\nKEST_APP_RUNNING 42', 'stopped', { ok: false, run_state: 'running', pid: 42 }],
  [0, 'KEST_APP_RUNNING 1', 'running', { ok: false, pid: null }],
  [
    0,
    'KEST_APP_STOPPED',
    'running',
    { error: 'Board did not confirm that the target application is running.' },
  ],
] as const)('status %i with %j confirms no %s application', (rc, stdout, state, expected) => {
  expect(parseBoardAppObservation({ rc, stdout, stderr: '' }, state)).toMatchObject(expected);
});

test('systemd finds nothing to expand in the arguments of a unit', () => {
  expect(unitText('app', ['--fmt=%H:%M', '$HOME', 'a\\nb', "it's"])).toContain(
    String.raw`ExecStart=/usr/local/bin/app '--fmt=%%H:%%M' '$$HOME' 'a\\nb' 'it'\''s'`,
  );
});

test.each([
  ['', { hasBegun: false, isConclusive: false }],
  ['=== GDB_BATCH_START ===\nMISSING_BINARY:/x', { lacksProgram: false, isConclusive: false }],
  [
    '=== GDB_BATCH_START ===\nProgram received signal SIGABRT, Aborted.\n #0 raise ()',
    { isConclusive: true, report: { signal: 'SIGABRT', stack_frames: ['#0 raise ()'] } },
  ],
])('a diagnosis that was cut after %j', (output, expected) => {
  expect(readDiagnosis(output)).toMatchObject(expected);
});
