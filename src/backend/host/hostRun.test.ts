import { once } from 'node:events';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { isPidAlive } from '../../node/processes';
import {
  addressOf,
  type BackendProgram,
  buildBackendProgram,
  freePort,
} from '../commandLine/backendProgram.fixture';
import { projectTree } from '../model/projectTree.fixture';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

const SOURCE = `
#include <stdio.h>
#include <unistd.h>
int main(void) {
  for (;;) { for (int n = 0; n < 10000; n++) puts("a line of the log, which would grow for ever"); usleep(50000); }
}`;

test('a desktop program is built and started, keeps a small log, and ends with the backend', async () => {
  const here = { project_type: 'desktop-app', target_profile: 'desktop.host-os.native' };
  const target = {
    ...here,
    id: 'app',
    lang: 'c',
    mode: 'service',
    build_cmd: 'mkdir -p target && cc main.c -o target/app',
    host_artifact: 'target/app',
  };
  const folder = projectTree({ 'main.c': SOURCE, 'ipc-deploy.json': JSON.stringify({ targets: [target] }) });
  const backend = program.start(['--serve', '--port', String(await freePort())]);
  onTestFinished(() => void backend.kill());
  const address = await addressOf(backend);
  const post = async (path: string, body: object) => {
    const headers = { 'Content-Type': 'application/json' };
    const answer = await fetch(address + path, { method: 'POST', headers, body: JSON.stringify(body) });
    return answer.json();
  };

  const imported = await post('api/projects', { ...here, mode: 'import', path: folder });
  const { build_deploy: run } = await post('api/projects/build-deploy', { id: imported.created.id });
  expect(run).toMatchObject({ ok: true, exit_code: 0, launched_pid: expect.any(Number) });
  expect(isPidAlive(run.launched_pid)).toBe(true);
  const log = statSync(join(folder, '.agents/runtime/app-run.log'));
  expect(log.size).toBeGreaterThan(0);
  expect(log.size).toBeLessThanOrEqual(262_144);

  backend.kill('SIGTERM');
  await once(backend, 'exit');
  await expect.poll(() => isPidAlive(run.launched_pid)).toBe(false);
});
