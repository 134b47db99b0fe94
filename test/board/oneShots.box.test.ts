/*
 * Runs programs on the board that end, crash, hang, leave processes behind or lose their
 * connection, and checks what deploy, start, direct run and diagnosis report about them. The
 * programs are shell scripts or small C sources compiled on the spot, and many print their own pid
 * so that a test can ask afterwards whether they live. The last two tests write the registry
 * themselves and diagnose programs from it.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { app_control } from '../../src/backend/board/apps/control';
import { diagnose_app } from '../../src/backend/board/apps/diagnosis';
import { runDirectlyOnBoard } from '../../src/backend/projects/build/boardRun';
import { boardAndProjectForEachTest } from './applications';
import { compileForBoard } from './box/boardBox.mjs';

const bench = boardAndProjectForEachTest();

/**
 * Compiles into the project's `program`, which is what a following `bench.deploy()` puts on the
 * board. The returned bytes serve the direct runs, which need no deploy.
 */
function armProgram(source: string): Buffer {
  compileForBoard(source, join(bench.project, 'program'));
  return readFileSync(join(bench.project, 'program'));
}

/**
 * `volatile` keeps the compiler from dropping the read. The read of address 0 ends in SIGSEGV,
 * signal 11, which shells report as 128 + 11 = 139.
 */
const NULL_POINTER = 'int main() { return *(volatile int *)0; }';

test('a one-shot that never ends is stopped, and one that crashes is told as a crash and taken back', async () => {
  // `$$` is the shell's own pid, so the captured stdout is the very number that `isAlive` asks
  // about below.
  const endless = await bench.deployScript('echo $$; while :; do sleep 0.1; done');
  expect(endless).toMatchObject({
    stage: 'oneshot_run',
    transport_state: 'connected',
    run_state: 'stopped',
    error:
      'The program ran longer than 15s and was stopped on the board. With "mode": "service" in ipc-deploy.json it runs on.',
  });
  expect(bench.isAlive(endless.stdout)).toBe(false);
  expect(bench.wasMadeSafe()).toBe(true);

  armProgram(NULL_POINTER);
  expect(await bench.deploy()).toMatchObject({
    ok: false,
    exit_code: 139,
    rolled_back: true,
    run_state: 'failed',
    oracle_detail: expect.stringContaining('Segmentation fault'),
  });
  expect(bench.box.has('/var/lib/brenvik/app.pid')).toBe(false);
});

test('a one-shot is judged by its own exit code, and has ended also when it leaves something behind', async () => {
  // The bad scripts need a good version to be rolled back to; starting the application after the
  // loop must print `v1` again.
  await bench.deployScript('echo v1');
  // `ssh` itself ends with 255 when a connection fails, shells with 127 for an unknown command and
  // `timeout` with 124. Here the program chose these codes, so they must be reported as its own.
  for (const exit_code of [255, 127, 124]) {
    // With no line break at the end of stdout, anything appended to the program's output would
    // show up in the comparison.
    const bad = `printf 'no line break'; echo bad >&2; exit ${exit_code}`;
    expect(await bench.deployScript(bad)).toMatchObject({
      exit_code,
      rolled_back: true,
      oracle_detail: 'bad',
      stdout: 'no line break',
    });
  }
  expect(await app_control({ action: 'start', app_id: 'app' })).toMatchObject({ ok: true, stdout: 'v1' });
  expect(bench.processes()).toEqual([]);

  // The loop inherits stdout and stderr and goes on writing after the script has ended. The script
  // prints the loop's pid, which is read from the first line of the output.
  const talkative = '(while sleep 0.3; do echo tick; echo tock >&2; done) & echo $!';
  const left = await bench.deployScript(talkative);
  expect(left).toMatchObject({ ok: true, run_state: 'exited' });
  // At one round per 0.3 seconds the loop writes about three times in this pause, so it is seen to
  // survive writing after the deploy has returned.
  await sleep(1000);
  expect(bench.isAlive(left.stdout?.split('\n')[0])).toBe(true);
  expect(await app_control({ action: 'stop', app_id: 'app' })).toMatchObject({ run_state: 'stopped' });
  await expect.poll(() => bench.processes()).toEqual([]);
  const leaving = 'sleep 600 & echo $!; echo bad >&2; exit 255';
  // Overwriting the program in place avoids a deploy with its rollback, so the start alone is
  // judged. Exit code 255 must not be taken for a lost connection here.
  bench.box.write('/tmp/brenvik/app', `#!/bin/sh\n${leaving}\n`, 0o755);
  expect(await app_control({ action: 'start', app_id: 'app' })).toMatchObject({
    ok: false,
    exit_code: 255,
    transport_state: 'connected',
    error: 'bad',
  });

  const cut = bench.deployScript('echo begun > /tmp/begun; sleep 5');
  // The file appears once the program runs, so the connection drops during the run and not during
  // the upload. How the program ended cannot be known then, and the new file stays in place.
  await expect.poll(() => bench.box.has('/tmp/begun')).toBe(true);
  bench.box.dropConnections();
  expect(await cut).toMatchObject({ stage: 'oneshot_run', run_state: 'unknown', transport_state: 'unknown' });
  expect(bench.box.read('/tmp/brenvik/app')).toContain('begun');
});

test("a pid file that names another's process refuses within one boot, and counts for nothing after it", async () => {
  await bench.deployService(1);
  const stranger = bench.startStranger();
  // The pid now belongs to a living process that is not the application, and stopping by that
  // number would end the wrong program.
  bench.box.write('/var/lib/brenvik/app.pid', `${stranger}\n`);
  expect(await bench.deploy()).toMatchObject({
    stage: 'stop_before_swap',
    error: 'Managed PID belongs to a different application; stop refused.',
  });
  expect(await app_control({ action: 'start', app_id: 'app' })).toMatchObject({
    ok: false,
    run_state: 'unknown',
  });
  expect(bench.isAlive(stranger)).toBe(true);

  // Pids are given out anew after a boot, so the number in the file no longer says anything about
  // the application, even when a process has it.
  await bench.box.reboot();
  const heir = bench.startStranger();
  bench.box.write('/var/lib/brenvik/app.pid', `${heir}\n`);
  expect(await bench.deployScript('echo again')).toMatchObject({ ok: true, stdout: 'again' });
  expect(bench.isAlive(heir)).toBe(true);
});

test('a program that is run directly is told as crashed, or stopped also when it does not want to end', async () => {
  const run = (source: string, seconds?: number) =>
    runDirectlyOnBoard(bench.box.address, {
      content: armProgram(source),
      path: '/tmp/direct',
      restoresLeds: false,
      seconds,
    });
  expect(await run(NULL_POINTER)).toMatchObject({ exit_code: 139 });
  // `fork()` returns the child's pid in the parent, which ends with 255 at once, and 0 in the
  // child, which sleeps on. The run has to end with the parent.
  const parent = '#include <unistd.h>\nint main() { if (fork()) return 255; sleep(600); }';
  expect(await run(parent)).toMatchObject({ exit_code: 255, stdout: '', stderr: '' });
  // A program that ignores SIGTERM ends only by SIGKILL, which cannot be ignored.
  const stubborn =
    '#include <signal.h>\n#include <unistd.h>\nint main() { signal(SIGTERM, SIG_IGN); for (;;) pause(); }';
  // The stop has to do its work without the agent's file on the board. The red LED is lit first,
  // so that the `0` read at the end proves it was switched off.
  rmSync(bench.box.path('/usr/local/bin/ipc-board-agent'));
  bench.box.write('/sys/class/leds/rgb-red/brightness', '255\n');
  expect(await run(stubborn, 3)).toMatchObject({ stderr: expect.stringContaining('was stopped') });
  // A process may vanish between the listing and the read, which makes `cat` fail; `true` keeps
  // the command from failing with it.
  expect(bench.box.run('cat /proc/[0-9]*/cmdline 2>/dev/null; true')).not.toContain('/tmp/direct');
  expect(bench.box.read('/sys/class/leds/rgb-red/brightness')).toBe('0\n');
});

test('a diagnosis names signal, function and line of a crash in a thread, with the registered arguments', async () => {
  const source = `#include <pthread.h>
#include <string.h>
void *worker(void *word) {
  return strcmp(word, "it's two") ? 0 : *(void *volatile *)0;
}
int main(int count, char **words) { pthread_t t; pthread_create(&t, 0, worker, words[1]); pthread_join(t, 0); }`;
  compileForBoard(source, bench.box.path('/root/threads'), {
    forThisMachine: true,
    flags: ['-g', '-pthread'],
  });
  const applications = [{ id: 'threads', target_bin_path: '/root/threads', args: ["it's two"] }];
  bench.box.write('/var/lib/brenvik/registry.json', JSON.stringify({ applications }));

  const crash = await diagnose_app({ app_id: 'threads' });
  expect(crash).toMatchObject({
    ok: true,
    crashed: true,
    signal: 'SIGSEGV',
    signal_reason: 'Segmentation fault.',
  });
  expect(crash.stack_frames?.[0]).toMatch(/worker .*:4$/);
  expect(crash.strace_tail).toContain('SIGSEGV');
  expect(bench.wasMadeSafe()).toBe(true);
  // These arguments replace the registered ones. The word differs from `it's two`, so the thread
  // returns 0 and the same program ends without a crash.
  expect(await diagnose_app({ app_id: 'threads', args_str: '"no crash"' })).toMatchObject({
    ok: true,
    crashed: false,
  });
  expect(await diagnose_app({ binary_path: '/root/none' })).toMatchObject({
    error: 'Binary not found on target: /root/none',
  });

  bench.box.cableOut();
  expect(await diagnose_app()).toMatchObject({
    ok: false,
    ssh_reachable: false,
    usb_fallback: { serial_ports: [] },
  });
});

test('a diagnosis of a program that forks and waits has all its sections, and leaves only the running instance', async () => {
  const source = '#include <unistd.h>\nint main() { fork(); for (;;) pause(); }';
  compileForBoard(source, bench.box.path('/root/forks'), { forThisMachine: true });
  const applications = [{ id: 'forks', target_bin_path: '/root/forks', mode: 'service' }];
  bench.box.write('/var/lib/brenvik/registry.json', JSON.stringify({ applications }));
  await app_control({ action: 'start', app_id: 'forks' });
  // Parent and child both wait for ever, so one instance counts as two processes.
  await expect.poll(() => bench.processes()).toHaveLength(2);
  const before = bench.processes();

  const { strace_tail, dmesg_tail } = await diagnose_app({ app_id: 'forks' });
  expect([strace_tail, dmesg_tail]).toEqual([expect.stringMatching(/./), expect.stringContaining('SR1.0')]);
  // The entries begin with the pid, so equal lists mean that the same two processes still run and
  // the diagnosis left none of its own.
  expect(bench.processes()).toEqual(before);
});
