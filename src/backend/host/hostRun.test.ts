/*
 * Drives a served backend over HTTP through building, running, replacing and deleting a project,
 * with a C program compiled by `cc`. `serveProject` imports the project first, since a run needs
 * the id that the import returns. The tests then compare the answers with the processes and files
 * that are really there.
 */
import { once } from 'node:events';
import { existsSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { isPidAlive } from '../../node/process/processes';
import {
  addressOf,
  type BackendProgram,
  buildBackendProgram,
  freePort,
} from '../commandLine/backendProgram.fixture';
import { projectTree } from '../paths/projectTree.fixture';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

/**
 * One round writes 10,000 lines of 45 bytes, 450,000 in all, so the log passes its cap of 262,144
 * bytes at once and would go on growing every 50 milliseconds.
 */
const SOURCE = `
#include <stdio.h>
#include <unistd.h>
int main(void) {
  for (;;) { for (int n = 0; n < 10000; n++) puts("a line of the log, which would grow for ever"); usleep(50000); }
}`;

const HERE = { project_type: 'desktop-app', target_profile: 'desktop.host-os.native' };
const TARGET = {
  ...HERE,
  id: 'app',
  lang: 'c',
  mode: 'service',
  build_cmd: 'mkdir -p target && cc main.c -o target/app',
  host_artifact: 'target/app',
};

/** A backend with one project in it, which one request builds and runs. */
async function serveProject() {
  const folder = projectTree({ 'main.c': SOURCE, 'ipc-deploy.json': JSON.stringify({ targets: [TARGET] }) });
  const backend = program.start(['--serve', '--port', String(await freePort())]);
  // Ends the backend also when an expectation fails midway; a second signal to one that has ended
  // does no harm.
  onTestFinished(() => void backend.kill());
  const address = await addressOf(backend);
  const post = async (path: string, body: object) => {
    const headers = { 'Content-Type': 'application/json' };
    const answer = await fetch(address + path, { method: 'POST', headers, body: JSON.stringify(body) });
    return answer.json();
  };
  const { id } = (await post('api/projects', { ...HERE, mode: 'import', path: folder })).created;
  const run = async () => (await post('api/projects/build-deploy', { id })).build_deploy;
  return { backend, folder, id, post, run };
}

test('a desktop program is built and started, keeps a small log, and ends with the backend', async () => {
  const { backend, folder, run } = await serveProject();
  const { launched_pid, ...result } = await run();
  expect(result).toMatchObject({ ok: true, exit_code: 0 });
  expect(isPidAlive(launched_pid)).toBe(true);
  const logSize = () => statSync(join(folder, '.agents/runtime/app-run.log')).size;
  // Polled because the answer to the run may come before the first output reaches the log.
  await expect.poll(logSize).toBeGreaterThan(0);
  expect(logSize()).toBeLessThanOrEqual(262_144);

  backend.kill('SIGTERM');
  await once(backend, 'exit');
  await expect.poll(() => isPidAlive(launched_pid)).toBe(false);
});

test('a program takes the place of the one before, and goes with its project', async () => {
  const { folder, id, post, run } = await serveProject();
  const first = await run();
  const second = await run();
  // The first program may take a moment to disappear after the second run has answered, so its end
  // is polled while the second must live already.
  await expect.poll(() => isPidAlive(first.launched_pid)).toBe(false);
  expect(isPidAlive(second.launched_pid)).toBe(true);
  expect(await post('api/projects/delete', { id, delete_files: true })).toMatchObject({
    files_deleted: true,
  });
  await expect.poll(() => isPidAlive(second.launched_pid)).toBe(false);
  expect(existsSync(folder)).toBe(false);
});

test("the runner's program takes the place of the hub's, and goes with its project", async () => {
  const { folder, id, post, run } = await serveProject();
  const { launched_pid } = await run();
  const { pid } = await post('api/host/start', { project_dir: folder, command: 'sleep 600' });
  // Checked without polling: by the time the runner answers, the hub's program must be gone. The
  // same holds below for the deletion, which answers only after the runner's program has ended.
  expect([isPidAlive(launched_pid), isPidAlive(pid)]).toEqual([false, true]);
  await post('api/projects/delete', { id });
  expect(isPidAlive(pid)).toBe(false);
});

test('a window that asks about the target learns why its build failed, until it runs again', async () => {
  const { folder, post, run } = await serveProject();
  const known = () => post('api/host/debug-context', { project_dir: folder, target_id: 'app' });
  // `it` is not declared, so the compiler fails and the captured error belongs to the build stage.
  writeFileSync(join(folder, 'main.c'), 'int main(void) { return it; }');
  await run();
  expect(await known()).toMatchObject({
    has_captured_error: true,
    context: { stage: 'build', target_id: 'app' },
  });
  writeFileSync(join(folder, 'main.c'), 'int main(void) { return 0; }');
  // A run that succeeds must clear the captured error; otherwise the window would go on showing a
  // failure that has been mended.
  await run();
  expect(await known()).toMatchObject({ has_captured_error: false, context: null });
});
