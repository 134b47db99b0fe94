// How long does a window with its first content take, from the end of the build? Compared, in one run, with the bare
// browser that opens an empty application window: node bench/window-start.mjs [rounds]
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { chromium } from 'playwright-core';
import { setUp } from '../scripts/setup.mjs';
import { ensureDisplay } from './application.mjs';

const ALLOWED_RATIO = 1.5;
const SHOWN_BY_MS = 4_000;

ensureDisplay();
await setUp({ forTests: true });
const { findBrowser } = await import('../dist/core/machine.js');

const folder = mkdtempSync(join(tmpdir(), 'window-start-'));
const empty = join(folder, 'empty.html');
// The second frame begins when the first one has been shown.
writeFileSync(
  empty,
  '<script>requestAnimationFrame(() => requestAnimationFrame(() => { window.shown = Date.now(); }))</script>',
);

const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
const bare = {
  command: [
    findBrowser(),
    `--user-data-dir=${join(folder, 'bare')}`,
    '--no-first-run',
    ...asRoot,
    `--app=${pathToFileURL(empty)}`,
  ],
  shown: 'window.shown && [window.shown]',
};
const application = {
  command: [process.execPath, fileURLToPath(new URL('../dist/core/main.js', import.meta.url))],
  // The frame comes first, without any text; the workbench's own drawing follows.
  shown: `new Promise((resolve) => {
    const [frame] = performance.getEntriesByName('first-contentful-paint');
    const tell = ([text]) =>
      resolve([frame, text].map(({ startTime }) => performance.timeOrigin + startTime));
    if (!frame) return resolve();
    new PerformanceObserver((list) => tell(list.getEntries()))
      .observe({ type: 'largest-contentful-paint', buffered: true });
  })`,
};

// The first start of each fills its folders and is not counted.
const rounds = Number(process.argv[2] ?? 7);
const times = { browser: [], content: [], text: [] };
for (let round = 0; round <= rounds; round += 1) {
  const [browser] = await measure(bare);
  const [content, text] = await measure(application);
  if (round === 0) continue;
  times.browser.push(browser);
  times.content.push(content);
  times.text.push(text);
}
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

report('bare browser, empty window', times.browser);
const ratio = report('workbench, first content', times.content);
report('workbench, first text', times.text);
console.log(`At most ${ALLOWED_RATIO} times the bare browser is wanted for the first content.`);
process.exitCode = ratio > ALLOWED_RATIO ? 1 : 0;

function report(what, values) {
  const ratio = median(values) / median(times.browser);
  const best = Math.min(...values).toFixed(0);
  console.log(
    `${what.padEnd(27)} ${median(values).toFixed(0)} ms, at best ${best}, ratio ${ratio.toFixed(2)}`,
  );
  return ratio;
}

async function measure({ command: [program, ...args], shown }) {
  const port = await freePort();
  const started = Date.now();
  const child = spawn(program, [...args, `--remote-debugging-port=${port}`], {
    stdio: 'ignore',
    env: { ...process.env, HOME: folder, KEST_TEST_USER_DATA: join(folder, 'data') },
  });
  const exited = once(child, 'exit');
  // The browser works more for a page that somebody inspects. What has been shown can be asked for later.
  await sleep(SHOWN_BY_MS);
  const inspector = await connect(port);
  const moments = await shownAt(inspector, shown);
  await inspector.close();
  child.kill();
  await exited;
  return moments.map((moment) => moment - started);
}

async function connect(port) {
  for (;;) {
    const inspector = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined);
    if (inspector) return inspector;
    await sleep(250);
  }
}

async function shownAt(inspector, expression) {
  for (;;) {
    for (const page of inspector.contexts().flatMap((context) => context.pages())) {
      const value = await page.evaluate(expression).catch(() => undefined);
      if (value) return value;
    }
    await sleep(250);
  }
}

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address();
  server.close();
  await once(server, 'close');
  return port;
}

function median(values) {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)];
}
