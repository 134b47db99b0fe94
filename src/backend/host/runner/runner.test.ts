/*
 * Drives a real backend through its routes and checks what becomes of real processes: programs in
 * the first group, then the end of the backend itself, then tasks. One build of the backend serves
 * all tests, and `serve` sets up a project with a single target, "app", unless told otherwise.
 * Many of the commands print "ready" and a process id, which `toldPid` reads back from the log so
 * that a test can see whether that very process lives. What happens in its own time, such as a
 * crash or the death of a child, is polled for.
 */
import { once } from 'node:events';
import {
  chmodSync,
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { isPidAlive } from '../../../node/process/processes';
import { type BackendProgram, buildBackendProgram } from '../../commandLine/backendProgram.fixture';
import type { Tree } from '../../paths/projectTree.fixture';
import { HERE, serveTargets } from '../hostBackend.fixture';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

const serve = (target: object, files?: Tree, environment?: Record<string, string>) =>
  serveTargets(program, [{ ...HERE, id: 'app', ...target }], files, environment);
type Served = Awaited<ReturnType<typeof serve>>;

/** Waits for the line in which a program tells a process id. */
async function toldPid({ get }: Served, target_id = 'app'): Promise<number> {
  // Without a match this is NaN, which is not greater than 0, so the poll goes on until the line
  // has been logged.
  const told = async () => Number(/ready (\d+)/.exec((await get('host/state', { target_id })).log_tail)?.[1]);
  await expect.poll(told).toBeGreaterThan(0);
  return told();
}

/**
 * Colour codes split the printed address between host and port, so finding it takes more than a
 * plain search. The SIGTERM handler works once and needs 100 ms to write "whole": a second SIGTERM
 * in that time would kill the process before anything is saved.
 */
const SERVER = `
const server = require('http').createServer((_, answer) => answer.end('hello')).listen(0, '127.0.0.1', () =>
  console.log('\\x1b[32mhttp://127.0.0.1:\\x1b[1m' + server.address().port + '\\x1b[0m/ ready ' + process.pid));
process.once('SIGTERM', () => setTimeout(() => { require('fs').appendFileSync('saved', 'whole'); process.exit(); }, 100));`;
/**
 * The inner shell ignores SIGTERM, and `exec` passes that on to `sleep` under the same process id.
 * So the process that was told of outlives a polite request, and as a grandchild it does not end
 * with the outer shell either.
 */
const DEAF = `sh -c 'trap "" TERM; echo ready $$; exec sleep 600 >/dev/null 2>&1' & sleep 600`;

describe('a program', () => {
  test('starts once, answers at its address, and is asked only once to end', async () => {
    const served = await serve({ run_cmd: 'node server.cjs' }, { 'server.cjs': SERVER });
    const { get, post, folder } = served;
    expect(await get('host/state')).toMatchObject({
      ok: true,
      status: 'stopped',
      command: 'node server.cjs',
    });
    // The second start must not launch another server, whether it joins the pending one or finds
    // the program running; the equal process ids show it.
    const [first, second] = await Promise.all([post('host/start'), post('host/start')]);
    expect(first).toMatchObject({ running: true, target_id: 'app', pid: second.pid });
    const pid = await toldPid(served);
    // The address stands on the same line as the process id that `toldPid` has waited for, so it
    // can be fetched without polling.
    expect(await (await fetch((await get('host/state')).detected_url)).text()).toBe('hello');

    // Three requests to end the same server arrive together. If each sent its own SIGTERM, the
    // second would cut the server off before "saved" is written.
    const [stopped] = await Promise.all([post('host/stop'), post('host/stop'), post('host/shutdown')]);
    expect(stopped).toMatchObject({ status: 'stopped', pid: null, detected_url: null });
    expect(readFileSync(join(folder, 'saved'), 'utf8')).toBe('whole');
    await expect.poll(() => isPidAlive(pid)).toBe(false);
    expect(await get('host/logs')).toMatchObject({ debug_context: null });
    expect(await post('host/start')).toMatchObject({ ok: true, running: true });
  });

  test('keeps the address of its page, however much it logs, until it tells another', async () => {
    // The address of the page comes first and is followed by 30,000 lines of 24 characters,
    // 720,000 in all. That is far more than the 12,000 that `log_tail` keeps, so the address
    // cannot come from the tail, and the later `/api` address must not take its place.
    const server = `console.log('  Local:   http://localhost:1234/');
      console.log('http://localhost:99/api\\n'.repeat(30_000));
      require('fs').watch('.', (_, name) => name === 'moved' && console.log('  Local:   http://localhost:1235/'));
      setInterval(() => {}, 1000);`;
    const { get, post, folder } = await serve({ run_cmd: 'node server.cjs' }, { 'server.cjs': server });
    await post('host/start');
    const address = async () => (await get('host/state')).detected_url;
    await expect.poll(async () => (await get('host/state')).log_tail.length).toBeGreaterThan(9000);
    await expect.poll(address).toBe('http://localhost:1234/');
    writeFileSync(join(folder, 'moved'), '');
    await expect.poll(address).toBe('http://localhost:1235/');
    expect(await post('host/restart', { command: 'sleep 600' })).toMatchObject({ detected_url: null });
  });

  test('is ended once the manifest names its target no more, and only then', async () => {
    const { get, post, folder } = await serve({ run_cmd: `sh -c 'echo ready $$; exec sleep 600'` });
    const manifest = join(folder, 'ipc-deploy.json');
    const before = readFileSync(manifest, 'utf8');
    const { pid } = await post('host/start');
    // One manifest is cut off in the middle, the other names no target. Neither tells that "app"
    // was dropped, and a half-saved file must not cost a running program its life: with no names
    // at all, `endForgotten` does nothing.
    for (const unclear of [before.slice(0, -9), '{ "targets": [] }']) {
      writeFileSync(manifest, unclear);
      await get('host/state');
    }
    expect(isPidAlive(pid)).toBe(true);
    writeFileSync(manifest, before.replace('"id":"app"', '"id":"renamed"'));
    expect(await get('host/state')).toMatchObject({ target_id: 'renamed', status: 'stopped' });
    // A look at the state only sets the ending going, so the death is polled for. The start below
    // waits for the ending first, which is why `next` can be checked at once there.
    await expect.poll(() => isPidAlive(pid)).toBe(false);

    const { pid: next } = await post('host/start');
    writeFileSync(manifest, before);
    expect(await post('host/start')).toMatchObject({ target_id: 'app', running: true });
    expect(isPidAlive(next)).toBe(false);
  });

  test('restarts with its last command, and leaves no grandchild behind', async () => {
    const served = await serve({ run_cmd: 'true' });
    await served.post('host/start', { command: DEAF });
    const grandchild = await toldPid(served);
    // No command is given, so the one of the last start is used and not the `true` of the
    // manifest.
    expect(await served.post('host/restart')).toMatchObject({ running: true, command: DEAF });
    await expect.poll(() => isPidAlive(grandchild)).toBe(false);
  });

  test('that leaves another in the background has ended with its own code, and a stop ends the other', async () => {
    const served = await serve(
      { run_cmd: 'sh start.sh' },
      { 'start.sh': 'sleep 600 & echo ready $!\nexit 0' },
    );
    const { get, post } = served;
    await post('host/start');
    const pid = await toldPid(served);
    await expect.poll(() => get('host/state')).toMatchObject({ status: 'exited', exit_code: 0 });
    expect(await get('host/logs')).toMatchObject({ debug_context: null });
    expect(isPidAlive(pid)).toBe(true);
    // The shell that was started is long gone. `Program.stop` still ends what is left of it
    // without asking whether it runs; otherwise the `sleep` would live on with nobody to stop it.
    await post('host/stop');
    await expect.poll(() => isPidAlive(pid)).toBe(false);
  });

  test('that crashes is recorded once for each run, until the logs are cleared', async () => {
    // The shell kills itself with signal 11, hence the code -11. The other two lines test the
    // record: one looks like a stack frame and holds a value to be redacted, the other is not
    // ASCII.
    const crash = 'echo "  at main token=abc"; echo 最後; kill -SEGV $$';
    const { get, post, runtimePath, runtimeText } = await serve({ run_cmd: crash, lang: 'c' });
    for (let run = 0; run < 2; run += 1) {
      await post('host/start');
      await expect.poll(() => get('host/state')).toMatchObject({ status: 'error', signal: 'SIGSEGV' });
      expect(JSON.parse(runtimeText('debug-context.json'))).toMatchObject({
        source: 'host_runner',
        lang: 'c',
        crashed: true,
        error: 'Local process exited with code -11 (SIGSEGV)',
        app_log_tail: 'at main token=[REDACTED]\n最後',
        stack_frames: ['at main token=[REDACTED]'],
      });
      // With the file gone, a second record of the same run would show up again in the next
      // answer. It stays null because `Program` keeps the promise of its first record and never
      // makes another.
      rmSync(runtimePath('debug-context.json'));
      expect(await get('host/logs')).toMatchObject({ runner: { status: 'error' }, debug_context: null });
    }
    // Clearing drops the ended program from its entry, so the target looks as if it had never run.
    await post('host/clear-logs');
    expect(await get('host/state')).toMatchObject({ status: 'stopped', exit_code: null, started_at: null });
  });

  test('in C is heard while it runs, as any other', async () => {
    // C holds back its standard output when that is no terminal, and `pause()` keeps the program
    // from ending and flushing it. The line gets into the log only if the start has made the
    // program write line by line.
    const source =
      '#include <stdio.h>\n#include <unistd.h>\nint main(void) { printf("Order 1 handled\\n"); pause(); }';
    const { get, post } = await serve({ run_cmd: 'cc shop.c -o shop && ./shop' }, { 'shop.c': source });
    await post('host/start');
    await expect.poll(async () => (await get('host/state')).log_tail).toBe('Order 1 handled');
  });

  test('that crashes without a word tells where once it is diagnosed, also by a later backend', async () => {
    // `fopen` gives null for the missing file and `fgetc` crashes on it, without any output.
    // `main` stands on the second line of the source, which is the `pump.c:2` expected below. The
    // space in "no file" checks that a quoted argument stays in one piece.
    const source =
      '#include <stdio.h>\nint main(int c, char **words) { return fgetc(fopen(words[1], "r")) == 0; }';
    const target = { cwd: 'pump', build_cmd: 'cc -g pump.c -o pump', run_cmd: './pump "no file"' };
    const { get, post, folder } = await serve(target, { 'pump/pump.c': source });
    await post('host/task', { kind: 'build' });
    await post('host/start');
    await expect.poll(() => get('host/state')).toMatchObject({ status: 'error', signal: 'SIGSEGV' });
    // A second backend with a project of its own is asked about the folder of the first. It has
    // never started the program, so all that it knows of the crash must come from that folder.
    const later = await serve({});
    const { debug_context } = await later.post('host/diagnose', { project_dir: folder });
    expect(debug_context).toMatchObject({ source: 'host_runner', signal: 'SIGSEGV', target_id: 'app' });
    expect(debug_context.stack_frames.join('\n')).toMatch(/main .*pump\.c:2/);
    // Besides the source and the built program nothing may remain in the folder, whatever the
    // diagnosis has needed.
    expect(readdirSync(join(folder, 'pump'))).toEqual(['pump', 'pump.c']);
  });

  test('is not run again for its diagnosis when only a shell can tell its arguments', async () => {
    // Each run appends its arguments to `runs`. A shell turns `*` into the names of the files
    // there, so a bare `*` in that file would betray a second run without a shell.
    const files = { crash: '#!/bin/sh\necho "$@" >> runs\nkill -SEGV $$\n' };
    const { get, post, folder } = await serve({ run_cmd: './crash *' }, files);
    chmodSync(join(folder, 'crash'), 0o755);
    await post('host/start');
    await expect.poll(() => get('host/state')).toMatchObject({ status: 'error', signal: 'SIGSEGV' });
    await post('host/diagnose');
    expect(readFileSync(join(folder, 'runs'), 'utf8')).not.toContain('*');
  });

  test('keeps the record of its crash when no check can run before its packages are there', async () => {
    const files = { 'package.json': '{ "devDependencies": { "typescript": "5" } }', 'tsconfig.json': '{}' };
    const { get, post } = await serve({ run_cmd: `node -e 'throw Error("No recipe")'` }, files);
    await post('host/start');
    await expect.poll(() => get('host/state')).toMatchObject({ status: 'error' });
    // The stage "runtime" and the text of the thrown error show that the record still is the one
    // from the start, not one that the diagnosis has written over it.
    expect(await post('host/diagnose')).toMatchObject({
      check_ran: false,
      debug_context: { stage: 'runtime', stderr: expect.stringContaining('No recipe') },
    });
  });

  test("gets none of Pelm's tokens, and its own secrets stay in its raw log", async () => {
    const tokens = { KEST_BACKEND_CLIENT_TOKEN: 'pelm-one', KEST_SHUTDOWN_TOKEN: 'pelm-two' };
    const environment = { ...tokens, VARNET_SHUTDOWN_TOKEN: 'pelm-three', GITHUB_TOKEN: 'mine-123' };
    // Prints the variables in question and then fails, so that both the build and the run leave a
    // log and a record to search.
    const print = 'env | grep -E "TOKEN|KEST_"; exit 1';
    const { get, post, runtimePath, runtimeText } = await serve(
      { run_cmd: print, build_cmd: print },
      {},
      environment,
    );
    await post('targets/build');
    await post('host/start');
    await expect.poll(() => get('host/state')).toMatchObject({ status: 'error' });
    // The names of the runtime files whose text matches.
    const holding = (text: RegExp) =>
      readdirSync(runtimePath('')).filter((name) => text.test(runtimeText(name)));
    expect(holding(/pelm-|KEST_DATA_DIR|CLIENT_TOKEN/)).toEqual([]);
    expect(holding(/mine-123/)).toEqual(['app-run.log']);
    // The name of the variable must be found in three files. Without this, the checks above would
    // also pass if the output had never been written.
    expect(holding(/GITHUB_TOKEN/)).toHaveLength(3);
  });

  test('keeps its log when an old record expires, for as long as it runs', async () => {
    const served = await serve({ run_cmd: 'echo ready $$; sleep 600' });
    const logSurvives = async () => {
      // An epoch of 1 is one second into 1970, so this record has expired by any measure. Pruning
      // it may take the log along only when no program is writing to it.
      writeFileSync(served.runtimePath('debug-context.json'), '{"captured_at_epoch": 1}');
      expect(await served.get('apps/debug-context')).toMatchObject({ expired_pruned: true });
      return existsSync(served.runtimePath('app-run.log'));
    };
    await served.post('host/start');
    expect(await logSurvives()).toBe(true);
    await served.post('host/stop');
    expect(await logSurvives()).toBe(false);
  });

  // Each target is refused at a different point: for where it executes, for its missing folder,
  // for having no command, and, as its `lang` sends it to the inspector, for not being an Electron
  // project.
  test.each([
    [{ project_type: 'arm-embedded-app', target_profile: 'board' }, "Target 'app' executes on the board"],
    [{ cwd: 'gone' }, 'Project directory not found'],
    [{}, 'No run/dev command detected'],
    [{ lang: 'ts-react-electron' }, 'this is not an Electron project'],
  ])('is refused for %j', async (target, error) => {
    const { post } = await serve(target);
    expect(await post('host/start')).toMatchObject({ ok: false, error: expect.stringContaining(error) });
  });
});

test.each<[string, (served: Served) => unknown]>([
  ['a signal', ({ backend }) => backend.kill('SIGINT')],
  ['a request', ({ post }) => post('shutdown')],
])('nothing is left when %s ends the backend', async (_, end) => {
  // "constructor" is also a name that every plain object inherits, so a lookup by target id in
  // such an object would find something that is no target. The test command keeps its process id
  // through `exec`, so the number in `tester` is that of the `sleep`.
  const targets = [
    { ...HERE, id: 'app', run_cmd: 'node server.cjs', test_cmd: 'echo $$ > tester; exec sleep 600' },
    { ...HERE, id: 'constructor', run_cmd: DEAF },
  ];
  const served = await serveTargets(
    program,
    targets,
    { 'server.cjs': SERVER },
    { KEST_SHUTDOWN_TOKEN: 'end' },
  );
  const text = (name: string) => readFileSync(join(served.folder, name), 'utf8');
  await Promise.all(targets.map(({ id }) => served.post('host/start', { target_id: id })));
  // Not awaited, as the task would run for ten minutes. The request may break off when the backend
  // ends, and that must not fail the test.
  served.post('host/task', { kind: 'test' }).catch(() => {});
  // The line break after the digit shows that the whole number has been written.
  await expect.poll(() => text('tester')).toMatch(/\d\n/);
  const pids = [await toldPid(served), await toldPid(served, 'constructor'), Number(text('tester'))];
  // Listening for the exit comes first in the list, so it cannot be missed however fast the
  // backend ends.
  await Promise.all([once(served.backend, 'exit'), end(served)]);
  expect(text('saved')).toBe('whole');
  await expect.poll(() => pids.filter(isPidAlive)).toEqual([]);
});

describe('a task', () => {
  test('that fails after much output keeps its last error, and writes through no link', async () => {
    // Each line takes 22 bytes, seven characters of three bytes and a line break, which makes
    // about 5.3 million bytes. Whatever shortens that can cut through a character, and would leave
    // the U+FFFD that the pattern below rules out. Setting `exitCode` instead of calling `exit`
    // lets Node write everything out first.
    const script = `process.stderr.write('編譯中，請稍候\\n'.repeat(240000) + '錯誤：找不到符號'); process.exitCode = 2`;
    const files = { 'build.cjs': script, profile: 'mine', '.agents/runtime/targets/app/': '' };
    const { post, folder, runtimePath, runtimeText } = await serve({ build_cmd: 'node build.cjs' }, files);
    // The folder was made beforehand so that the link can wait where the log will go. Writing
    // through it would overwrite `profile`, a file of the project.
    symlinkSync(join(folder, 'profile'), runtimePath('build.log'));
    const receipt = await post('host/task', { kind: 'build' });
    expect(receipt).toMatchObject({ ok: false, exit_code: 2 });
    const { stderr, stage } = JSON.parse(runtimeText('debug-context.json'));
    expect(stage).toBe('build');
    for (const text of [receipt.stderr, runtimeText('build.log'), stderr]) {
      expect(text).toMatch(/^[^\uFFFD]+請稍候\n錯誤：找不到符號$/);
    }
    expect(readFileSync(join(folder, 'profile'), 'utf8')).toBe('mine');
  });

  test('refuses another kind, and takes its workers with it', async () => {
    // Leaves a worker in the background, prints its process id, and then runs until the test
    // creates `go`, so the task is surely still active when the second one is asked for.
    const build_cmd = 'sleep 600 & echo $!; until [ -e go ]; do sleep 0.02; done';
    const { get, post, folder } = await serve({ build_cmd });
    // "lint" is no known kind and becomes a typecheck, which falls back to the build command as
    // the target has no other.
    const first = post('host/task', { kind: 'lint' });
    await expect.poll(() => get('host/state')).toMatchObject({ active_task: { kind: 'typecheck' } });
    expect(await post('host/task', { kind: 'test' })).toEqual({
      ok: false,
      error: 'Target is already running typecheck.',
    });
    writeFileSync(join(folder, 'go'), '');
    const receipt = await first;
    expect(receipt).toMatchObject({ ok: true, command: build_cmd, error: '' });
    await expect.poll(() => isPidAlive(Number(receipt.stdout))).toBe(false);
    expect(await get('host/state')).toMatchObject({ active_task: null, last_task: { ok: true } });
  });

  test('that takes too long may tidy up, and is the check of a diagnosis', async () => {
    const tidy = `trap 'sleep 0.3; echo tidied >&2; exit' TERM; sleep 600 & wait`;
    const { post } = await serve({ build_cmd: 'sh tidy.sh; true' }, { 'tidy.sh': tidy });
    // The 1 is raised to the shortest timeout, 2000 ms, hence "after 2s". The text "tidied" comes
    // 0.3 s after the SIGTERM, so it is there only if the command gets time between being asked to
    // end and being killed.
    expect(await post('host/diagnose', { timeout_ms: 1 })).toMatchObject({
      ok: true,
      check_ran: true,
      check_ok: false,
      check: { exit_code: 124, stderr: expect.stringMatching(/tidied\s+Timed out after 2s\.$/) },
      debug_context: { source: 'host_task', exit_code: 124 },
    });
  });

  test('that has found no test has failed', async () => {
    // The command itself ends with 0. Its line about 0 tests is what turns the receipt into a
    // failure with code 5.
    const { post } = await serve({ test_cmd: 'echo "Ran 0 tests in 0.000s" >&2' });
    expect(await post('host/task', { kind: 'test' })).toMatchObject({
      ok: false,
      exit_code: 5,
      error: expect.stringContaining('\nNo test was run.'),
    });
  });

  test('without a command is refused, unless it is a build', async () => {
    const { post, runtimeText } = await serve({});
    expect(await post('host/task', { kind: 'test' })).toMatchObject({
      error: 'No test command detected for this project.',
    });
    // The target is named in the manifest, so a build without a command is answered as done, and
    // the log says so instead of keeping the text of an earlier build.
    expect(await post('host/task', { kind: 'build' })).toMatchObject({ ok: true, command: '' });
    expect(runtimeText('build.log')).toBe('No build command required.');
    expect(await post('host/diagnose')).toMatchObject({ check_ran: false, check_ok: true, check: null });
  });
});
