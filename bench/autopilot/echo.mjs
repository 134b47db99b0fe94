// From a key to its echo in a pane, while one of 40 stored runs of 250 commands changes ten times a second.
//   node bench/autopilot/echo.mjs
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { ensureDisplay, startApplication } from '../application.mjs';
import { storeRuns } from './storedRuns.mjs';

const WANTED_MS = { median: 16, longest: 100 };
const KEYS = 300;

// This comes before anything else is started, because without a screen the script runs again as a
// child and this process exits there.
ensureDisplay();
const { page, stop } = await startApplication(['shell'], {
  prepare: (tools) => storeRuns(join(tools, '..', '..')),
});
try {
  // The list is dropped in the page, so the 40 runs are not sent back to the script.
  await page.evaluate(() => codingArea.listAutopilotGoals().then(() => {}));
  // The quiet round, a third as long, is only for comparison; the exit code hangs on the busy one.
  const quiet = await page.evaluate(timeEchoes, { keys: KEYS / 3, changes: false });
  const busy = await page.evaluate(timeEchoes, { keys: KEYS, changes: true });
  for (const [name, { median, longest, pushes }] of Object.entries({ quiet, busy })) {
    console.log(
      `${name}: median ${median.toFixed(1)} ms, longest ${longest.toFixed(1)} ms, ${pushes} pushes`,
    );
  }
  console.log(
    `at most ${WANTED_MS.median} and ${WANTED_MS.longest} ms wanted; load ${loadavg()[0].toFixed(1)}`,
  );
  process.exitCode = busy.median > WANTED_MS.median || busy.longest > WANTED_MS.longest ? 1 : 0;
} finally {
  await stop();
}

/** Runs in the page. Clearing a chat is the cheapest way to change a run. */
async function timeEchoes({ keys, changes }) {
  let pushes = 0;
  let echoed;
  const endings = [
    codingArea.onPtyData(() => echoed?.()),
    codingArea.onAutopilotGoalRunsUpdated(() => pushes++),
  ];
  const changing = setInterval(() => changes && codingArea.clearAutopilotGoalChat('run-0'), 100);
  const times = [];
  for (let key = 0; key < keys; key++) {
    await new Promise((resolve) => setTimeout(resolve, 20 + Math.random() * 40));
    const start = performance.now();
    await new Promise((resolve) => {
      // The resolver is in place before the key is written, so even an immediate echo is caught.
      // Output that comes later resolves a settled promise and changes nothing.
      echoed = resolve;
      // Even keys type an x and odd ones delete it, so the line stays at most one character long.
      codingArea.writePty('shell', key % 2 ? '\x7f' : 'x');
    });
    times.push(performance.now() - start);
  }
  clearInterval(changing);
  for (const end of endings) end();
  times.sort((a, b) => a - b);
  // With 300 sorted times this takes the one at index 150.
  return { median: times[keys >> 1], longest: times.at(-1), pushes };
}
