// How long does a key take to show in one terminal while twelve others print as fast as they can? Three of them
// stand beside it: node bench/terminal-widget.mjs [keys]
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { build } from '../scripts/build.mjs';

const LIMIT_MS = 50;
const BUSY = 12;

if (!process.env.DISPLAY) {
  const args = [
    '-a',
    '--server-args=-screen 0 1600x1000x24',
    process.execPath,
    fileURLToPath(import.meta.url),
    ...process.argv.slice(2),
  ];
  process.exit(spawnSync('xvfb-run', args, { stdio: 'inherit' }).status ?? 1);
}
await build();

const home = mkdtempSync(join(tmpdir(), 'terminal-widget-'));
const port = 20_000 + (process.pid % 20_000);
writeWorkspace();
const application = spawn(
  process.execPath,
  [fileURLToPath(new URL('../dist/core/main.js', import.meta.url)), `--remote-debugging-port=${port}`],
  { stdio: 'ignore', env: { ...process.env, HOME: home, KEST_TEST_USER_DATA: join(home, 'data') } },
);
const exited = once(application, 'exit');
try {
  const page = await firstPage();
  await page.locator('.terminal-sheet [data-session-id="quiet"] .xterm-rows').getByText('$').waitFor();
  await sleep(3000);
  const idle = report('alone', await typeKeys(page));
  await page.evaluate(startOutput, { busy: BUSY, command: 'while :; do cat lines; done\r' });
  const busy = report(`beside ${BUSY} busy terminals`, await typeKeys(page));
  process.exitCode = Math.max(idle, busy) < LIMIT_MS ? 0 : 1;
} finally {
  application.kill();
  await exited;
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
}

function writeWorkspace() {
  const path = join(home, 'project');
  for (const folder of [path, join(home, 'data', 'backend')]) mkdirSync(folder, { recursive: true });
  writeFileSync(join(home, '.bashrc'), "PS1='$ '\n");
  const line = (number) =>
    `\x1b[3${number % 8}m${number}\x1b[0m crates/gateway/src/bridge.rs: ${'text '.repeat(9)}`;
  writeFileSync(join(path, 'lines'), Array.from({ length: 5000 }, (_, number) => line(number)).join('\n'));
  const ids = ['quiet', ...Array.from({ length: BUSY }, (_, number) => `busy-${number}`)];
  const workspace = {
    version: 1,
    layoutMode: 'grid-4',
    activeSessionId: 'quiet',
    visiblePaneIds: ids.slice(0, 4),
    sessions: ids.map((id) => ({
      ...{ id, title: id, agentType: 'shell', cwd: path, projectFolder: path, projectId: 'project' },
      createdAt: 0,
    })),
  };
  const workspaces = { lastActivePersona: 'kest-arm', workspaceByPersona: { 'kest-arm': workspace } };
  writeFileSync(join(home, 'data', 'coding-area-workspace.json'), JSON.stringify(workspaces));
  const project = { id: 'project', name: 'project', path, project_type: 'arm-embedded-app' };
  writeFileSync(join(home, 'data', 'backend', 'studio-state.json'), JSON.stringify({ projects: [project] }));
}

async function firstPage() {
  for (;;) {
    const inspector = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined);
    const pages = inspector?.contexts().flatMap((context) => context.pages()) ?? [];
    const page = pages.find((candidate) => candidate.url().includes('persona='));
    if (page) return page;
    await inspector?.close();
    await sleep(200);
  }
}

/** A shell that is still starting forgets what was typed, so each is told until it prints. */
async function startOutput({ busy, command }) {
  const silent = new Set(Array.from({ length: busy }, (_, number) => `busy-${number}`));
  const stop = codingArea.onPtyData(({ sessionId, data }) => {
    if (data.includes('bridge.rs')) silent.delete(sessionId);
  });
  while (silent.size > 0) {
    for (const id of silent) codingArea.writePty(id, command);
    await new Promise((resolve) => setTimeout(resolve, 3000));
  }
  stop();
}

/** Times from each key event to the frame that shows what it typed. */
async function typeKeys(page) {
  await page.locator('[data-session-id="quiet"] .pane-viewport').click();
  await page.evaluate(() => {
    globalThis.times = [];
    const rows = document.querySelector('.terminal-sheet [data-session-id="quiet"] .xterm-rows');
    let pressed;
    globalThis.watchKey = (event) => {
      pressed = { at: event.timeStamp, text: rows.textContent };
    };
    addEventListener('keydown', globalThis.watchKey, true);
    globalThis.watcher = new MutationObserver(() => {
      if (!pressed || rows.textContent === pressed.text) return;
      globalThis.times.push(performance.now() - pressed.at);
      pressed = undefined;
    });
    globalThis.watcher.observe(rows, { subtree: true, childList: true, characterData: true });
  });
  const keys = Number(process.argv[2] ?? 60);
  for (let key = 0; key < keys; key += 1) {
    await page.keyboard.press('abcdefghij'[key % 10]);
    await sleep(60 + Math.random() * 90);
  }
  await sleep(1000);
  return page.evaluate(() => {
    removeEventListener('keydown', globalThis.watchKey, true);
    globalThis.watcher.disconnect();
    return globalThis.times;
  });
}

function report(what, times) {
  const sorted = times.toSorted((a, b) => a - b);
  const at = (share) => sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? Infinity;
  const figures = [0.5, 0.9, 1].map((share) => `${at(share).toFixed(0)} ms`);
  console.log(`${what}: median ${figures[0]}, nine of ten within ${figures[1]}, slowest ${figures[2]}`);
  return at(0.5);
}
