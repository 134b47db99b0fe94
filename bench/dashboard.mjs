// How soon does a permission request stand in the dashboard's queue, among many agents? node bench/dashboard.mjs [agents]
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, installStandIn, startApplication } from './application.mjs';

const LIMIT_MS = 1500;
const TRIALS = 12;

ensureDisplay();
const ids = Array.from({ length: Number(process.argv[2] ?? 24) }, (_, at) => `agent-${at + 1}`);
const { page, stop } = await startApplication(ids, { prepare: installStandIn, agentType: 'claude' });
try {
  page.setDefaultTimeout(90_000);
  await page.getByTestId('topbar-dashboard-btn').click();
  const ready = page.locator('[data-testid="dashboard-agent"] [data-status="waiting_input"]');
  await ready.nth(ids.length - 1).waitFor();
  // The others have something to show: long reports, and clocks that run.
  for (const [at, id] of ids.entries()) if (at > 0) await type(id, at % 2 ? 'report\r' : 'wait\r');

  const times = [];
  for (let trial = 0; trial < TRIALS; trial++) {
    // Each trial meets the poll at another moment.
    await sleep((1000 * trial) / TRIALS);
    times.push(await page.evaluate(timeToQueue, ids[0]));
    await page.getByTestId('dashboard-attention').getByRole('button', { name: 'Deny' }).click();
    await page.getByTestId('dashboard-attention').waitFor({ state: 'detached' });
  }
  times.sort((a, b) => a - b);
  const [median, longest] = [times[TRIALS / 2], times.at(-1)].map(Math.round);
  console.log(
    `${ids.length} agents, from the Enter to the queue: median ${median} ms, longest ${longest} ms`,
  );
  console.log(`at most ${LIMIT_MS} ms wanted; load ${loadavg()[0].toFixed(1)}`);
  process.exitCode = longest > LIMIT_MS ? 1 : 0;
} finally {
  await stop();
}

function type(id, keys) {
  return page.evaluate((typed) => codingArea.writePty(...typed), [id, keys]);
}

/** Runs in the page. */
async function timeToQueue(id) {
  const start = performance.now();
  codingArea.writePty(id, 'run it\r');
  while (!document.querySelector('[data-testid="dashboard-attention"] .ui-button--answer')) {
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
}
