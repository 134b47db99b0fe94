/*
 * Starts the built backend with --serve as a child process and checks its HTTP answers, the ways
 * to end it and its exit status; the last table tests the argument parser alone. Each service gets
 * a free port and counts as started once it has printed its address. The tests wait for their
 * services to exit before the shared folder is removed.
 */
import { once } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addressOf, type BackendProgram, buildBackendProgram, freePort } from './backendProgram.fixture';
import { parseSetupArgs } from './options';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

async function startService(args: string[] = [], environment = {}) {
  const port = await freePort();
  const child = program.start(['--serve', '--port', String(port), ...args], {
    KEST_SHUTDOWN_TOKEN: 'end it',
    ...environment,
  });
  // The tests append paths such as "api/projects" directly, so they rely on the slash at the end
  // of this address.
  return { child, address: await addressOf(child) };
}

// All three rows run with the watchdog switched on, but only the first depends on it.
test.each([
  ['its starter ends', async ({ child }: Service) => child.stdin?.end()],
  ['it is terminated', async ({ child }: Service) => child.kill('SIGTERM')],
  ['a request with the token asks for it', ({ address }: Service) => askForEnd(address, 'end it')],
])('the service answers its projects and ends with 0 when %s', async (_, end) => {
  const service = await startService(['--parent-watchdog']);
  const answer = await fetch(`${service.address}api/projects`);
  expect(await answer.json()).toMatchObject({ ok: true, projects: [] });

  // The listener must be there before the end is asked for, or a quick exit would go unnoticed and
  // the test would hang.
  const exit = once(service.child, 'exit');
  await end(service);
  // The pair is exit code and signal. The null shows that the program ended by itself, even after
  // SIGTERM, instead of being killed.
  expect(await exit).toEqual([0, null]);
});

type Service = Awaited<ReturnType<typeof startService>>;

const askForEnd = (address: string, token: string) =>
  fetch(`${address}api/shutdown`, { method: 'POST', headers: { 'X-Kest-Shutdown-Token': token } });

test('a wrong token ends nothing, and without a watchdog neither does the end of standard input', async () => {
  const { child, address } = await startService();
  expect((await askForEnd(address, '')).status).toBe(403);
  child.stdin?.end();
  // An answer after standard input was closed proves that the service still runs.
  expect((await fetch(`${address}api/apps/gui-preview-meta`)).headers.get('x-kest-backend')).toBe('1');
  child.kill('SIGINT');
  expect(await once(child, 'exit')).toEqual([0, null]);
});

test('neither builds that wait nor a connection that a client keeps open hold up the end', async () => {
  const folder = join(program.folder, 'busy');
  const started = join(folder, 'started');
  mkdirSync(folder);
  // The command writes a file before it sleeps, so the test can see that a build is under way.
  const target = { id: 'app', build_cmd: `echo >> ${started}; sleep 60`, host_artifact: 'app' };
  writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify({ targets: [target] }));
  const projects = [{ id: 'app', name: 'App', path: folder, lang: 'c', imported_existing: true }];
  writeFileSync(join(folder, 'studio-state.json'), JSON.stringify({ projects }));
  // The project folder is the data folder too, so the backend is given the state file written
  // above.
  const { child, address } = await startService([], { KEST_DATA_DIR: folder });
  for (let count = 0; count < 2; count += 1) {
    // Nobody waits for these answers. The requests may break off when the backend ends, and the
    // empty catch keeps that from becoming an unhandled rejection.
    fetch(`${address}api/projects/build-deploy`, { method: 'POST', body: '{"id": "app"}' }).catch(() => {});
  }
  // With allowHalfOpen the client does not close its side when the server closes its own, so the
  // backend has to end in spite of it.
  const client = connect({ port: Number(new URL(address).port), host: '127.0.0.1', allowHalfOpen: true });
  client.write('GET / HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  // Data from the server shows that the connection has been accepted and answered.
  await once(client, 'data');
  // Without this wait the signal could arrive before a build has begun, and the test would prove
  // nothing about builds.
  while (!existsSync(started)) await wait(20);

  child.kill('SIGTERM');
  expect(await once(child, 'exit')).toEqual([0, null]);
  // The client's half stays open until it is destroyed here.
  client.destroy();
});

test('a port that is taken ends the program with 1', async () => {
  const { child, address } = await startService();
  const second = program.start(['--serve', '--port', new URL(address).port]);
  // The first service is ended only afterwards, so the port is still taken while the second one
  // tries it.
  expect(await once(second, 'exit')).toEqual([1, null]);
  child.kill();
  await once(child, 'exit');
});

// In the first row "--serve" is the value of "--init". In the second, "--port=" gives 0 and thus
// the default. In the third, the later port wins, and "--lang" at the end becomes empty instead of
// keeping "rust". In the fourth, "x" is used up as the port's value, so "--serve" is still read.
test.each([
  [['--init', '--serve'], { init: '--serve', serve: false }],
  [['--init=a=b', '--port=', '--unknown', 'x'], { init: 'a=b', port: 8772 }],
  [['--port', '0', '--port', '70000', '-h', '--lang'], { port: 70_000, help: true, lang: '' }],
  [['--port', 'x', '--serve'], { port: 8772, serve: true }],
])('%j is read as %j', (args, options) => {
  expect(parseSetupArgs(args)).toMatchObject(options);
});
