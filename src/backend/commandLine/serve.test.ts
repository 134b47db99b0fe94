import { once } from 'node:events';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addressOf, type BackendProgram, buildBackendProgram, freePort } from './backendProgram.fixture';
import { parseSetupArgs } from './options';

let program: BackendProgram;
beforeAll(async () => {
  program = await buildBackendProgram();
});
afterAll(() => program.remove());

async function startService(...more: string[]) {
  const port = await freePort();
  const child = program.start(['--serve', '--port', String(port), ...more], {
    KEST_SHUTDOWN_TOKEN: 'end it',
  });
  return { child, address: await addressOf(child) };
}

test.each([
  ['its starter ends', async ({ child }: Service) => child.stdin?.end()],
  ['it is terminated', async ({ child }: Service) => child.kill('SIGTERM')],
  ['a request with the token asks for it', ({ address }: Service) => askForEnd(address, 'end it')],
])('the service answers its projects and ends with 0 when %s', async (_, end) => {
  const service = await startService('--parent-watchdog');
  const answer = await fetch(`${service.address}api/projects`);
  expect(await answer.json()).toMatchObject({ ok: true, projects: [] });

  const exit = once(service.child, 'exit');
  await end(service);
  expect(await exit).toEqual([0, null]);
});

type Service = Awaited<ReturnType<typeof startService>>;

const askForEnd = (address: string, token: string) =>
  fetch(`${address}api/shutdown`, { method: 'POST', headers: { 'X-Kest-Shutdown-Token': token } });

test('a wrong token ends nothing, and without a watchdog neither does the end of standard input', async () => {
  const { child, address } = await startService();
  expect((await askForEnd(address, '')).status).toBe(403);
  child.stdin?.end();
  expect((await fetch(`${address}api/apps/gui-preview-meta`)).headers.get('x-kest-backend')).toBe('1');
  child.kill('SIGINT');
  expect(await once(child, 'exit')).toEqual([0, null]);
});

test('a port that is taken ends the program with 1', async () => {
  const { child, address } = await startService();
  const second = program.start(['--serve', '--port', new URL(address).port]);
  expect(await once(second, 'exit')).toEqual([1, null]);
  child.kill();
  await once(child, 'exit');
});

test.each([
  [['--init', '--serve'], { init: '--serve', serve: false }],
  [['--init=a=b', '--port=', '--unknown', 'x'], { init: 'a=b', port: 8772 }],
  [['--port', '0', '--port', '70000', '-h', '--lang'], { port: 70_000, help: true, lang: '' }],
  [['--port', 'x', '--serve'], { port: 8772, serve: true }],
])('%j is read as %j', (args, options) => {
  expect(parseSetupArgs(args)).toMatchObject(options);
});
