/*
 * Runs deploys against a board box and checks what is then running, written and registered, after
 * successes, failures and refusals alike. `bench` holds the project and the box: `deployService`
 * and `deployScript` put a service or a shell script on the board, while `deploy` and `app_deploy`
 * work from a project folder. A typical test puts version 1 in place, tries something that changes
 * or breaks it, then compares the service's answer, the process list or the registry with the
 * state before. Because of that, the order of deploys inside a test matters: the first one makes
 * the state that the later ones must keep or replace.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, renameSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { app_control } from '../../src/backend/board/apps/control';
import { app_deploy } from '../../src/backend/board/apps/deploy';
import { runDirectlyOnBoard } from '../../src/backend/projects/build/boardRun';
import type { JsonObject } from '../../src/shared/settings/records';
import { boardAndProjectForEachTest } from './applications';
import { askService, sampleService, writeServiceProject } from './box/sampleProject.mjs';

/**
 * The limit on /tmp goes with the tests below that fill this directory by `fillDisk`.
 */
const bench = boardAndProjectForEachTest({ '/tmp': '4m' });

test('a service with a dead health address gives way to the one before, with its configuration and arguments', async () => {
  // The service answers with its version, its second argument and its configuration, so 'v1
  // argument 1 config1' proves in one string that all three belong to version 1.
  const slow = { args: ['8771', 'argument 1', '1200'] };
  expect(await bench.deployService(1, slow)).toMatchObject({
    ok: true,
    run_state: 'running',
    oracle_detail: 'v1 argument 1 config1',
    configs: [{ target_path: '/etc/app/app.conf', outcome: 'OVERWRITTEN' }],
  });
  // A mode set by hand after the deploy. The rollback has to bring back this mode as well as the
  // content, which the `statSync` below checks.
  chmodSync(bench.box.path('/etc/app/app.conf'), 0o600);
  const before = bench.registered();

  // Only the health address is bad here. `ok: false` speaks of version 2, while `run_state:
  // 'running'` speaks of version 1, which has been put back.
  expect(
    await bench.deployService(2, { health_check: { type: 'http', url: 'http://127.0.0.1:9/' } }),
  ).toMatchObject({
    ok: false,
    rolled_back: true,
    run_state: 'running',
    oracle_detail: 'HTTP health check failed: http://127.0.0.1:9/',
  });
  // Polled, since the restored service may need a moment before it answers again.
  await expect.poll(askService).toBe('v1 argument 1 config1');
  expect(statSync(bench.box.path('/etc/app/app.conf')).mode & 0o777).toBe(0o600);
  expect(bench.registered()).toEqual(before);
  expect(bench.wasMadeSafe()).toBe(true);
});

test('a health check asks for a good status, and for no text', async () => {
  // A file of no bytes is served with a good status and an empty body, whereas 'missing' gives a
  // 404. The first must pass and the second fail, so the status decides and not the text. After
  // 'missing' the state is 'failed' and not 'running', because no earlier service exists to go
  // back to.
  bench.box.write('/root/www/empty', '');
  const deploy = (page: string) => {
    const health_check = { type: 'http', url: `http://127.0.0.1:8772/${page}` };
    return bench.deployScript('exec httpd -f -p 8772 -h /root/www', { mode: 'service', health_check });
  };
  expect(await deploy('missing')).toMatchObject({ ok: false, run_state: 'failed' });
  expect(await deploy('empty')).toMatchObject({
    ok: true,
    oracle_detail: 'HTTP health check passed: http://127.0.0.1:8772/empty',
  });
});

test("a service is judged by its own life, not by another's answer at its address", async () => {
  // The pid is kept to show at the end of the first half that this very process is still there,
  // and is the only one.
  const { pid } = await bench.deployService(1);
  const second = { id: 'second', target_bin_path: '/tmp/brenvik/second' };
  // Port 8771 is already held by the first service. An answer there says nothing about the second
  // one, so the deploy must fail and leave no entry for 'second' in the registry.
  expect(await bench.deployService(2, { ...second, args: ['8771', 'x', '800'] })).toMatchObject({
    ok: false,
    run_state: 'failed',
    oracle_detail: expect.stringContaining('another program already answered'),
  });
  expect(bench.registered()).toMatchObject([{ id: 'app' }]);
  expect(bench.processes()).toEqual([expect.stringMatching(`^${pid} `)]);

  // The counterpart: this program stays alive without listening, and names the first service's
  // address as its health check. The answer comes from version 1 and the deploy passes, so a
  // foreign answer is no failure by itself.
  const health_check = { type: 'http', url: 'http://127.0.0.1:8771/' };
  const behindIt = { ...second, mode: 'service', health_check };
  expect(await bench.deployScript('sleep 900', behindIt)).toMatchObject({
    ok: true,
    oracle_detail: 'v1 argument 1 config1',
  });
});

test('the last words of a service that has failed are kept, whenever it has said them', async () => {
  // Gives each failing script below something to fall back to, hence `run_state: 'running'` beside
  // `ok: false`.
  await bench.deployScript('echo v1; sleep 900', { mode: 'service' });
  const health_check = { type: 'http', url: 'http://127.0.0.1:9/' };
  const says = 'echo "cannot open /dev/ttyS3" >&2';
  // Three moments of failure: the script ends at once, it ends after a second, or it speaks and
  // lives on until the health check gives up. The message must reach `stderr` in each case.
  for (const script of [`${says}; exit 4`, `sleep 1; ${says}; exit 4`, `${says}; sleep 900`]) {
    expect(await bench.deployScript(script, { mode: 'service', health_check })).toMatchObject({
      ok: false,
      run_state: 'running',
      stderr: 'cannot open /dev/ttyS3',
    });
  }
});

test('the old service comes back from another path too, and a stale copy is not taken for it', async () => {
  await bench.deployService(1);
  // The previous program is kept as `.app.prev` beside the binary. This one lies in the new
  // directory and has nothing to do with version 1, which ran from another path, so restoring it
  // would start the wrong file.
  bench.box.write('/tmp/new/.app.prev', 'stale');
  const moved = await bench.deployService(
    2,
    { target_bin_path: '/tmp/new/app' },
    { force_fail_oracle: true },
  );
  expect(moved).toMatchObject({ ok: false, run_state: 'running' });
  // Neither version 2 nor the stale copy may be left at the new path.
  expect(bench.box.has('/tmp/new/app')).toBe(false);
  await expect.poll(askService).toBe('v1 argument 1 config1');
});

test('a disk that fills up at the upload or at the swap leaves the old service running', async () => {
  await bench.deployService(1);
  const { size } = statSync(sampleService(2));
  // With a program of 100 kB, 50 kB free is too little for the upload itself. With 150 kB free the
  // upload fits, but what remains is too little for the swap, so the failure comes one stage
  // later.
  for (const [left, stage] of [
    [size / 2, 'staging_sha256'],
    [size * 1.5, 'artifact_swap'],
  ] as const) {
    const free = bench.box.fillDisk('/tmp', Math.round(left));
    expect(await bench.deployService(2)).toMatchObject({ ok: false, stage });
    // Asked before `free()`, so the old service is shown to run while the disk is still full.
    // Freeing the space then lets the next round set its own amount.
    await expect.poll(askService).toBe('v1 argument 1 config1');
    free();
  }
});

test('a project replaces what it has put there itself, from any worktree and after a move, and nothing of another', async () => {
  const at = (name: string) => join(bench.project, name);
  // The name and address are passed on the command line so that the commit works on a machine
  // where git has no identity set.
  const git = (...words: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...words], {
      cwd: at('repo'),
      stdio: 'pipe',
    });
  for (const name of ['repo/first', 'repo/second', 'other']) writeServiceProject(at(name), 1);
  git('init');
  git('add', '.');
  git('commit', '-m', 'first');
  // A worktree belongs to the same repository, while the clone below is a repository of its own.
  // The test treats the first as the same project and the second as a foreign one.
  git('worktree', 'add', at('worktree'));
  git('clone', '.', at('copy'));
  const deploy = (name: string) => bench.deploy({ project_dir: at(name) });

  await deploy('repo/first');
  expect(await deploy('worktree/first')).toMatchObject({ ok: true });
  // Taken after the last allowed deploy. The refused attempts that follow must leave both
  // processes and registry equal to this.
  const before = [bench.processes(), bench.registered()];
  const stop = { action: 'stop', app_id: 'app', of_project: at('other') };
  expect(await app_control(stop)).toMatchObject({ ok: false });
  // A direct run does not go through `app_deploy`, so the owner of the path has to be respected
  // here too.
  const direct = { content: Buffer.from(''), path: '/tmp/brenvik/app', restoresLeds: false };
  const run = runDirectlyOnBoard(bench.box.address, { ...direct, chosenBy: at('other') });
  await expect(run).rejects.toThrow('belongs to another project');
  // The refusal names the folder that deployed last, 'worktree/first', and not 'repo/first', which
  // came before it.
  const refusal = { ok: false, stage: 'validate', error: expect.stringContaining(at('worktree/first')) };
  for (const name of ['repo/second', 'copy/first', 'other'])
    expect(await deploy(name)).toMatchObject(refusal);
  // Changing the id alone does not help: the refusal still names the owner.
  writeServiceProject(at('other'), 2, { id: 'other' });
  expect(await deploy('other')).toMatchObject(refusal);
  expect([bench.processes(), bench.registered()]).toEqual(before);

  // Both the folder and the id change at once. The project is still recognised, and its entry is
  // replaced: the registry holds 'renamed' alone.
  renameSync(at('repo'), at('moved'));
  const renamed = { id: 'renamed' };
  writeServiceProject(at('moved/first'), 2, renamed);
  expect(await deploy('moved/first')).toMatchObject({ ok: true, oracle_detail: 'v2 argument 2 config2' });
  expect(bench.registered()).toMatchObject([renamed]);

  // Nothing but the user's word tells that a copy is the same project.
  await app_control({ action: 'promote-systemd', app_id: 'renamed' });
  writeServiceProject(at('other'), 1, renamed);
  const { error = '' } = await deploy('other');
  // The id and path are read out of the error's own advice and passed on unchanged, so the test
  // also proves that the advice works. If the text did not match, both would be undefined and the
  // deploy below would not be expected to pass.
  const [, app_id, target_path] = /--action adopt --app '(.+)' --path '(.+)'$/.exec(String(error)) ?? [];
  await app_control({ action: 'adopt', app_id, target_path });
  expect(await deploy('other')).toMatchObject({ ok: true, oracle_detail: 'v1 argument 1 config1' });
  expect(bench.registered()).toMatchObject([{ project_path: at('other'), systemd_unit: 'renamed.service' }]);
});

test("the board's own configuration and what else its registry holds are kept", async () => {
  const other = { id: 'other', target_bin_path: '/root/other' };
  // Holds an extra field and an application of someone else. Writing the new entry must keep both.
  bench.box.write('/var/lib/brenvik/registry.json', JSON.stringify({ site: 'lab', applications: [other] }));
  bench.box.write('/etc/app/app.conf', 'own');
  // Three kinds of target: a file the board already has, a new one, and a path that leads outside.
  // The result lists just two outcomes, as the last is not installed.
  const configs = ['/etc/app/app.conf', '/etc/app/new.conf', '../outside'].map((target_path) => ({
    host_path: 'app.conf',
    target_path,
  }));
  expect(await bench.deployService(1, { configs })).toMatchObject({
    oracle_detail: 'v1 argument 1 own',
    configs: [{ outcome: 'PRESERVED' }, { outcome: 'INSTALLED' }],
  });
  // The project's version is laid beside the board's own file, which the service goes on reading,
  // as 'own' in its answer shows.
  expect(bench.box.read('/etc/app/app.conf.default')).toBe('config1\n');
  expect(JSON.parse(bench.box.read('/var/lib/brenvik/registry.json'))).toMatchObject({
    site: 'lab',
    applications: [other, { id: 'app', mode: 'service', args: ['8771', 'argument 1'] }],
  });
});

test('a deploy brings new settings into force, or tells which are not and why', async () => {
  const { box, project } = bench;
  const own = '/etc/app/kept.conf';
  // The first two entries produce notes and no outcome, so five entries give three outcomes in the
  // second deploy. Of the rest, one keeps the board's file and two overwrite it.
  const configs: JsonObject[] = [
    { host_path: 'ap.conf', target_path: '/etc/app/mistyped.conf' },
    { host_path: 'target', target_path: '/etc/app/folder.conf' },
    { host_path: 'app.conf', target_path: own },
    { host_path: 'app.conf', target_path: '/etc/app/saved.conf', policy: 'overwrite' },
    { host_path: 'app.conf', target_path: '/tmp/full.conf', policy: 'overwrite' },
  ];
  // On TERM the old service writes its own settings back. If the new file were written before the
  // service had stopped, 'old' would replace 'new'. The short sleep matters because a shell runs a
  // trap only once the current command has ended.
  const saving = "trap 'echo old > /etc/app/saved.conf; exit' TERM; while :; do sleep 0.1; done";
  const about = (...words: string[]) => words.map((word) => expect.stringContaining(word));
  const changes = { mode: 'service', target_bin_path: '/root/app', configs };
  expect(await bench.deployScript(saving, changes)).toMatchObject({
    ok: true,
    notes: about('ap.conf', 'target'),
  });

  writeFileSync(join(project, 'app.conf'), 'new\n');
  // With /tmp full, '/tmp/full.conf' cannot be rewritten: its outcome is empty and its old content
  // stays. The program itself lives under /root, so the deploy still succeeds.
  box.fillDisk('/tmp');
  expect(await bench.deploy()).toMatchObject({
    ok: true,
    notes: about('ap.conf', 'target', `${own}, which differs`, 'No space left'),
    configs: [{ outcome: 'PRESERVED' }, { outcome: 'OVERWRITTEN' }, { outcome: '' }],
  });
  expect([own, '/etc/app/saved.conf', '/tmp/full.conf'].map((path) => box.read(path))).toEqual([
    'config1\n',
    'new\n',
    'config1\n',
  ]);
});

test('a registry that cannot be read ends the deploy before anything is touched', async () => {
  await bench.deployService(1);
  chmodSync(bench.box.path('/var/lib/brenvik/registry.json'), 0);
  // `toEqual` allows no further fields, so the answer carries no stage and no results. The missing
  // `.app.prev` then shows that the swap never began.
  expect(await app_deploy({ project_dir: bench.project })).toEqual({
    ok: false,
    error: expect.stringContaining('Permission denied'),
  });
  expect(bench.box.has('/tmp/brenvik/.app.prev')).toBe(false);
});

test('a deploy to a new path whose entry was never written does not stand in the way of the next', async () => {
  await bench.deployService(1);
  // Putting the earlier registry back leaves version 2 at /root/app with no entry that speaks of
  // it. The next deploy to that path must cope with this.
  const registry = bench.box.read('/var/lib/brenvik/registry.json');
  await bench.deployService(2, { target_bin_path: '/root/app' });
  bench.box.write('/var/lib/brenvik/registry.json', registry);
  expect(await bench.deploy()).toMatchObject({ ok: true });
});

test('applications that fail on this computer do not hold up the next one', async () => {
  await bench.deployScript('echo fine');
  // The link lies inside the project but leads to the root directory. A check of the text 'out'
  // alone would accept it, so the path has to be resolved first.
  symlinkSync('/', join(bench.project, 'out'));
  // The first seven each fail in their own way, from a bad id to an artifact that is not there,
  // and the last one works. The results keep this order.
  const targets = [
    { id: 'a b' },
    { id: 'path', target_bin_path: '/tmp/../etc/x' },
    { id: 'up', cwd: '../x' },
    { id: 'link', cwd: 'out' },
    { id: 'build', build_cmd: 'echo broken >&2; false' },
    { id: 'none' },
    { id: 'missing', host_artifact: 'nothing' },
    // Such a program runs here, unless its project is known to be for the board.
    { id: 'good', lang: 'ts-node-cli', host_artifact: 'program' },
  ];
  const projects = [{ path: bench.project, project_type: 'arm-embedded-app' }];
  mkdirSync(join(bench.project, 'artifacts'));
  writeFileSync(join(bench.project, 'artifacts/studio-state.json'), JSON.stringify({ projects }));
  writeFileSync(join(bench.project, 'ipc-deploy.json'), JSON.stringify({ applications: targets }));
  expect(await app_deploy({ project_dir: bench.project })).toMatchObject({
    ok: false,
    application_count: 8,
    results: [
      { stage: 'validate', error: "Unsafe target id 'a b'." },
      { stage: 'validate', error: "Unsafe target_bin_path '/tmp/../etc/x'." },
      { stage: 'target_cwd', error: 'Unsafe target cwd' },
      { stage: 'target_cwd', error: 'Target cwd escapes project' },
      { stage: 'build', error: 'broken' },
      { stage: 'artifact_check', error: expect.stringContaining("Unsafe host_artifact ''") },
      { stage: 'artifact_check', error: expect.stringContaining('Compiled artifact not found') },
      { ok: true, run_state: 'exited', oracle_detail: 'fine', target_bin_path: '/tmp/brenvik/good' },
    ],
  });
});

test('a whole project deploys its programs for the board; what is no program is only built, also without a board', async () => {
  await bench.deployScript('echo fine');
  const onHost = { project_type: 'desktop-app', target_bin_path: 'local-desktop' };
  // The overlay's content is a shell command. If it were sent and run as a program, /root/was-run
  // would appear on the board, and the end of the first half checks that it does not.
  const targets = [
    {
      id: 'overlay',
      lang: 'c',
      build_cmd: 'echo "touch /root/was-run" > pins.DTBO',
      host_artifact: 'pins.DTBO',
    },
    { id: 'page', ...onHost, build_cmd: 'touch page-was-built' },
    { id: 'good', host_artifact: 'program' },
  ];
  writeFileSync(join(bench.project, 'ipc-deploy.json'), JSON.stringify({ targets }));
  const verified = {
    id: 'overlay',
    ok: true,
    stage: 'verified',
    oracle_detail: expect.stringContaining('nothing was sent'),
  };
  // 'page' is absent from the results and its build command has not run, since its target is the
  // local desktop.
  expect(await app_deploy({ project_dir: bench.project })).toMatchObject({
    ok: true,
    results: [verified, { id: 'good', run_state: 'exited' }],
  });
  expect(existsSync(join(bench.project, 'page-was-built'))).toBe(false);
  expect(bench.registered().map(({ id }) => id)).toEqual(['app', 'good']);
  expect(bench.box.has('/root/was-run')).toBe(false);

  // Without a board the overlay can still be built and verified by itself, but the whole project
  // fails, since 'good' needs the board.
  await bench.box.powerOff();
  expect(await bench.deploy({ app_id: 'overlay' })).toMatchObject(verified);
  expect(await app_deploy({ project_dir: bench.project })).toMatchObject({ ok: false });
});
