/*
 * Runs real programs through the built log pump and judges them by exit code, log text and whether
 * their pids live. The pump is bundled once before the tests. `start` gives its path to the
 * spawner and returns the running program with two waiting helpers. The list of started programs
 * and the switch that permits starting are module state shared by these tests, so a reaping also
 * ends what an earlier test left running.
 */
import { readFileSync, rmSync, symlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { isPidAlive } from '../../node/process/processes';
import { projectTree } from '../paths/projectTree.fixture';
import { _reap_detached_procs, _spawn_bounded_log_process, detachedPrograms } from './detachedProcesses';
import { buildLogPump } from './logPump/logPump.fixture';

let pump: string;
beforeAll(async () => {
  pump = await buildLogPump();
});
afterAll(() => rmSync(dirname(pump), { recursive: true }));

const PATIENT = { timeout: 60_000, interval: 20 };

/**
 * A string is run as a Node script; an array is taken as the whole command, so it may name a
 * program that does not exist. The defaults are evaluated per call, which gives a new folder and
 * log unless a folder is passed.
 */
async function start(script: string | string[], { folder = projectTree({}), env = {} } = {}) {
  const cmd = typeof script === 'string' ? [process.execPath, '-e', script] : script;
  const log_path = join(folder, 'app-run.log');
  const command = { cmd, cwd: folder, env: { ...process.env, ...env }, log_path };
  const running = await _spawn_bounded_log_process(command, pump);
  const ended = () =>
    vi.waitFor(() => {
      // Compared with null because exit code 0 is a valid end.
      expect(running.poll()).not.toBeNull();
      return running.poll();
    }, PATIENT);
  const logged = (text: string) =>
    vi.waitFor(() => expect(readFileSync(log_path, 'utf8')).toContain(text), PATIENT);
  return { running, ended, logged, log_path };
}

// 3000 lines of 100 bytes with their newline make 300,000 bytes, above the usual cap of 262,144.
// The cut keeps at most 130,992 bytes, and the 38,000 or so that may follow still fit, hence
// exactly one rotation.
test('a long log keeps its latest whole lines below the cap', async () => {
  const { ended, log_path } = await start(
    'for (let n = 0; n < 3000; n += 1) console.log(String(n).padStart(99, "."))',
  );
  expect(await ended()).toBe(0);
  const log = readFileSync(log_path, 'utf8');
  const [header, ...lines] = log.trimEnd().split('\n');
  expect(log.length).toBeLessThanOrEqual(262_144);
  expect(header).toMatch(
    /^\[\.\.\.app-run\.log rotated #1: capped at 262144 bytes, keeping latest \d+ bytes/,
  );
  expect(lines.every((line) => line.length === 99)).toBe(true);
  expect(lines.at(-1)).toMatch(/\.2999$/);
});

test.each<[string, string | string[], number, string]>([
  ['its own code', 'console.error("bad"); process.exit(3)', 3, 'bad\n'],
  ['a signal', 'process.kill(process.pid, "SIGSEGV")', -11, ''],
  ['no such program', ['/no/such/program'], 127, 'ENOENT'],
])('the end is told: %s', async (_, script, code, output) => {
  const { ended, log_path } = await start(script);
  expect(await ended()).toBe(code);
  expect(readFileSync(log_path, 'utf8')).toContain(output);
});

test('a program that is told to end may say goodbye; its log starts anew when somebody removed it', async () => {
  const { running, ended, logged, log_path } = await start(
    'process.on("SIGTERM", () => { console.log("goodbye"); process.exit(0); });' +
      'console.log("ready"); setInterval(() => console.log("on"), 50)',
  );
  await logged('ready');
  rmSync(log_path);
  // Until the new file exists the read throws, and the wait tries again. Ending the program
  // earlier could leave no `on` at the start of the new log.
  await logged('on');
  await running.terminate();
  expect(await ended()).toBe(0);
  expect(readFileSync(log_path, 'utf8')).toMatch(/^on\n[\s\S]*goodbye\n$/);
});

test('nothing is left behind, also when a program has ended before what it started', async () => {
  // The child inherits the output of its parent, so it can hold that output open after the parent
  // has exited.
  const child =
    'require("child_process").spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"], { stdio: "inherit" })';
  const both = await start(`console.log(${child}.pid); setInterval(() => {}, 1000)`);
  const alone = await start(`console.log(${child}.pid); process.exit(5)`);
  const pids: number[] = [];
  for (const { log_path, logged } of [both, alone]) {
    // The newline shows that the whole pid has been written, not only its first digits.
    await logged('\n');
    pids.push(Number(readFileSync(log_path, 'utf8')));
  }
  expect(await alone.ended()).toBe(5);
  // Another start prunes the list of programs. `alone` has told its exit code but its child lives,
  // so it must stay listed, or the reaping below would miss that child.
  await start('');
  expect(pids.map(isPidAlive)).toEqual([true, true]);
  await _reap_detached_procs();
  await vi.waitFor(() => expect([...pids, both.running.pid].some(isPidAlive)).toBe(false), PATIENT);
});

test('a backend that ends leaves no program behind that was asked for just before', async () => {
  // Not awaited: the start is still making the log's folder when `stop` forbids new programs, and
  // it meets that check afterwards.
  const starting = start('setInterval(() => {}, 1000)');
  await detachedPrograms.stop();
  await expect(starting).rejects.toThrow('the backend is ending');
  // Without this, later tests in this process could start nothing.
  detachedPrograms.resume();
});

test('what Node is to load into the program is looked for in its folder, and only there', async () => {
  const folder = projectTree({ 'setup.cjs': 'console.log("set up")' });
  // The pump runs in the temporary folder, where `./setup.cjs` does not exist. The option is
  // therefore taken out of its environment and handed on in the job, for the program alone.
  const env = { NODE_OPTIONS: '--require ./setup.cjs' };
  const { ended, log_path } = await start('console.log("started")', { folder, env });
  expect(await ended()).toBe(0);
  expect(readFileSync(log_path, 'utf8')).toBe('set up\nstarted\n');
});

test('programs do not get what lets requests into this backend, and logs are not written through links', async () => {
  const { ended, log_path } = await start('console.log(process.env.KEST_SHUTDOWN_TOKEN, process.env.OTHER)', {
    env: { KEST_SHUTDOWN_TOKEN: 'secret', OTHER: 'kept' },
  });
  await ended();
  expect(readFileSync(log_path, 'utf8')).toBe('undefined kept\n');

  const folder = projectTree({ precious: 'text' });
  // The log is opened without following links, and this fails before the pump is spawned. The
  // linked file is not truncated.
  symlinkSync('precious', join(folder, 'app-run.log'));
  await expect(start('', { folder })).rejects.toThrow('ELOOP');
  expect(readFileSync(join(folder, 'precious'), 'utf8')).toBe('text');
});
