/*
 * Runs `claimInstance` over real sockets, in a temporary folder that is made anew for each test
 * and removed afterwards. Claims in one process stand in for launches of a program: the first gets
 * an object to listen with and to release, and later ones hand over their arguments and get
 * undefined.
 */
import { once } from 'node:events';
import { mkdir, mkdtemp, rename, rm } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { claimInstance, type FirstInstance, sendALine } from './singleInstance';

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'instance-'));
});
afterEach(() => rm(folder, { recursive: true }));

test.each([
  ['by its end', undefined],
  ['by a line break', sendALine],
])(
  'a later launch, known %s, reaches the first instance, also before anybody listens; after the release it is first',
  async (_, say) => {
    const first = await claimInstance(folder, ['--one'], say);
    expect(await claimInstance(folder, ['--two'], say)).toBeUndefined();
    const launches: string[][] = [];
    // `--two` was handed over before this listener existed, so it was kept and is passed on within
    // this call; `--three` then goes straight to the listener.
    first?.onLaunch((args) => launches.push(args));
    expect(await claimInstance(folder, ['--three'], say)).toBeUndefined();
    expect(launches).toEqual([['--two'], ['--three']]);
    await first?.release();
    const next = await claimInstance(folder, []);
    expect(next).toBeDefined();
    await next?.release();
  },
);

test('of many launches over the socket of a crashed program exactly one is first', async () => {
  // Listening on the leftover file fails although nobody answers there, so the launches compete
  // for the lock to replace it.
  await leaveDeadSocket(join(folder, 'core.sock'));
  const claims = await Promise.all(Array.from({ length: 12 }, (_, i) => claimInstance(folder, [String(i)])));
  const first = claims.filter((claim): claim is FirstInstance => claim !== undefined);
  expect(first).toHaveLength(1);
  const launches: string[][] = [];
  first[0]?.onLaunch((args) => launches.push(args));
  // Twelve claims less the first one leave 11. Each had its answer before its claim settled, so
  // all are already waiting and come at once.
  expect(launches).toHaveLength(11);
  await first[0]?.release();
});

test('a launch that was ended before it could say anything does not hold up the release', async () => {
  const first = await claimInstance(folder, []);
  const launch = connect(join(folder, 'core.sock'));
  launch.end();
  // The server now reads an empty text, which is no JSON, and destroys the socket. A half-open one
  // would keep `release` waiting.
  await once(launch, 'finish');
  await first?.release();
});

test('a launch does not wait for ever for an instance that hangs', async () => {
  const hanging = createServer().listen(join(folder, 'core.sock'));
  await once(hanging, 'listening');
  // Only `setTimeout` is faked, so the sockets go on working in real time.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const refusal = expect(claimInstance(folder, [])).rejects.toThrow('running but does not answer');
  // By the time the connection arrives, the claim has set its time limit, so running the timers
  // makes it expire.
  await once(hanging, 'connection');
  vi.runAllTimers();
  await refusal;
  hanging.close();
});

test('works in a folder whose path is too long for a socket', async () => {
  // The 120 letters alone exceed the limit of 103 bytes, so outside Windows the socket gets a
  // hashed name in another folder, which both claims must work out alike.
  const deep = join(folder, 'x'.repeat(120));
  await mkdir(deep);
  const first = await claimInstance(deep, []);
  expect(await claimInstance(deep, [])).toBeUndefined();
  await first?.release();
});

/** The file stays as it does when its program is killed: closing removes it only under its first name. */
async function leaveDeadSocket(path: string): Promise<void> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(`${path}.first`, resolve));
  await rename(`${path}.first`, path);
  await new Promise((resolve) => server.close(resolve));
}
