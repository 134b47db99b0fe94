/*
 * Runs real programs and shell lines through runCommand, runForBytes and runShell and checks the
 * results they give. Where a command leaves a process behind, it prints that pid with `echo $!`,
 * and the test polls until the process is gone, since a sent signal takes effect a little later.
 */
import { afterEach, expect, test } from 'vitest';
import { isPidAlive } from './processes';
import { runCommand, runForBytes, runShell } from './runCommand';
import { whichSync } from './which';

afterEach(() => {
  delete process.env.KEST_SHUTDOWN_TOKEN;
});

// The first two are refused before anything is spawned. Code 137 stands for whichever signal ended
// the program, here TERM, and " no " comes back trimmed.
test.each([
  ['an option in place of a program', ['-rf'], 1, 'Unsafe or empty command executable.'],
  ['nothing', [], 1, 'Unsafe or empty command executable.'],
  ['a missing program', ['no-such-program-here'], 127, 'Command not found: no-such-program-here'],
  ['a program ended by a signal', ['sh', '-c', 'kill -TERM $$'], 137, ''],
  ['a status of its own', ['sh', '-c', 'echo " no " >&2; exit 3'], 3, 'no'],
])('a command answers its outcome: %s', async (_, argv, rc, stderr) => {
  expect(await runCommand(argv)).toMatchObject({ rc, stdout: '', stderr });
});

test('bytes that are no text go through a command unchanged', async () => {
  const input = Buffer.from([0, 255, 10, 32, 200]);
  expect(await runForBytes(['cat'], { input })).toMatchObject({ rc: 0, stdout: input });
  // Here a missing program gives 1, not the 127 of runCommand, because runForBytes passes its own
  // notFoundCode.
  expect(await runForBytes(['no-such-program-here'])).toMatchObject({ rc: 1 });
});

test('at the time-out everything that a command started is ended, whatever it ignores', async () => {
  // Both shells ignore TERM, but without graceMs the group gets SIGKILL at once. Output read
  // before the time-out is kept, so the pid is still in stdout.
  const result = await runShell('trap "" TERM; (trap "" TERM; sleep 20) & echo $!; wait; sleep 20', {
    timeout: 2,
  });
  expect(result).toMatchObject({ rc: 124, stderr: 'Timeout after 2s' });
  const grandchild = Number(result.stdout);
  expect(grandchild).toBeGreaterThan(0);
  const state = async () => (await runShell(`ps -o stat= -p ${grandchild}`)).stdout;
  // What has ended may wait for somebody to take note.
  await expect.poll(state).toMatch(/^(Z.*)?\s*$/);
});

test('with time to tidy up a command is asked first, and what ignores that is ended afterwards', async () => {
  const heard: string[] = [];
  // With `exec` the sleep takes over the subshell's pid and its ignored TERM, so `$!` names the
  // process that must be killed after the grace time.
  const line = '(trap "" TERM; exec sleep 20) & echo $!; trap "echo tidy; exit" TERM; wait';
  const result = await runShell(line, {
    timeout: 1,
    graceMs: 500,
    onOutput: (chunk) => heard.push(`${chunk}`),
  });
  expect(result).toMatchObject({ rc: 124, stdout: heard.join('') });
  const [deaf, lastWords] = result.stdout.split('\n');
  expect(lastWords).toBe('tidy');
  await expect.poll(() => isPidAlive(Number(deaf))).toBe(false);
});

test('what a command leaves in the background holds up nobody, and ends', async () => {
  // The shell exits at once while the sleep holds its pipes open. One second later the group is
  // killed, well before the time-out, so rc stays 0.
  const { rc, stdout } = await runShell('sleep 20 & echo $!', { timeout: 5 });
  expect(rc).toBe(0);
  await expect.poll(() => isPidAlive(Number(stdout))).toBe(false);
});

test('a process that is held up when a command ends still reads what the command has said', async () => {
  const holdUp = (ms: number) => {
    for (const end = performance.now() + ms; performance.now() < end; );
  };
  setImmediate(() => holdUp(200));
  // The second command ends while the first one's output is taken: its end is told before its own output is read.
  const takesLong = () => {
    holdUp(700);
    // The second command ends about 400 ms in, during the 700 ms hold. The next 1100 ms outlast
    // the one second allowed for last output, so its timer is due before "second" is read; the
    // pipes must stay open one more turn.
    setImmediate(() => holdUp(1100));
  };
  const [, { stdout }] = await Promise.all([
    runShell('echo first', { onOutput: takesLong }),
    runShell('sleep 0.4; echo second'),
  ]);
  expect(stdout).toBe('second\n');
});

test('a child gets its input and no token of the backend; its PATH has only absolute folders', async () => {
  process.env.KEST_SHUTDOWN_TOKEN = 'secret';
  const env = { ...process.env, PATH: `${process.env.PATH}:.:bin::/opt/x` };
  const script = 'cat; echo "[$KEST_SHUTDOWN_TOKEN]"; echo "$PATH"';
  const direct = await runCommand(['/bin/sh', '-c', script], { env, input: '' });
  // runCommand drops `.`, `bin` and the empty entry from PATH; runShell below passes it on
  // unchanged. The empty input still closes stdin, so `cat` ends.
  expect(direct.stdout).toBe(`[]\n${process.env.PATH}:/opt/x`);
  const shell = await runShell(script, { env, input: 'in ' });
  expect(shell.stdout).toBe(`in []\n${env.PATH}\n`);
});

test('too much output stops the command', async () => {
  // `yes` never stops by itself, so the output limit has to end it long before the 60 seconds.
  const { rc, stderr } = await runShell('yes', { timeout: 60 });
  expect([rc, stderr]).toEqual([1, expect.stringContaining('32 MiB')]);
});

test('finds executables on absolute folders only', () => {
  expect(whichSync('sh', '.:bin:/bin')).toBe('/bin/sh');
  expect(whichSync('-v')).toBeUndefined();
  expect(whichSync('./sh', '/bin')).toBeUndefined();
  // The file exists there but is not executable.
  expect(whichSync('passwd', '/etc')).toBeUndefined();
});
