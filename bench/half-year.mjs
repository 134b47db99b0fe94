// Is the application as quick after half a year as on the first day? A new data folder beside one with 63 projects,
// 29 terminals in 29 of them with full histories, 40 ended goals and 100 documents, in turns:
//   node bench/half-year.mjs [seconds at rest] [starts] [another built checkout …]
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, relative, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from '../scripts/build.mjs';
import { ensureDisplay, firstPage } from './application.mjs';
import { storeRuns } from './autopilot/storedRuns.mjs';
import { freePort } from './freePort.mjs';
import { processorTimes } from './processorTimes.mjs';

/**
 * Compares a small installation with a grown one, for this checkout and each further one named on
 * the command line. A home folder is written for each pair of checkout and size, then the places
 * take turns at being started, pressed through and stopped. Only after all starts is each place
 * left at rest and then typed into. Figures gather in place.starts and place.rest, and report()
 * sets grown against small. It finds the pairs by index, so the order small, grown must hold.
 */
const SIZES = {
  small: { projects: 1, terminals: 1, goals: 0, documents: 0 },
  grown: { projects: 63, terminals: 29, goals: 40, documents: 100 },
};
const HISTORY_CHARACTERS = 110_000;
/** By then the window shows text, and somebody who looks for a project presses its first button. */
const FIRST_PRESS_MS = 4000;
/** The start and what follows from it are over by then. */
const SETTLES_MS = 60_000;
const ECHOES_MS = 60_000;
const GIVE_UP_MS = 60_000;
/** A start's work is what has been done by then. */
const MEASURED_START_MS = 15_000;
/** How many times the small installation's figure. */
const WANTED = { hub: 1.5, catalogue: 1.5, settings: 1.5, 'core at rest': 3 };

/** What is pressed, and what must then be there; in the hub's own page where it says so. */
const OPENINGS = {
  hub: { press: '[data-testid="topbar-projects-hub-btn"]', shown: '.project-card', shownIn: 'hub' },
  catalogue: { press: '#btnOpenDownloads', pressIn: 'hub', shown: '.document-row', shownIn: 'hub' },
  settings: { press: '[data-testid="topbar-settings-btn"]', shown: '.settings-sections > *' },
};

ensureDisplay();
await build();
const own = fileURLToPath(new URL('..', import.meta.url));
/**
 * Missing arguments leave the defaults: with 60 alone, the rest lasts 60 s and 5 starts are
 * counted. At least one start is needed, because report() takes its row names from the first.
 */
const [restSeconds = 120, starts = 5] = process.argv.slice(2, 4).map(Number);
const checkouts = [own, ...process.argv.slice(4).map((path) => resolve(path))];
const folder = mkdtempSync(join(tmpdir(), 'half-year-'));
const places = checkouts.flatMap((checkout, index) =>
  Object.entries(SIZES).map(([size, amounts]) => ({
    name: index === 0 ? size : `${size}, ${relative(resolve(own, '..'), checkout)}`,
    checkout,
    home: writeHome(join(folder, `${size}-${index}`), checkout, amounts),
    starts: [],
  })),
);
try {
  console.log(`load ${loadavg()[0].toFixed(1)}`);
  // The first start of each fills its folders and is not counted.
  for (let round = 0; round <= starts; round += 1)
    for (const place of places) {
      const measured = await timeStart(place);
      if (round > 0) place.starts.push(measured);
    }
  for (const place of places) place.rest = await measureRest(place);
  report();
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}

/** One start, and how long somebody waits for each view then; also what all processes have worked by the end. */
async function timeStart(place) {
  const application = await start(place);
  const { page, textAt } = await openPage(application.port);
  const figures = { 'first text': textAt - application.started };
  // Asks the frame directly under the main one, again every 10 ms while it is absent, throws or
  // gives nothing. A control that is not there yet therefore just means another try. Closing the
  // page ends the loop, also for a question that the time limit has overtaken.
  const inHub = async (action, argument) => {
    while (!page.isClosed()) {
      const frame = page.frames().find((candidate) => candidate.parentFrame() === page.mainFrame());
      const answer = await frame?.evaluate(action, argument).catch(() => undefined);
      if (answer) return answer;
      await sleep(10);
    }
  };
  const inWindow = (action, argument) => page.evaluate(action, argument);
  for (const [name, { press, pressIn, shown, shownIn }] of Object.entries(OPENINGS)) {
    const pressed = await (pressIn ? inHub : inWindow)(pressControl, press);
    const seen = await Promise.race([(shownIn ? inHub : inWindow)(shownAt, shown), sleep(GIVE_UP_MS)]);
    // A view that never showed counts with the whole time waited, about 60,000 ms, rather than
    // stopping the run.
    figures[name] = (seen ?? Date.now()) - pressed;
    if (pressIn) await page.keyboard.press('Escape');
  }
  // With the views done 9 s after the start, 6 s are left to wait; when they took longer than 15
  // s, the work is read at once and covers more time.
  const left = application.started + MEASURED_START_MS - Date.now();
  await sleep(Math.max(0, left));
  for (const [name, seconds] of work(application.core)) figures[`work of the ${name}`] = 1000 * seconds;
  await application.stop(page);
  return figures;
}

/**
 * Connects to the page only after the rest is over, so that no inspector adds to the measured
 * work. Two readings of the core's processor time give the share: 1.2 s more within 120 s is 0.01,
 * reported as 1 %.
 */
async function measureRest(place) {
  const application = await start(place);
  await sleep(SETTLES_MS);
  const before = work(application.core).get('core');
  await sleep(restSeconds * 1000);
  const share = (work(application.core).get('core') - before) / restSeconds;
  const { page } = await openPage(application.port);
  const echo = await page.evaluate(longestEcho, ECHOES_MS);
  await application.stop(page);
  return { 'core at rest': share * 100, 'longest echo': echo };
}

/** An inspector that comes while the window loads its page may wait for ever; the next one does not. */
async function openPage(port) {
  for (;;) {
    const page = await firstPage(port);
    const textAt = await Promise.race([page.evaluate(firstText), sleep(GIVE_UP_MS / 4)]);
    if (textAt) return { page, textAt };
    // Only the connection is dropped; the application keeps running and is asked again on the same
    // port.
    await page.context().browser().close();
  }
}

async function start({ checkout, home }) {
  const port = await freePort();
  const started = Date.now();
  const main = join(checkout, 'dist/core/main.js');
  const core = spawn(process.execPath, [main, `--remote-debugging-port=${port}`], {
    stdio: 'ignore',
    env: { ...process.env, HOME: home, KEST_TEST_USER_DATA: join(home, 'data') },
  });
  // Listened for from the beginning, so that stop() also returns when the process has already
  // ended.
  const exited = once(core, 'exit');
  // The browser works more for a page that somebody inspects.
  await sleep(FIRST_PRESS_MS);
  const stop = async (page) => {
    await page.context().browser().close();
    core.kill();
    // The next start uses the same home, so this process must be gone first.
    await exited;
  };
  return { core, port, started, stop };
}

/** Seconds that the core and the pages have worked. */
function work({ pid }) {
  const seconds = new Map([
    ['core', 0],
    ['pages', 0],
  ]);
  for (const [name, time] of processorTimes(pid)) {
    // The space before the number matters: without it, process 412 would also claim a name that
    // ends in 9412. Names that fit neither part give false and are left out.
    const part = name.endsWith(` ${pid}`) ? 'core' : name.includes(' renderer ') && 'pages';
    if (part) seconds.set(part, seconds.get(part) + time);
  }
  return seconds;
}

function report() {
  const print = (...cells) => console.log(cells.map((cell) => String(cell).padStart(17)).join(''));
  print('', ...places.map(({ name }) => name), ...checkouts.map(() => 'ratio'), 'at most');
  for (const name of [...Object.keys(places[0].starts[0]), ...Object.keys(places[0].rest)]) {
    const values = places.map(({ starts, rest }) => rest[name] ?? median(starts.map((start) => start[name])));
    // Places come in pairs: checkout 0 divides value 1 by value 0, checkout 1 value 3 by value 2.
    const ratios = checkouts.map((_, index) => values[2 * index + 1] / values[2 * index]);
    const text = (value) => (name === 'core at rest' ? `${value.toFixed(2)} %` : `${value.toFixed(0)} ms`);
    print(name, ...values.map(text), ...ratios.map((ratio) => ratio.toFixed(1)), WANTED[name] ?? '');
    // Only this checkout's ratio decides. A hub of 200 ms against 120 ms gives 1.67, over 1.5, and
    // fails; a row with no limit compares with undefined, which is never true.
    if (ratios[0] > WANTED[name]) process.exitCode = 1;
  }
  console.log(`load ${loadavg()[0].toFixed(1)}`);
}

function median(values) {
  return values.toSorted((a, b) => a - b)[values.length >> 1];
}

// These run in the pages.

function firstText() {
  // Takes the first entry reported for the largest paint, which is the earliest candidate. With
  // buffered, entries from before the observer are delivered too, so connecting late does not
  // shift the time; adding timeOrigin makes it comparable with Date.now().
  return new Promise((resolve) => {
    new PerformanceObserver((list) =>
      resolve(performance.timeOrigin + list.getEntries()[0].startTime),
    ).observe({ type: 'largest-contentful-paint', buffered: true });
  });
}

/**
 * The clock is read before the click, so the work of its handlers counts.
 */
function pressControl(selector) {
  const pressed = Date.now();
  document.querySelector(selector).click();
  return pressed;
}

function shownAt(selector) {
  return new Promise((resolve) => {
    const look = () => {
      // A frame without width shows nothing, whatever its elements say. The timer set inside the
      // frame callback fires after that frame's drawing work, so this is part of the time.
      if (innerWidth > 0 && document.querySelector(selector)?.checkVisibility())
        requestAnimationFrame(() => setTimeout(() => resolve(Date.now())));
      else setTimeout(look, 4);
    };
    look();
  });
}

/** Types for so long, a key ten times a second. */
async function longestEcho(duration) {
  let echoed;
  // Any output of this terminal answers the waiting key; further output calls a promise already
  // settled and does nothing.
  const end = codingArea.onPtyData(({ sessionId }) => sessionId === 'terminal-0' && echoed?.());
  let longest = 0;
  const until = performance.now() + duration;
  for (let key = 0; performance.now() < until; key += 1) {
    await new Promise((resolve) => setTimeout(resolve, 50 + Math.random() * 50));
    const start = performance.now();
    await new Promise((resolve) => {
      echoed = resolve;
      // Every x is erased by the next key, so the line never grows beyond one character.
      codingArea.writePty('terminal-0', key % 2 ? '\x7f' : 'x');
    });
    longest = Math.max(longest, performance.now() - start);
  }
  end();
  return longest;
}

// What half a year leaves behind.

function writeHome(home, checkout, { projects, terminals, goals, documents }) {
  const data = join(home, 'data');
  mkdirSync(join(data, 'backend'), { recursive: true });
  writeFileSync(join(home, '.bashrc'), "PS1='$ '\n");
  const records = Array.from({ length: projects }, (_, number) => writeProject(home, number));
  writeFileSync(join(data, 'backend/studio-state.json'), JSON.stringify({ projects: records }));
  // Each terminal belongs to a project of its own, so there can be no more terminals than
  // projects.
  const sessions = records.slice(0, terminals).map(({ id, path }, number) => ({
    ...{ id: `terminal-${number}`, title: `Terminal ${number}`, agentType: 'shell' },
    ...{ cwd: path, projectFolder: path, projectId: id, createdAt: 0, scrollback: history(number) },
  }));
  // All sessions are stored but only terminal-0 is visible and active; longestEcho() types into
  // that one.
  const workspace = {
    ...{ version: 1, layoutMode: 'grid-4', activeSessionId: 'terminal-0', visiblePaneIds: ['terminal-0'] },
    sessions,
  };
  const lastActivePersona = 'kest-desktop';
  writeFileSync(
    join(data, 'coding-area-workspace.json'),
    JSON.stringify({ lastActivePersona, workspaceByPersona: { [lastActivePersona]: workspace }, workspace }),
  );
  if (goals > 0) storeRuns(data, { runs: goals, commands: 25 });
  if (documents > 0) writeDocuments(join(data, 'backend'), checkout, documents);
  return home;
}

function writeProject(home, number) {
  const path = join(home, 'projects', `project-${number}`);
  mkdirSync(join(path, 'src'), { recursive: true });
  writeFileSync(join(path, 'AGENTS.md'), '# Project\n');
  writeFileSync(join(path, 'src/main.c'), 'int main() { return 0; }\n');
  const target = { id: 'app', lang: 'c', cwd: '.', build_cmd: 'cc src/main.c -o app', host_artifact: 'app' };
  writeFileSync(
    join(path, 'ipc-deploy.json'),
    JSON.stringify({ schema_version: '2.0.0', targets: [target] }),
  );
  // Given on the command line so that the commit needs no identity in the user's git settings.
  const author = ['-c', 'user.name=A', '-c', 'user.email=a@example.com'];
  for (const words of [
    ['init', '-q'],
    ['add', '.'],
    [...author, 'commit', '-qm', 'Begin'],
  ])
    spawnSync('git', words, { cwd: path });
  return {
    ...{ id: `project-${number}`, name: `Project ${number}`, path, lang: 'c', imported_existing: true },
    ...{ project_type: 'desktop-app', target_profile: 'desktop.host-os.native', abi: 'host-native' },
  };
}

/** As much as a terminal keeps, in colours. */
function history(terminal) {
  // The escape codes count towards the length, and the last line may run over it.
  let text = '';
  for (let line = 0; text.length < HISTORY_CHARACTERS; line += 1)
    text += `\x1b[3${line % 8}mterminal ${terminal}\x1b[0m has built part ${line} of "everything"\r\n`;
  return text;
}

function writeDocuments(data, checkout, count) {
  const env = { ...process.env, KEST_REPO_ROOT: checkout, KEST_DATA_DIR: data };
  const tool = join(checkout, 'out/cli/kestcli');
  const words = ['doc', 'manifest', 'common.deploy-manifest'];
  // One manifest is the pattern for all copies, which differ in id and install path. The writing
  // below makes no folders, so doc-library/manifests must exist once the tool has run on this data
  // folder.
  const { manifest } = JSON.parse(spawnSync(process.execPath, [tool, ...words], { env }).stdout);
  for (let number = 0; number < count; number += 1) {
    const doc = {
      ...manifest,
      source: 'imported',
      doc_id: `copy.${number}`,
      install_path: `.agents/docs/common/${number}.md`,
    };
    writeFileSync(join(data, `doc-library/manifests/${doc.doc_id}.json`), JSON.stringify(doc, null, 2));
  }
}
