import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { answerRefusals } from '../../refusal';
import { readDiagnosis } from './diagnosisReport';
import { isOwnEntry } from './owner';
import { _resolve_project_applications } from './projectApplications';
import { type Owner, ownerOf, repositoryAddress } from './projectIdentity';
import { parseBoardAppObservation } from './running/observation';
import { unitText } from './running/systemdUnit';

const BINS = '[[bin]]\nname = "am64x-device-service"\n[[bin]]\nname = "ipc-board-agent"';

test.each<[Record<string, string>, object]>([
  [{ 'ipc-deploy.json': '{', 'Cargo.toml': '', 'go.mod': '' }, { ok: false }],
  [{ 'ipc-deploy.json': '{"targets": []}', 'Cargo.toml': '' }, []],
  [{ 'Cargo.toml': '', 'go.mod': '' }, [{ id: 'am64x-app', mode: 'oneshot' }]],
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
  const applications = answerRefusals<object>(() => _resolve_project_applications(join(parent, 'app')));
  expect(await applications).toMatchObject(expected);
});

test('a program on the board is known as the own one by what has put it there', async () => {
  const parent = mkdtempSync(join(tmpdir(), 'owners-'));
  onTestFinished(() => rmSync(parent, { recursive: true }));
  const at = (name: string) => join(parent, name);
  const git = (folder: string, ...words: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...words], {
      cwd: at(folder),
      stdio: 'pipe',
    });
  const clone = (name: string, origin?: string) => {
    git('.', 'clone', 'template', name);
    if (origin) git(name, 'remote', 'set-url', 'origin', origin);
  };
  mkdirSync(at('template/app'), { recursive: true });
  writeFileSync(at('template/app/main.c'), '');
  git('template', 'init');
  git('template', 'add', '.');
  git('template', 'commit', '-m', 'first');
  clone('pump', 'git@example.com:team/pump.git');
  clone('copy', 'https://ann:secret@Example.com:8443/team/pump/');
  clone('valve');
  clone('local');
  clone('renamed');
  git('pump', 'worktree', 'add', '-b', 'task', at('task'));
  git('pump', 'worktree', 'add', '-b', 'done', at('done'));
  git('.', 'clone', '--bare', 'template', 'a.git');
  git('.', 'clone', '--bare', 'template', 'b.git');
  git('a.git', 'worktree', 'add', at('of-a'));
  git('b.git', 'worktree', 'add', at('of-b'));
  mkdirSync(at('plain'));
  // Like the folder of another user, it answers with an error.
  symlinkSync('locked', at('locked'));
  symlinkSync('pump/app', at('pump-link'));
  symlinkSync('valve/app', at('valve-link'));

  const entries = new Map<string, Owner>();
  for (const name of [
    'pump/app',
    'done/app',
    'copy/app',
    'valve/app',
    'local',
    'renamed',
    'of-a',
    'plain',
    'pump-link',
  ]) {
    entries.set(name, await ownerOf(at(name)));
  }
  expect(JSON.stringify([...entries])).not.toContain('secret');
  expect(entries.get('done/app')?.project_home).toBe(at('pump/app'));
  git('pump', 'worktree', 'remove', at('done'));
  renameSync(at('renamed'), at('new-name'));
  renameSync(at('plain'), at('new-plain'));
  rmSync(at('local'), { recursive: true });

  const elsewhere = { project_computer: 'another' };
  const older = { project_computer: undefined, project_home: undefined };
  const gone = { ...older, project_path: at('gone') };
  const cases: [deployer: string, of: string, changes: object, isOwn: boolean][] = [
    ['pump/app', 'pump/app', {}, true],
    ['task/app', 'pump/app', {}, true],
    ['task/app', 'done/app', {}, true],
    ['new-name', 'renamed', {}, true],
    ['new-plain', 'plain', {}, true],
    ['valve/app', 'done/app', {}, false],
    ['valve/app', 'pump/app', {}, false],
    ['pump-link', 'pump/app', {}, true],
    ['valve-link', 'pump-link', {}, false],
    ['pump', 'pump/app', {}, false],
    ['copy/app', 'pump/app', {}, false],
    ['of-b', 'of-a', {}, false],
    ['new-plain', 'local', {}, false],
    ['copy/app', 'pump/app', elsewhere, true],
    ['copy', 'pump/app', elsewhere, false],
    ['pump/app', 'valve/app', elsewhere, false],
    ['valve/app', 'valve/app', elsewhere, false],
    ['new-plain', 'plain', { ...elsewhere, project_path: at('new-plain') }, false],
    ['task/app', 'pump/app', older, true],
    ['copy/app', 'pump/app', older, false],
    ['task/app', 'pump/app', { ...older, project_host: 'another' }, false],
    ['pump/app', 'pump/app', gone, false],
    ['pump/app', 'pump/app', { ...gone, project_path: at('locked') }, false],
  ];
  for (const [deployer, of, changes, isOwn] of cases) {
    const entry = JSON.parse(JSON.stringify({ ...entries.get(of), ...changes }));
    expect([deployer, of, changes, await isOwnEntry(entry, await ownerOf(at(deployer)))]).toEqual([
      deployer,
      of,
      changes,
      isOwn,
    ]);
  }
});

test.each([
  ['git@example.com:team/app.git', 'example.com/team/app'],
  ['ssh://git@example.com:2222/team/app.git/', 'example.com/team/app'],
  ['https://name:pass@word@example.com/Team/app', 'example.com/team/app'],
  ['/srv/git/app.git', ''],
  ['file:///srv/git/app.git', ''],
  ['C:\\git\\app', ''],
  ['../app', ''],
])('the address %s is told as "%s"', (url, expected) => {
  expect(repositoryAddress(url)).toBe(expected);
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
  const args = ['--fmt=%H:%M', '$HOME', 'a\\nb', "it's"];
  expect(unitText({ id: 'app', args, cwd: '/srv/50%' })).toContain(
    String.raw`WorkingDirectory=-/srv/50%%
ExecStart=/usr/local/bin/app '--fmt=%%H:%%M' '$$HOME' 'a\\nb' 'it'\''s'`,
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
