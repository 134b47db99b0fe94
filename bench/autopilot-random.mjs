// The Autopilot between fake agents, on a fake clock, through many random steps: it must write nothing into a draft
// or a hand-over, no Enter into a prompt that it was not meant for, and at most one Enter for a text. Ten
// quiet minutes later nobody may be forgotten.
//   node bench/autopilot-random.mjs [steps] [first seed]
import { execFile } from 'node:child_process';
import { loadavg } from 'node:os';
import { fileURLToPath } from 'node:url';

const STEPS_PER_SEED = 500;
const AT_ONCE = 4;
const [steps = 1_000_000, firstSeed = 1] = process.argv.slice(2).map(Number);
const seedsEach = Math.ceil(steps / STEPS_PER_SEED / AT_ONCE);
const appRoot = fileURLToPath(new URL('..', import.meta.url));

const startedAt = Date.now();
const failures = (await Promise.all(Array.from({ length: AT_ONCE }, (_, share) => run(share)))).filter(
  Boolean,
);
for (const output of failures) console.log(output);
const done = `${seedsEach * AT_ONCE * STEPS_PER_SEED} steps in ${Math.round((Date.now() - startedAt) / 1000)} s`;
console.log(
  `${done} (load ${loadavg()[0].toFixed(1)}): ${failures.length > 0 ? 'FAILED' : 'no rule was broken'}`,
);
process.exitCode = failures.length > 0 ? 1 : 0;

/** Answers what a share that has failed has printed. */
function run(share) {
  const env = {
    ...process.env,
    NO_COLOR: '1',
    PELM_TRIAL_FIRST_SEED: String(firstSeed + share * seedsEach),
    PELM_TRIAL_SEEDS: String(seedsEach),
  };
  const command = [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=dot',
    'autopilot/testing/randomTrial',
  ];
  return new Promise((resolve) => {
    execFile(process.execPath, command, { cwd: appRoot, env, maxBuffer: 2 ** 28 }, (error, stdout, stderr) =>
      resolve(error && stdout + stderr),
    );
  });
}
