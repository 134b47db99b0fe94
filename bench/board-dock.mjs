// The board dock while a build runs and the board does not answer: how long the list of projects takes, how many
// requests of a kind are open at once, and how soon a press on Stop is at the backend.
//   node bench/board-dock.mjs
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { BoardBox } from '../test/board/box/boardBox.mjs';
import { ensureDesk } from '../test/board/box/desk.mjs';
import { writeServiceProject } from '../test/board/box/sampleProject.mjs';
import { ensureDisplay, startApplication } from './application.mjs';

/**
 * Holds one time in milliseconds, which the next Stop overwrites.
 */
const ARRIVALS = '/run/desk/arrivals';
const WATCHED_MS = 25_000;

ensureDesk();
ensureDisplay();
// Has to come before the application starts, because it works through this process's environment.
prepareBackend();
const box = await BoardBox.start();
const { page, folder, stop } = await startApplication(['shell']);
const press = (target, action) =>
  page.locator(`[data-project-target="${target}"] [data-target-action="${action}"]`).click();
/**
 * The same map is used throughout: the listeners keep filling it, and `measure` empties it instead
 * of replacing it.
 */
const mostOpen = countOpenRequests();
console.log('at rest, for comparison');
report('GET /api/projects from the page', await page.evaluate(timeProjects, 8000), 50);
await deployAndBeginBuild();

/**
 * `-x` takes the exact name and `-o` the oldest process, which is the listening server and not one
 * of its later children. `Number` ignores the newline at the end.
 */
const sshd = execFileSync('pgrep', ['-ox', 'sshd'], { encoding: 'utf8' });
// A stopped process keeps its sockets but does not answer, so callers meet silence instead of a
// refusal.
process.kill(Number(sshd), 'SIGSTOP');
await measure('sshd stopped', 10);
process.kill(Number(sshd), 'SIGCONT');
box.write('/usr/local/bin/ipc-board-agent', '#!/bin/sh\nsleep 60\n', 0o755);
// The board has to be seen online again, or the second measurement would still show the effects of
// the first.
await page.locator('.status-bar-dot--online').first().waitFor({ state: 'attached' });
await measure('the board agent hangs', 1);

console.log(`load ${loadavg()[0].toFixed(1)}`);
await stop();
await box.dispose();

/** The backend notes when each Stop arrives, and builds no board agent. */
function prepareBackend() {
  const note = `require('node:diagnostics_channel').subscribe('http.server.request.start', ({ request }) => {
    if (request.method === 'POST' && request.url === '/api/targets/stop')
      require('node:fs').writeFileSync('${ARRIVALS}', String(Date.now()));
  });`;
  writeFileSync('/run/desk/note.cjs', note);
  writeFileSync('/run/desk/cargo', '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  process.env.NODE_OPTIONS = '--require /run/desk/note.cjs';
  // The folder goes in front so that its failing `cargo` is found before any other.
  process.env.PATH = `/run/desk:${process.env.PATH}`;
}

/** For each path that the docks poll, the most requests that were open at once. */
function countOpenRequests() {
  // Holds the request objects and not their paths, so two open requests for one path count as two.
  const open = new Set();
  const most = new Map();
  page.on('request', (request) => {
    const { pathname } = new URL(request.url());
    if (request.method() !== 'GET' || !/^\/api\/(board|targets)\//.test(pathname)) return;
    open.add(request);
    const alike = [...open].filter((other) => new URL(other.url()).pathname === pathname);
    most.set(pathname, Math.max(most.get(pathname) ?? 0, alike.length));
  });
  // Both endings have to be heard, or a request that failed would count as open for good.
  for (const end of ['requestfinished', 'requestfailed']) page.on(end, (request) => open.delete(request));
  return most;
}

async function deployAndBeginBuild() {
  writeServiceProject(folder, 1);
  const manifest = join(folder, 'ipc-deploy.json');
  const [service] = JSON.parse(readFileSync(manifest, 'utf8')).targets;
  // Never ends by itself: every turn prints 2000 lines and compiles a tiny program, which keeps
  // both output and processor busy.
  const build_cmd = 'while :; do seq 2000; echo "int main;" | cc -c -x c - -o /dev/null; done';
  const endless = { ...service, id: 'endless', target_bin_path: '/tmp/brenvik/endless', build_cmd };
  writeFileSync(manifest, JSON.stringify({ targets: [service, endless] }));
  for (const name of ['deploy', 'board.io']) await page.getByRole('button', { name, exact: true }).click();
  await press('app', 'run');
  await page.locator('[data-project-target="app"]').getByText('RUNNING').waitFor();
  await press('endless', 'build');
  await page.getByText('BUILDING', { exact: true }).waitFor();
  // `true` asks for the capture phase, so the time is noted before the button's own handler runs.
  await page.evaluate(`addEventListener('click', () => { window.clickedAt = Date.now(); }, true)`);
}

async function measure(circumstance, stops) {
  console.log(circumstance);
  // Peaks from before this circumstance must not count.
  mostOpen.clear();
  const waits = await page.evaluate(timeProjects, WATCHED_MS);
  report('GET /api/projects from the page', waits, 50);
  for (const [path, count] of mostOpen) console.log(`  ${path}: at most ${count} open`);
  if (Math.max(...mostOpen.values()) > 1) process.exitCode = 1;
  const delays = [];
  while (delays.length < stops) delays.push(await timeStop());
  report('from the press on Stop to the backend', delays, 100);
}

/** Runs in the page. */
async function timeProjects(duration) {
  // Playwright sends the function's source to the page, so nothing of this module can be used in
  // here, not even `sleep`.
  const address = await window.codingArea.getStudioBackendUrl();
  const waits = [];
  for (const end = performance.now() + duration; performance.now() < end; ) {
    const start = performance.now();
    // Reading the body belongs to the time measured, and `no-store` keeps the browser's cache out
    // of it.
    await (await fetch(`${address}/api/projects`, { cache: 'no-store' })).json();
    waits.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  return waits;
}

async function timeStop() {
  // Listening starts before the press, or a quick answer could be missed.
  const answered = page.waitForResponse('**/api/targets/stop', { timeout: 60_000 });
  await press('app', 'stop');
  await answered;
  await sleep(700);
  // Backend and page run on the same machine, so their wall clocks can be compared.
  return Number(readFileSync(ARRIVALS, 'utf8')) - (await page.evaluate('clickedAt'));
}

function report(name, times, limit) {
  times.sort((a, b) => a - b);
  // Takes the nearest rank. Of 10 times the median is the fifth, and 19 of 20 gives ceil(9.5) =
  // 10, the worst one; with a single time all three are the same.
  const [median, most, worst] = [0.5, 0.95, 1].map((share) =>
    Math.round(times[Math.ceil(times.length * share) - 1]),
  );
  console.log(
    `  ${name}: median ${median} ms, 19 of 20 ${most} ms, worst ${worst} ms of ${times.length} (limit ${limit})`,
  );
  // Written as a negation so that NaN, which an empty list leads to, fails as well.
  if (!(most < limit)) process.exitCode = 1;
}
