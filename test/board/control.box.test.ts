import { chmodSync, copyFileSync, rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { app_control } from '../../src/backend/board/apps/control';
import { environment } from '../../src/backend/board/apps/running/lifecycle';
import { boardAndProjectForEachTest } from './applications';
import { compileForBoard } from './box/boardBox.mjs';
import { askService, sampleService } from './box/sampleProject.mjs';

/**
 * This call registers the hooks that fill `bench`, so it has to stand at the top level of the
 * file. The board and project exist from the start of each test, not before.
 */
const bench = boardAndProjectForEachTest();
/**
 * The id is the one that `writeServiceProject` gives by default. The path is needed where two
 * applications share that id.
 */
const act = (action: string, target_path?: string) => app_control({ action, app_id: 'app', target_path });

test('a service is stopped, started and rolled back; without a copy it is left running', async () => {
  const first = await bench.deployService(1);
  expect(await act('rollback')).toEqual({ ok: false, action: 'rollback', id: 'app', error: 'NO_PREV' });
  // Starting what already runs answers the same pid, so no second process has come up.
  expect(await act('start')).toMatchObject({ ok: true, pid: first.pid });
  expect(await act('stop')).toMatchObject({ ok: true, action: 'stop', id: 'app', run_state: 'stopped' });
  expect(await askService()).toBeUndefined();
  expect(bench.wasMadeSafe()).toBe(true);

  await bench.deployService(2);
  // The program is the same as before and just the arguments differ. The rollback therefore has to
  // restore the arguments, which the answer `argument 2` instead of `anew` shows.
  const again = await bench.deployService(2, { args: ['8771', 'anew'] }, { force_fail_oracle: true });
  expect(again).toMatchObject({ ok: false, rolled_back: true, run_state: 'running' });
  await expect.poll(askService).toBe('v2 argument 2 config2');
  expect(await bench.deployService(2, { args: ['8771', 'anew'] })).toMatchObject({ ok: true });
  await expect.poll(askService).toBe('v2 anew config2');
  await act('promote-systemd');
  // Version 2 was deployed three times, and the copy to go back to is still version 1: deploying
  // an identical program must not overwrite it. The promotion in between keeps it as well.
  expect(await act('rollback')).toMatchObject({ ok: true, restored_sha256: first.host_sha256 });
  expect(bench.registered()).toMatchObject([{ host_sha256: first.host_sha256 }]);
  expect(await act('restart')).toMatchObject({ ok: true, run_state: 'running' });
  await expect.poll(askService).toMatch(/^v1 argument 1/);
});

test('a service that does not stay says why', async () => {
  // The script stays up as long as `/root/busy` is missing. Creating that file later makes the
  // next start fail with a message on stderr, which has to reach the caller.
  await bench.deployScript(
    '[ ! -e /root/busy ] || { echo "cannot open /dev/ttyS3" >&2; exit 4; }; sleep 900',
    {
      mode: 'service',
    },
  );
  bench.box.write('/root/busy', '');
  const notAlive = 'Target application did not remain alive with a verified PID.\n';
  const error = `${notAlive}cannot open /dev/ttyS3`;
  expect(await act('restart')).toMatchObject({ ok: false, run_state: 'unknown', error });
  // With the program gone there is no output of its own, so the error has to carry the complaint
  // about the missing path.
  rmSync(bench.box.path('/tmp/brenvik/app'));
  expect(await act('start')).toMatchObject({
    error: expect.stringMatching(`^${notAlive}.*/tmp/brenvik/app`),
  });
});

test('a service that is slow to end gets one signal, and time where something follows', async () => {
  const takes = (seconds: number) => bench.box.write('/root/seconds', `${seconds}`);
  // Each TERM adds a line to `/root/asked`, then the script lingers before it exits. It reads the
  // seconds when the signal comes, so `takes` also affects a program that is already running.
  const slow = `trap 'echo asked >> /root/asked; sleep "$(cat /root/seconds)"; exit' TERM; while :; do sleep 0.1; done`;
  const asked = () => bench.box.read('/root/asked').trim().split('\n').length;
  const deploy = (changes = {}) => bench.deployScript(slow, { mode: 'service', ...changes });
  const stillRunning = {
    ok: false,
    run_state: 'running',
    error: 'The target application is still running.',
  };
  takes(4);
  await deploy();
  // Four seconds are longer than a plain stop waits, so the answer is that it still runs. The
  // signal has been sent all the same, and the process list becomes empty soon after.
  expect(await act('stop')).toMatchObject(stillRunning);
  await expect.poll(() => bench.processes()).toEqual([]);
  await act('start');
  expect(await act('restart')).toMatchObject({ ok: true, run_state: 'running' });
  // Nothing answers at port 9, so this deploy fails after the new program has started, and the
  // earlier one is brought back.
  const dead = { health_check: { type: 'http', url: 'http://127.0.0.1:9/' } };
  expect(await deploy(dead)).toMatchObject({ ok: false, run_state: 'running' });
  // One signal for the stop, one for the restart and two for the failed deploy: the old program
  // and then the new one had to end.
  expect(asked()).toBe(4);
  expect(await act('promote-systemd')).toMatchObject({ ok: true });
  expect(await deploy()).toMatchObject({ ok: true });
  // The promotion and the deploy after it add one each.
  expect(asked()).toBe(6);
  const before = bench.registered();
  takes(7);
  expect(await act('stop')).toMatchObject(stillRunning);
  takes(5);
  // The program is still busy ending from the stop before. The restart waits for it and does not
  // ask again, and the new one then takes 5 seconds to end.
  expect(await act('restart')).toMatchObject({ ok: true, run_state: 'running' });
  // Removes earlier entries, so that `wasMadeSafe` speaks for the last stop alone.
  rmSync(bench.box.path('/root/agent.log'), { force: true });
  expect(await act('stop')).toMatchObject({ ok: true, run_state: 'stopped' });
  expect(bench.wasMadeSafe()).toBe(true);
  // Six so far, one for the stop that gave up waiting and one for the last stop. The restart
  // between them added none.
  expect(asked()).toBe(8);
  expect(bench.registered()).toEqual(before);
});

test('a promoted application is deployed to, rolled back and stopped where systemd runs it', async () => {
  // In a unit file systemd would replace both `%H` and `$HOME`. The service must get them
  // literally, which its answer shows further down.
  await bench.deployService(1, { args: ['8771', '%H $HOME'] });
  // With a unit folder that cannot be written the promotion fails, and the registry must go on
  // naming the sandbox path.
  chmodSync(bench.box.path('/etc/systemd/system'), 0o555);
  expect(await act('promote-systemd')).toMatchObject({ ok: false });
  expect(bench.registered()).toMatchObject([{ target_bin_path: '/tmp/brenvik/app' }]);
  chmodSync(bench.box.path('/etc/systemd/system'), 0o755);
  expect(await act('promote-systemd')).toMatchObject({ ok: true, service_state: 'active' });

  // The manifest says `oneshot`, but an application that systemd runs stays a service. The
  // rollback brings back program, arguments and configuration together.
  const failing = await bench.deployService(2, { mode: 'oneshot' }, { force_fail_oracle: true });
  expect(failing).toMatchObject({ ok: false, rolled_back: true, mode: 'service' });
  await expect.poll(askService).toBe('v1 %H $HOME config1');
  expect(await bench.deploy()).toMatchObject({ ok: true, oracle_detail: 'v2 argument 2 config2' });
  expect(bench.registered()).toMatchObject([
    { target_bin_path: '/usr/local/bin/app', systemd_unit: 'app.service' },
  ]);
  // The path from before the promotion still leads to the promoted application.
  expect(await act('stop', '/tmp/brenvik/app')).toMatchObject({ ok: true });
  expect(await askService()).toBeUndefined();
});

test.each(['stop', 'clean'])(
  'a program that has become another one is still reached by "%s"',
  async (action) => {
    copyFileSync(sampleService(1), bench.box.path('/root/server'));
    await bench.deployScript('sleep 900', { mode: 'service' });
    const stranger = bench.startStranger();
    const other = { mode: 'service', health_check: { type: 'http', url: 'http://127.0.0.1:8771/' } };
    // `exec` replaces the script with a program from outside the sandbox, and `env -i` empties its
    // environment. Neither its path nor its variables tell where it came from, yet it has to be
    // found.
    expect(await bench.deployScript('exec env -i /root/server 8771 own', other)).toMatchObject({ ok: true });
    expect(await app_control({ action, app_id: 'app' })).toMatchObject({ ok: true });
    expect(bench.processes()).toEqual([`${stranger} sleep 600`]);
  },
);

test('a promoted application is what its unit runs, under whatever name', async () => {
  copyFileSync(sampleService(1), bench.box.path('/root/server'));
  await bench.deployScript('sleep 900', { mode: 'service' });
  await act('promote-systemd');
  // The process keeps its pid through `exec`, so it is still the main process of the unit although
  // its program is `/root/server`.
  const becomesAnother = await bench.deployScript('exec /root/server 8771 own');
  expect(becomesAnother).toMatchObject({ ok: true, run_state: 'running' });
  expect(await act('restart')).toMatchObject({ ok: true, run_state: 'running' });
  await expect.poll(askService).toMatch(/^v1 own/);

  bench.box.write('/etc/systemd/system/other.service', 'ExecStart=/root/server 8772 x\n');
  const namesake = { id: 'other', target_bin_path: '/tmp/brenvik/other', mode: 'service' };
  expect(await bench.deployScript('sleep 900', namesake)).toMatchObject({ ok: false });
  bench.box.run('systemctl start other.service');
  // Equal lists before and after, pids included, show that the refusal came before any process was
  // ended or started.
  const before = bench.processes();
  const refusal = { stage: 'validate', error: expect.stringContaining('other.service') };
  expect(await bench.deployScript('sleep 900', namesake)).toMatchObject(refusal);
  expect(bench.processes()).toEqual(before);
});

const UNIT = '/etc/systemd/system/app.service';

test("a unit of the user's own that only has an application's name is left alone", async () => {
  copyFileSync(sampleService(1), bench.box.path('/root/server'));
  await bench.deployService(1);
  bench.box.write(UNIT, 'ExecStart=/root/server 8772 own\n');
  // The foreign unit is tried switched off and then running. Its process listens on port 8772 and
  // ends in `own`, which tells it apart from the application on 8771.
  for (const isOn of [false, true]) {
    if (isOn) bench.box.run('systemctl start app.service');
    const own = () => bench.processes().filter((line) => line.endsWith('own'));
    const before = own();
    expect(before).toHaveLength(isOn ? 1 : 0);
    expect(await act('restart')).toMatchObject({ ok: true });
    expect(await bench.deployService(isOn ? 1 : 2)).toMatchObject({ ok: true });
    const refusal = { ok: false, error: expect.stringContaining(UNIT) };
    expect(await act('promote-systemd')).toMatchObject(refusal);
    expect(await act('stop')).toMatchObject({ ok: true });
    expect(await askService()).toBeUndefined();
    expect(own()).toEqual(before);
  }
  expect(bench.box.read(UNIT)).toBe('ExecStart=/root/server 8772 own\n');
});

test("a unit is an application's own that starts it in whatever way", async () => {
  const app = { id: 'app', binary: '/opt/pump/app' };
  bench.box.write('/root/start', '#!/bin/sh\ncd /opt/pump && exec ./app --port 80\n');
  bench.box.write('/root/other', '#!/bin/sh\nexec /opt/pump/app-2\n');
  // The accepted lines cover a prefix, a continued line, quotes, a shell command and a script that
  // never spells out the full path. The rejected ones have a longer name that begins alike, and a
  // unit that runs the program just as a preparation.
  for (const [line, isOwn] of [
    ['ExecStart=/opt/pump/app', true],
    ['ExecStart = -/usr/bin/nice -n 5 \\\n  "/opt/pump/app" --port 80', true],
    [`ExecStart=/bin/sh -c 'cd /tmp; exec /opt/pump/app; '`, true],
    ['ExecStart=/root/start', true],
    ['ExecStart=/opt/pump/app-2 /opt/pump', false],
    ['ExecStartPre=/opt/pump/app\nExecStart=/root/other *', false],
  ] as const) {
    bench.box.write(UNIT, `[Service]\n${line}\n`);
    // `true` keeps the exit status at zero, as `run` throws otherwise. An empty answer therefore
    // means that the unit is not the application's own.
    const answer = bench.box.run(`${environment(app)}\nhas_unit && echo own; true`);
    expect([line, answer]).toEqual([line, isOwn ? 'own' : '']);
  }
});

test('cleaning ends what runs from the sandbox and nothing else', async () => {
  // The folder merely begins like the sandbox, and the argument lies inside it. Neither may count
  // as running from the sandbox.
  const outside = { mode: 'service', id: 'kept', target_bin_path: '/tmp/brenvik2/kept' };
  await bench.deployScript('sleep 600\necho after', { ...outside, args: ['/tmp/brenvik/data'] });
  const stranger = bench.startStranger();
  // A leftover pid file can name a process that has nothing to do with it. Cleaning must not end
  // that process on the word of the file.
  bench.box.write('/var/lib/brenvik/old.pid', stranger);
  const before = bench.processes();
  await bench.deployScript('sleep 600\necho after', { mode: 'service' });
  // This program was never deployed and has no registry entry, but it runs from the sandbox and so
  // has to end.
  bench.box.run('cp /bin/sleep /tmp/brenvik');
  bench.startStranger('/tmp/brenvik/sleep 600');

  expect(await app_control({ action: 'clean' })).toMatchObject({ ok: true, action: 'clean' });
  // The command after `sleep` keeps the shell waiting, so the kept script counts as two processes,
  // and the stranger is the third.
  expect(before).toHaveLength(3);
  expect(bench.processes()).toEqual(before);
  // `ls` prints nothing for the emptied sandbox, which leaves the pid files as the whole answer.
  expect(bench.box.run('ls -A /tmp/brenvik; cd /var/lib/brenvik; echo *.pid')).toBe('kept.pid old.pid');
  expect(bench.registered()).toMatchObject([{ id: 'kept' }]);
  expect(bench.wasMadeSafe()).toBe(true);
});

test('of two applications with one name, each is reached at its own path', async () => {
  await bench.deployService(1);
  await act('promote-systemd');
  // Promotion moved the application to `/usr/local/bin/app`. Adopting the sandbox path adds a
  // second one with the same id.
  await app_control({ action: 'adopt', app_id: 'app', target_path: '/tmp/brenvik/app' });
  const adopted = (action: string) => act(action, '/tmp/brenvik/app');
  expect(await adopted('stop')).toMatchObject({ ok: true });
  // The place that this promotion would use is taken by the other application, which must go on
  // answering.
  expect(await adopted('promote-systemd')).toMatchObject({
    ok: false,
    error: expect.stringContaining('/usr/local/bin/app'),
  });
  expect(await askService()).toMatch(/^v1/);

  expect(await act('stop', '/usr/local/bin/app')).toMatchObject({ ok: true });
  expect(await askService()).toBeUndefined();
});

test('a program that somebody has started is adopted as it runs, and no more is ended than was taken over', async () => {
  const { box } = bench;
  const program = '/usr/local/bin/broker';
  compileForBoard('#include <unistd.h>\nint main(void) { for (;;) pause(); }', box.path(program), {
    forThisMachine: true,
  });
  const adopt = () => app_control({ action: 'adopt', app_id: 'broker', target_path: program });
  const control = (action: string) => app_control({ action, app_id: 'broker' });
  // Gives the working folder, then the command line with `|` for each zero byte. That keeps
  // argument borders visible: `broker|-c|a b||` ends in an empty argument, which the process list
  // would not show.
  const runsIn = () => {
    const pid = bench
      .processes()
      .find((line) => line.includes('broker -c'))
      ?.split(' ')[0];
    return pid && box.run(`readlink /proc/${pid}/cwd; tr '\\000' '|' < /proc/${pid}/cmdline`).split('\n');
  };
  // Each shell hands over with `exec`, so the pid answered is that of `broker` itself.
  const start = (words: string) => bench.startStranger(`sh -c 'cd /srv/data && exec broker ${words}'`);
  box.run('mkdir -p /srv/data');
  const pids = [start('-c "a b" ""'), start('-x')];
  // With two running instances it is unclear which one to take over. Both pids are named and
  // nothing is registered.
  expect(await adopt()).toMatchObject({ ok: false, error: expect.stringContaining(pids.join(' ')) });
  expect(box.has('/var/lib/brenvik/registry.json')).toBe(false);

  // Leaves one instance and makes it the main process of `own.service`. What a unit already runs
  // is not up for adoption until that record is gone.
  box.run(
    `kill ${pids[1]}; echo 'ExecStart=${program}' > /etc/systemd/system/own.service; echo ${pids[0]} > /run/own.mainpid`,
  );
  expect(await adopt()).toMatchObject({ ok: false, error: expect.stringContaining('own.service') });
  box.run('rm /run/own.mainpid');
  expect(await adopt()).toMatchObject({ ok: true });
  const asItRan = ['/srv/data', 'broker|-c|a b||'];
  expect(runsIn()).toEqual(asItRan);
  for (const action of ['restart', 'promote-systemd']) {
    expect(await control(action)).toMatchObject({ ok: true });
    // After a restart the program is called by its full path, but folder and arguments, the empty
    // one included, are those it was found with.
    expect(runsIn()).toEqual(['/srv/data', `${program}|-c|a b||`]);
  }

  // This instance came after the adoption. The stop ends the adopted one, reports the other by its
  // pid and leaves it running.
  const byHand = start('-x');
  expect(await control('stop')).toMatchObject({
    ok: false,
    run_state: 'stopped',
    error: expect.stringContaining(`PID ${byHand}`),
  });
  expect(bench.processes()).toEqual([`${byHand} broker -x`]);
});

test('a program from elsewhere is adopted and run, or removed without harm to its namesakes', async () => {
  bench.box.write('/tmp/tools/My Tool!', '#!/bin/sh\nexit 3\n', 0o755);
  // The doubled slash is cleaned from the path, and the id is made from the file name with `-` for
  // the space and the exclamation mark.
  const adoption = { action: 'adopt', target_path: '/tmp/tools//My Tool!' };
  expect(await app_control(adoption)).toEqual({
    ok: true,
    action: 'adopt',
    id: 'My-Tool-',
    target_bin_path: '/tmp/tools/My Tool!',
  });
  expect(await app_control({ action: 'start', app_id: 'My-Tool-' })).toMatchObject({
    ok: false,
    exit_code: 3,
    transport_state: 'connected',
    error: 'Target execution was not confirmed.',
  });
  chmodSync(bench.box.path('/var/lib/brenvik'), 0o555);
  expect(await app_control(adoption)).toMatchObject({ ok: false });

  // Nobody writes to the pipe, so `awk` blocks on it and stays alive as a process whose script is
  // the file to be removed.
  bench.box.write('/tmp/tools/wait.awk', 'BEGIN { getline < "/run/nothing" }');
  bench.box.run('mkfifo /run/nothing; cd /tmp/tools; cp /bin/sleep .; ln -s /bin/busybox link');
  const commands = ['/tmp/tools/sleep 600', 'awk -f /tmp/tools/wait.awk', 'busybox sleep 600'];
  const pids = commands.map((command) => bench.startStranger(command));
  // The first runs on from a file that has been replaced meanwhile.
  bench.box.run('cd /tmp/tools; cp sleep new; mv new sleep');
  const remove = (target_path: string) => app_control({ action: 'remove-unmanaged', target_path });
  // Removing `link` ends nothing, although a process runs the `busybox` it points to. Removing
  // `sleep` ends the first process and removing `wait.awk` the second, while the third lives on
  // throughout.
  for (const [place, name] of ['link', 'sleep', 'wait.awk'].entries()) {
    const removed_path = `/tmp/tools/${name}`;
    expect(await remove(removed_path)).toMatchObject({ ok: true, removed_path });
    expect(bench.box.has(removed_path)).toBe(false);
    expect(pids.map((pid) => bench.isAlive(pid))).toEqual([place < 1, place < 2, true]);
  }
  // A path outside `/tmp`, the folder itself, and one that begins with `/tmp/` but resolves to
  // `/bin/sh`.
  for (const path of ['/etc/passwd', '/tmp', '/tmp/../bin/sh']) {
    expect(await remove(path)).toEqual({ ok: false, error: `Unsafe target_path '${path}'.` });
  }
  // Without an id, a stop is an error and does not fall back to some application or to all of
  // them.
  expect(await app_control({ action: 'stop' })).toEqual({
    ok: false,
    error: "Application 'null' not found in target registry",
  });
});
