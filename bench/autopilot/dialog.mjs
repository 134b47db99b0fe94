// The Autopilot's dialog over 40 runs of 250 commands that change ten times a second: the echo in the goal field, the
// longest frame, and the window's memory minute by minute.   node bench/autopilot/dialog.mjs [minutes]
import { readFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, installStandIn, startApplication } from '../application.mjs';
import { bundle } from './sources.mjs';
import { storeRuns } from './storedRuns.mjs';

const WANTED = { echoMs: 50, frameMs: 100, growth: 1.1 };
const MINUTES = Number(process.argv[2] ?? 10);
const GOAL = 'No frame is lost while the broker is away, and the boot check accepts both partition tables.';

ensureDisplay();
const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
const server = await ModelServer.start(({ tools }) =>
  tools.includes('finish_turn_decision')
    ? callTool('finish_turn_decision', { action: 'answer', answer: 'wait for ever', reason: 'To stay busy' })
    : 'All is **well** with `bridge.rs`.',
);
const { page, stop } = await startApplication(['agent'], {
  agentType: 'claude',
  prepare: (tools) => {
    installStandIn(tools);
    storeRuns(join(tools, '..', '..'));
    server.serveAllTiers(join(tools, '..', '..'));
  },
});
try {
  page.setDefaultTimeout(90_000);
  await stopRecordingRequests();
  await page.locator('[data-status="waiting_input"]').first().waitFor();
  await page.getByTestId('autopilot-goals-btn').click();
  await page.evaluate(keepChanging);
  await page.evaluate(watchPage);
  const inspector = await page.context().newCDPSession(page);
  const minutes = [];
  for (let minute = 1; minute <= MINUTES; minute++) {
    await page.evaluate(() => void measured.take());
    const end = Date.now() + 60_000;
    while (Date.now() < end) await work();
    const figures = {
      ...(await page.evaluate(() => measured.take())),
      ...(await memory(inspector)),
    };
    const { echoes, longestFrame, pushes, heapMb, nodes, processMb } = figures;
    console.log(
      `minute ${minute}: echo ${median(echoes).toFixed(1)} ms, longest frame ${longestFrame.toFixed(0)} ms,`,
      `${pushes} pushes, heap ${heapMb.toFixed(1)} MB, ${nodes} nodes, process ${processMb.toFixed(0)} MB,`,
      `load ${loadavg()[0].toFixed(1)}`,
    );
    minutes.push(figures);
  }
  const echo = median(minutes.flatMap(({ echoes }) => echoes));
  const frame = Math.max(...minutes.map(({ longestFrame }) => longestFrame));
  // The first minute loads and compiles what the others use.
  const growth = minutes.at(-1).heapMb / (minutes[1] ?? minutes[0]).heapMb;
  console.log(
    `echo ${echo.toFixed(1)} ms, longest frame ${frame.toFixed(0)} ms, heap × ${growth.toFixed(2)}`,
  );
  console.log(`the page's own work in one frame: at most ${(await longestWork()).toFixed(0)} ms`);
  console.log(`at most ${WANTED.echoMs} ms, ${WANTED.frameMs} ms and × ${WANTED.growth} wanted`);
  process.exitCode = echo > WANTED.echoMs || frame > WANTED.frameMs || growth > WANTED.growth ? 1 : 0;
} finally {
  await stop();
  await server.close();
}

/** Playwright has the page keep the answer to every poll, which would count as the window's memory. It has no switch. */
function stopRecordingRequests() {
  return page._connection.toImpl(page).delegate._mainFrameSession._client.send('Network.disable');
}

/** Writes a goal, then reads three reports and asks about the last. */
async function work() {
  await page.click('#autopilot-tab-goals');
  await page.fill('dialog form textarea', '');
  await page.keyboard.type(GOAL, { delay: 70 });
  await page.click('#autopilot-tab-report');
  for (const tag of ['G38', 'G39', 'G40']) {
    await page.click(`[data-testid="autopilot-report-item-${tag}"]`);
    await page.hover('.report');
    for (let turn = 0; turn < 10; turn++) await page.mouse.wheel(0, 600).then(() => sleep(100));
  }
  await page.fill('.chat-draft textarea', 'How is it going?');
  await page.keyboard.press('Enter');
  await sleep(2000);
}

/** Runs in the page. A goal of another project runs on, and its times change; a stored run is talked about. */
async function keepChanging() {
  const goal = { goal: 'Keep busy', projectId: 'other', participants: [{ sessionId: 'agent' }] };
  const started = await codingArea.startAutopilotGoal(goal);
  if (!started.ok) throw new Error(started.error);
  setInterval(() => codingArea.clearAutopilotGoalChat(started.goalRun.id), 125);
  // The question is one change and the reply another.
  setInterval(() => codingArea.sendAutopilotGoalChat({ goalRunId: 'run-1', text: 'And now?' }), 1000);
}

/** Runs in the page. An echo lasts from the key to the end of the frame that shows it. */
function watchPage() {
  const fresh = () => ({ echoes: [], longestFrame: 0, pushes: 0 });
  let figures = fresh();
  let lastFrame = performance.now();
  codingArea.onAutopilotGoalRunsUpdated(() => figures.pushes++);
  addEventListener('keydown', ({ timeStamp }) =>
    requestAnimationFrame(() => setTimeout(() => figures.echoes.push(performance.now() - timeStamp))),
  );
  (function frame() {
    figures.longestFrame = Math.max(figures.longestFrame, performance.now() - lastFrame);
    lastFrame = performance.now();
    requestAnimationFrame(frame);
  })();
  globalThis.measured = {
    take() {
      const taken = figures;
      figures = fresh();
      lastFrame = performance.now();
      return taken;
    },
  };
}

/** Processor time, which a busy machine lengthens far less than frames. In a round of its own: tracing holds frames up. */
async function longestWork() {
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['devtools.timeline'] });
  await work();
  const frames = JSON.parse(await browser.stopTracing())
    .traceEvents.filter(({ name, tts }) => name === 'FireAnimationFrame' && tts)
    .sort((a, b) => a.tid - b.tid || a.tts - b.tts);
  return (
    Math.max(
      ...frames.map(({ tid, tts }, at) => (frames[at - 1]?.tid === tid ? tts - frames[at - 1].tts : 0)),
    ) / 1000
  );
}

async function memory(inspector) {
  await inspector.send('HeapProfiler.collectGarbage');
  const { usedSize } = await inspector.send('Runtime.getHeapUsage');
  const { nodes } = await inspector.send('Memory.getDOMCounters');
  const browser = await page.context().browser().newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  await browser.detach();
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))[1]));
  return { heapMb: usedSize / 2 ** 20, nodes, processMb: Math.max(...sizes) / 1024 };
}

function median(values) {
  return values.toSorted((a, b) => a - b)[values.length >> 1];
}
