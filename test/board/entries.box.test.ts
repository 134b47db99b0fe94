/*
 * Deploys and diagnoses small C programs through two entries, the backend's routes and the command
 * line program, and checks both the answers and the context file left in the project folder. The
 * box and the built program are started once and shared by the tests, while each test serves a
 * project of its own and uses its own target id. The programs crash on purpose, by touching
 * address 0, only under the conditions a test sets. The last test powers the box off for good, so
 * a test that needs the board has to stand before it.
 */
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  type BackendProgram,
  buildBackendProgram,
} from '../../src/backend/commandLine/backendProgram.fixture';
import { serveTargets } from '../../src/backend/host/hostBackend.fixture';
import { BoardBox } from './box/boardBox.mjs';

let box: BoardBox;
let program: BackendProgram;
beforeAll(async () => {
  [box, program] = await Promise.all([BoardBox.start({ oneLogin: true }), buildBackendProgram()]);
});
afterAll(() => Promise.all([box.dispose(), program.remove()]));

const CONTEXT = '.agents/runtime/debug-context.json';
const FALLS_WHEN_ASKED = `void fall(void) { *(volatile int *)0 = 1; }
int main(int count, char **words) { if (count > 1) fall(); return 0; }`;

/** Built for this machine, so that the debugger in the box can look into it. */
const target = (id: string) => ({
  id,
  project_type: 'arm-embedded-app',
  lang: 'c',
  mode: 'oneshot',
  build_cmd: `cc -g app.c -o ${id}`,
  host_artifact: id,
  target_bin_path: `/tmp/brenvik/${id}`,
});

const contextOf = (folder: string) => JSON.parse(readFileSync(join(folder, CONTEXT), 'utf8'));

/**
 * Reading the output and waiting for the exit start together, so that neither a full pipe nor an
 * early exit is missed. The whole of stdout has to be one JSON object. Its fields are spread after
 * the exit status, so a field named status in the answer would win.
 */
async function commandLine(...args: string[]) {
  const child = program.start(args);
  const [printed, [status]] = await Promise.all([
    child.stdout ? text(child.stdout) : '',
    once(child, 'exit'),
  ]);
  return { status, ...JSON.parse(printed) };
}

test('by route: a failed deploy and a crash are recorded, and a verified deploy forgets them', async () => {
  // The source is not C, so the compiler refuses it and the deploy ends before anything reaches
  // the board. The diagnosis that follows therefore finds no binary.
  const { folder, post } = await serveTargets(program, [target('first')], { 'app.c': 'no C' });
  expect(await post('apps/deploy')).toMatchObject({ ok: false, results: [{ stage: 'build' }] });
  expect(contextOf(folder)).toMatchObject({ stage: 'build', error: expect.stringContaining('app.c:1') });
  expect((await post('apps/diagnose', { app: 'first' })).error).toBe(
    'Binary not found on target: /tmp/brenvik/first',
  );

  // Started without arguments, count is 1 and the program ends with 0, so this deploy passes. It
  // has to remove the context that the failed build left, and the clean diagnosis after it must
  // not write a new one.
  writeFileSync(join(folder, 'app.c'), FALLS_WHEN_ASKED);
  expect(await post('apps/deploy')).toMatchObject({ ok: true, results: [{ sha256_matched: true }] });
  expect(await post('apps/diagnose')).toMatchObject({ ok: true, crashed: false });
  expect(existsSync(join(folder, CONTEXT))).toBe(false);

  // One argument makes count 2, so fall() runs and writes to address 0, which gives SIGSEGV with
  // fall in the top frame.
  expect(await post('apps/diagnose', { app: 'first', args: 'now' })).toMatchObject({ signal: 'SIGSEGV' });
  expect(contextOf(folder)).toMatchObject({ stage: 'target_diagnose', crashed: true, signal: 'SIGSEGV' });
  expect(contextOf(folder).stack_frames[0]).toContain('fall');

  // This program crashes on every start, so the deploy itself meets the crash, records it under
  // its own source and rolls back.
  writeFileSync(join(folder, 'app.c'), 'int main(void) { return *(volatile int *)0; }');
  expect(await post('apps/deploy')).toMatchObject({ ok: false });
  expect(contextOf(folder)).toMatchObject({ source: 'app_deploy', signal: 'SIGSEGV', rolled_back: true });
});

test('a diagnosis examines the application where it lies now, with its registered arguments', async () => {
  // Only the exact argument makes strcmp return 0 and the program end well; another one leads to a
  // read of address 0. The apostrophe and the space show whether the argument survives quoting on
  // its way through the shell.
  const source = `#include <string.h>
int main(int count, char **words) { return strcmp(words[1], "it's needed") ? *(volatile int *)0 : 0; }`;
  const needy = { ...target('needy'), args: ["it's needed"] };
  const { folder, post } = await serveTargets(program, [needy], { 'app.c': source });
  expect(await post('apps/deploy')).toMatchObject({ ok: true });
  for (const app of ['', 'needy', '/tmp/brenvik/needy'])
    expect(await post('apps/diagnose', { app })).toMatchObject({ ok: true, crashed: false });

  const registry = '/var/lib/brenvik/registry.json';
  // The registry is edited as text, and the file is moved to match. The diagnosis can then crash
  // with 'another' and name the new path only if it takes both from the registry and not from the
  // project's target.
  const entry = box.read(registry).replace('/tmp/brenvik/needy', '/usr/local/bin/needy');
  box.write(registry, entry.replace("it's needed", 'another'));
  box.run('mv /tmp/brenvik/needy /usr/local/bin');
  expect(await post('apps/diagnose')).toMatchObject({ crashed: true });
  expect(contextOf(folder).command).toBe("/usr/local/bin/needy 'another'");

  // The same target is served as a second project, which did not deploy the program, so its
  // diagnosis is refused.
  const namesake = await serveTargets(program, [needy]);
  expect((await namesake.post('apps/diagnose')).error).toContain('belongs to another project');
});

test('by command line: the same, and without a board the record says so', async () => {
  const { folder } = await serveTargets(program, [target('second')], { 'app.c': FALLS_WHEN_ASKED });
  expect(await commandLine('--deploy', folder)).toMatchObject({ status: 0, application_count: 1 });
  expect(await commandLine('--diagnose', folder, '--diag-args', 'now')).toMatchObject({
    status: 0,
    crashed: true,
    target_bin_path: '/tmp/brenvik/second',
  });

  await box.powerOff();
  // The error printed by the command is also expected in the record, so the two must agree.
  const { status, error } = await commandLine('--deploy', folder);
  expect([status, contextOf(folder)]).toMatchObject([1, { stage: 'target_deploy', exit_code: 1, error }]);
  // A board that cannot be reached is no crash: the record moves on to the diagnosis stage with
  // crashed false.
  expect(await commandLine('--diagnose', folder)).toMatchObject({ status: 1, ssh_reachable: false });
  expect(contextOf(folder)).toMatchObject({ stage: 'target_diagnose', crashed: false });
});
