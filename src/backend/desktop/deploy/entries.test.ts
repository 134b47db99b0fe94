/*
 * Drives deploy and diagnosis from outside, against a backend program that is built once for all
 * tests. Most tests write a manifest and small C or shell programs into a folder of their own,
 * post to a route and compare the answer with the debug context left on disk. Others start the
 * program from the command line or call the output readers directly. The programs are really
 * compiled and run, so the tests need the tools they call, such as `cc`.
 */
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import { isPidAlive } from '../../../node/process/processes';
import { whichSync } from '../../../node/process/which';
import { buildBackendProgram } from '../../commandLine/backendProgram.fixture';
import { HERE, serveTargets } from '../../host/hostBackend.fixture';
import { projectTree } from '../../paths/projectTree.fixture';
import { readGdb, readOwnOutput } from '../diagnosis/toolOutput';

const program = await buildBackendProgram();
afterAll(() => program.remove());

const PASSES = 'int main(void) { return 0; }';
/**
 * The write through a null pointer ends the program with SIGSEGV; it happens in `fall` so that a
 * stack frame has a name to look for.
 */
const CRASHES = 'void fall(void) { *(volatile int *)0 = 1; } int main(void) { fall(); }';
/**
 * Waits for a signal without using the processor, as a service or an open window would stay.
 */
const STAYS = '#include <unistd.h>\nint main(void) { pause(); }';
const CONTEXT = '.agents/runtime/debug-context.json';

function target(id: string, mode = 'oneshot') {
  return { ...HERE, id, mode, build_cmd: `cc -g -rdynamic ${id}.c -o ${id}`, host_artifact: id };
}

const contextOf = (folder: string) => JSON.parse(readFileSync(join(folder, CONTEXT), 'utf8'));

test('a deploy judges every target of this computer, records the first failure and forgets it once all pass', async () => {
  // This target lacks the `HERE` fields and must be left out: six targets go in, five results are
  // expected.
  const onBoard = { id: 'sensor', project_type: 'arm-embedded-app', host_artifact: 'app.c' };
  const targets = [
    target('app'),
    onBoard,
    target('early', 'service'),
    target('stays', 'gui'),
    target('broken'),
    { ...target('typed'), build_cmd: 'echo "a.ts: error TS2322"; echo "npm notice run tsc" >&2; exit 2' },
  ];
  const files = { 'app.c': CRASHES, 'early.c': CRASHES, 'stays.c': STAYS, 'broken.c': 'no C' };
  const { folder, post } = await serveTargets(program, targets, files);

  const answer = await post('apps/deploy');
  // The answer's error is that of `app`, the first to fail. A signal shows as its negative number,
  // so SIGSEGV gives -11.
  expect(answer).toMatchObject({ ok: false, error: 'Desktop binary exited with code -11 (SIGSEGV)' });
  expect(answer.results).toMatchObject([
    { stage: 'runtime', exit_code: -11, signal: 'SIGSEGV' },
    { stage: 'runtime', oracle_detail: 'Exited early with code -11 (SIGSEGV)' },
    { stage: 'verified', oracle_detail: expect.stringContaining('Running cleanly') },
    { stage: 'build', error: expect.stringContaining('broken.c') },
    { stage: 'build', error: 'a.ts: error TS2322', stderr: 'npm notice run tsc' },
  ]);
  // The last targets failed in their build, yet the record holds the runtime crash of the first.
  expect(contextOf(folder)).toMatchObject({ source: 'app_deploy', stage: 'runtime', crashed: true });

  writeFileSync(join(folder, 'app.c'), PASSES);
  // Choosing the repaired `app` alone is enough to clear the record, although `broken` and `typed`
  // would still fail.
  expect(await post('apps/deploy', { app_id: 'app' })).toMatchObject({ ok: true, application_count: 1 });
  expect(existsSync(join(folder, CONTEXT))).toBe(false);
});

test('a deploy guesses no program beside a manifest that cannot be read', async () => {
  // The trailing comma makes the manifest invalid JSON, while `src/main.c` offers a program that
  // could be guessed. The answer must name the bad manifest instead.
  const files = { 'ipc-deploy.json': '{"targets": [],}', 'src/main.c': PASSES };
  const { post } = await serveTargets(program, [], files);
  expect((await post('apps/deploy')).error).toContain('is not valid JSON');
});

test('what a deploy has started for a target without an id is none of a target that is gone', async () => {
  // `JSON.stringify` drops an undefined `id`, so the manifest on disk has a target without one.
  const applications = [{ ...target('stays', 'service'), id: undefined }];
  const files = { 'ipc-deploy.json': JSON.stringify({ applications }), 'stays.c': STAYS };
  const { post } = await serveTargets(program, [], files);
  const { results } = await post('apps/deploy');
  // The verdict's text carries the pid of the program left running; it must survive the start of
  // an unrelated command.
  const pid = Number(/pid (\d+)/.exec(results[0].oracle_detail)?.[1]);
  await post('host/start', { command: 'true' });
  expect(isPidAlive(pid)).toBe(true);
});

test('a page that was built elsewhere than guessed leaves no failure', async () => {
  const page = { ...HERE, id: 'page', lang: 'ts-react-web', mode: 'gui', host_artifact: 'dist/index.html' };
  // The build makes only `.next`, so `dist/index.html` never exists. A finished build has to be
  // enough here.
  const { folder, post } = await serveTargets(program, [{ ...page, build_cmd: 'mkdir -p .next' }]);
  expect(await post('apps/deploy')).toMatchObject({ ok: true, results: [{ ok: true, stage: 'verified' }] });
  expect(existsSync(join(folder, CONTEXT))).toBe(false);
});

test('the diagnosis of a script for Node checks it, whatever its name ends in and wherever it lies', async () => {
  const script = {
    ...HERE,
    id: 'a',
    cwd: 'packages/a',
    lang: 'ts-react-web',
    build_cmd: 'node --check a.cjs',
    host_artifact: 'a.cjs',
  };
  // Running this script would fail, but its syntax is valid. The expected pass therefore shows
  // that it was only checked.
  const { post } = await serveTargets(program, [script], { 'packages/a/a.cjs': 'throw 1' });
  expect(await post('apps/diagnose')).toMatchObject({ ok: true, crashed: false });
});

test('what is not ours to run is not run: another machine, a path outside, a project that is gone', async () => {
  const { folder, post } = await serveTargets(program, [{ ...HERE, id: 'app', host_artifact: 'app' }]);
  const header = Buffer.alloc(64);
  header.write('\x7fELF\x02\x01\x01', 'latin1');
  // The header names the architecture this computer does not have: 0x3e on arm64, 0xb7 elsewhere.
  header.writeUInt16LE(process.arch === 'arm64' ? 0x3e : 0xb7, 18);
  writeFileSync(join(folder, 'app'), header, { mode: 0o755 });

  // The deploy accepts the foreign file as an artifact; only the diagnosis, which has to run it,
  // refuses.
  expect((await post('apps/deploy')).results[0].oracle_detail).toContain('Verified Desktop artifact');
  expect((await post('apps/diagnose')).error).toContain('another machine');
  // The refusal is on record as a failure, but not as a crash.
  expect(contextOf(folder).crashed).toBe(false);
  expect((await post('apps/diagnose', { app: '/bin/true' })).error).toContain('Unsafe target_bin_path');
  for (const route of ['apps/deploy', 'apps/diagnose']) {
    const answer = await post(route, { project_dir: '', project_id: 'gone' });
    expect(answer.error).toBe('Project directory not found: gone');
  }
});

test('a diagnosis from the command line builds the program and finds the crash', async () => {
  const manifest = JSON.stringify({ targets: [target('app')] });
  const folder = projectTree({ 'ipc-deploy.json': manifest, 'app.c': CRASHES });
  const child = program.start(['--diagnose', folder]);
  // Both waits begin together, so the exit cannot pass unheard while the output is still being
  // read.
  const [printed, [status]] = await Promise.all([
    child.stdout ? text(child.stdout) : '',
    once(child, 'exit'),
  ]);
  const answer = JSON.parse(printed);
  // The command's own status stays 0 when the diagnosed program crashes; the crash is told in the
  // printed JSON.
  expect([status, answer]).toMatchObject([0, { crashed: true, signal: 'SIGSEGV', exit_code: -11 }]);
  expect(answer.stack_frames.join('\n')).toContain('fall');
  expect(contextOf(folder)).toMatchObject({ stage: 'runtime_diagnose', signal: 'SIGSEGV' });
});

test('a diagnosed program gets its arguments, not our variables, and leaves nothing running', async () => {
  const targets = [{ ...HERE, id: 'app', host_artifact: 'app' }];
  const { folder, post } = await serveTargets(program, targets, {}, { ELECTRON_RUN_AS_NODE: '1' });
  // Prints the pid of a background process, the first argument and the variable set for the
  // backend. The `sleep` gives up its outputs so that it does not hold the script's pipes open.
  const script = '#!/bin/sh\nsleep 600 >/dev/null 2>&1 &\necho "$!|$1|$ELECTRON_RUN_AS_NODE"; exit 3';
  writeFileSync(join(folder, 'app'), script, { mode: 0o755 });
  const answer = await post('apps/diagnose', { args: '"two words"' });
  const [pid, ...seen] = answer.strace_tail.split('|');
  // The quoted words arrive as one argument, and the empty last field shows that the backend's
  // variable was not handed on.
  expect([answer.signal, seen]).toEqual(['EXIT_3', ['two words', '']]);
  // Left alone, the `sleep` would last 600 seconds, so its end within 30 means that the diagnosis
  // cleaned up.
  await expect.poll(() => isPidAlive(Number(pid)), { timeout: 30_000 }).toBe(false);
});

test('a program that was ended for its endless output has not crashed; one that somebody killed has', async () => {
  const targets = [{ ...HERE, id: 'app', host_artifact: 'app' }];
  const { folder, post } = await serveTargets(program, targets);
  // Both scripts are written to the same artifact path, so one target serves for both cases.
  const diagnose = (script: string) => {
    writeFileSync(join(folder, 'app'), `#!/bin/sh\n${script}`, { mode: 0o755 });
    return post('apps/diagnose');
  };
  const endless = await diagnose('exec yes');
  expect(endless).toMatchObject({ ok: true, crashed: false, signal: null });
  expect(endless.strace_tail).toContain('more than 32 MiB of output');
  // `$$` is the shell's own pid: the script kills itself, which must count as a crash, unlike the
  // end for too much output above.
  expect(await diagnose('kill -KILL $$')).toMatchObject({ crashed: true, signal: 'SIGKILL' });
});

const FALLS_IN_THREAD = `#include <pthread.h>
#include <stdio.h>
#include <unistd.h>
void *fall(void *nothing) { return *(void **)nothing; }
int main(void) {
  pid_t helper = fork();
  if (!helper) { close(1); close(2); pause(); }
  FILE *helpers = fopen("helpers", "a");
  fprintf(helpers, "%d\\n", helper);
  fclose(helpers);
  pthread_t thread;
  pthread_create(&thread, 0, fall, 0);
  pthread_join(thread, 0);
}`;
const COMPILER = ['cc', 'as', 'ld', 'addr2line'];

// Each row gives the tools to be found, the linker option and the patterns for reason and frame. A
// static program loads no shared library, so preloading one cannot help there and the third row
// needs another way.
test.each([
  ['the debugger', [...COMPILER, 'gdb'], '', /^Segmentation fault\.$/, /fall .*main\.c:4/],
  ['the preloaded library', COMPILER, '', /^SIGSEGV at address/, /fall .*main\.c:4/],
  ['the sanitizers, for a program that loads no library', COMPILER, '-static', /SEGV/, /main\.c:4/],
])(
  "a second thread's crash is found by %s, and nothing is left",
  async (_, tools, linking, reason, frame) => {
    // This folder of links becomes the backend's whole `PATH`. Without a link to `gdb`, the
    // debugger cannot be found even on a computer that has it.
    const PATH = projectTree({});
    for (const tool of tools) symlinkSync(whichSync(tool) ?? tool, join(PATH, tool));
    const targets = [{ ...target('app'), build_cmd: `cc -g -pthread ${linking} src/main.c -o app` }];
    const { folder, post } = await serveTargets(
      program,
      targets,
      { 'src/main.c': FALLS_IN_THREAD },
      { PATH },
    );

    const answer = await post('apps/diagnose');
    expect(answer).toMatchObject({ signal: 'SIGSEGV', signal_reason: expect.stringMatching(reason) });
    expect(contextOf(folder).stack_frames[0]).toMatch(frame);
    // One pid stands here for each run of the program, and not one of these helpers may still be
    // alive.
    const helpers = readFileSync(join(folder, 'helpers'), 'utf8').trim().split('\n').map(Number);
    await expect.poll(() => helpers.filter(isPidAlive)).toEqual([]);
  },
);

test('a record that cannot be written costs no answer, but a linked runtime folder is refused', async () => {
  const { folder, post } = await serveTargets(program, [target('app')], { 'app.c': 'no C' });
  // A folder that is not empty takes the place of the context file, so writing the record must
  // fail. Both answers still have to report the build.
  mkdirSync(join(folder, CONTEXT, 'in the way'), { recursive: true });
  expect(await post('apps/deploy')).toMatchObject({ results: [{ stage: 'build' }] });
  expect(await post('apps/diagnose')).toMatchObject({ stage: 'build' });

  const linked = projectTree({ 'ipc-deploy.json': JSON.stringify({ targets: [target('app')] }) });
  // Through this link a record for one project would land in the other's folder. The exact
  // comparison below also rules out any results beside the refusal.
  symlinkSync(folder, join(linked, '.agents'));
  expect(await post('apps/deploy', { project_dir: linked })).toEqual({
    ok: false,
    error: expect.stringMatching(/link/),
  });
});

test.each([
  [
    readGdb,
    'Thread 2 "app" received signal SIGSEGV, Segmentation fault.\n#0 f ()',
    'SIGSEGV',
    'Segmentation fault.',
  ],
  [
    readOwnOutput,
    "thread 'main' (7) panicked at a.rs:2:\nboom",
    'RUST_PANIC',
    "thread 'main' (7) panicked at a.rs:2: boom",
  ],
])('the reason of a crash is read from what was printed (%#)', (read, output, signal, reason) => {
  // The reason loses the debugger's prefix with thread and signal name, while the two lines of the
  // Rust panic are joined into one. Each output must give exactly one frame.
  expect(read(output)).toMatchObject({ signal, reason, frames: [expect.any(String)] });
});
