// In real terminals an agent swallows the first Enter, another the first approval, and a sweep comes at each 100 ms of
// the 3 s after that. Every run has to reach its end, with each key sent just once more.
//   node bench/autopilot/swallowedKeys.mjs
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const moments = Array.from({ length: 30 }, (_, index) => (index + 1) * 100);
const command = ['node_modules/vitest/vitest.mjs', 'run', '--maxConcurrency=10', 'testing/swallowedKeys'];
const { status } = spawnSync(process.execPath, command, {
  cwd: fileURLToPath(new URL('../..', import.meta.url)),
  env: { ...process.env, PELM_SWEEP_MOMENTS: moments.join() },
  stdio: 'inherit',
});
process.exitCode = status ?? 1;
