// A process that stores a running goal is killed at random moments. The run must come back as stopped, with every
// command that was said to be on disk, and the earlier runs with it.
//   node bench/autopilot/kills.mjs [kills]
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { bundle, scratch } from './sources.mjs';

/**
 * Each lane has a folder of its own and does its share of the rounds, 250 of the default 1000.
 */
const AT_ONCE = 4;
const kills = Number(process.argv[2] ?? 1000);
const program = await bundle('runs/goalStore');
const { AutopilotGoalStore } = await import(program);

/**
 * With -e there is no script path in argv, so the arguments begin at index 1. A number is printed
 * after written() has resolved, which makes it the count that was said to be on disk.
 */
const WRITER = `
  const [program, folder, id] = process.argv.slice(1);
  const store = new (await import(program)).AutopilotGoalStore(folder);
  const run = { id, goal: 'Ship', status: 'running', startedAt: new Date().toISOString(), participants: [], commands: [] };
  const runs = [run, ...store.load()];
  for (;;) {
    run.commands.push({ promptSent: 'Go on. '.repeat(140) });
    store.save(runs, [run]);
    await store.written();
    console.log(run.commands.length);
  }`;

let midWrite = 0;
await Promise.all(
  Array.from({ length: AT_ONCE }, (_, lane) => killAgainAndAgain(join(scratch, `data-${lane}`))),
);
console.log(`${kills} kills, ${midWrite} of them in the middle of a write: nothing was lost`);

async function killAgainAndAgain(folder) {
  mkdirSync(folder);
  for (let round = 1; round <= kills / AT_ONCE; round++) {
    const writer = spawn(process.execPath, [
      '--input-type=module',
      '-e',
      WRITER,
      program,
      folder,
      `run-${round}`,
    ]);
    let said = '';
    writer.stdout.on('data', (part) => {
      said += part;
    });
    // The first number shows that the run has been stored once; without it there might be nothing
    // to load after the kill.
    await once(writer.stdout, 'data');
    await sleep(Math.random() * 30);
    writer.kill('SIGKILL');
    // Unlike exit, close comes after the output has been read to its end, so said is complete.
    await once(writer, 'close');
    // A file left behind with the writer's process id in its name marks a write that was cut off.
    if (readdirSync(folder).some((name) => name.includes(`-${writer.pid}-`))) midWrite++;

    const store = new AutopilotGoalStore(folder);
    const runs = store.load();
    await store.written();
    // The newest run comes first, and 40 runs are kept: after round 57 there must be 40, after
    // round 12 there must be 12.
    assert.deepEqual(
      [runs[0].id, runs[0].status, runs.length],
      [`run-${round}`, 'stopped', Math.min(round, 40)],
    );
    // More commands than were reported are fine, as a write may finish before its number is
    // printed. Of a long run 250 are enough: after 312 reported, 250 must be there.
    assert(runs[0].commands.length >= Math.min(250, Number(said.trim().split('\n').at(-1))));
  }
}
