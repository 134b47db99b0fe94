// How long people wait for the board: for a deploy of 10 MB, for their projects meanwhile, for a window to show the
// board and its loss, and for the answer that there is none.
//   node bench/board-times.mjs
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { build } from '../scripts/build.mjs';
import { BoardBox } from '../test/board/box/boardBox.mjs';
import { ensureDesk } from '../test/board/box/desk.mjs';
import { writeServiceProject } from '../test/board/box/sampleProject.mjs';
import { ensureDisplay, startApplication } from './application.mjs';
import { BoardBackend } from './boardBackend.mjs';

ensureDesk();
ensureDisplay();
// `BoardBackend` runs what lies in `dist`, so the build has to come first.
await build();
const box = await BoardBox.start();
// `deploys` leaves the board switched off, which is the state `windowAndBoard` starts from.
await deploys();
await windowAndBoard();
await box.dispose();

async function deploys() {
  const backend = await new BoardBackend().start();
  const polls = [];
  for (const version of [1, 2, 3]) {
    writeServiceProject(backend.project, version);
    // Each version's padding is filled with its own number, so the 10 MB differ from one deploy to
    // the next.
    appendFileSync(join(backend.project, 'program'), Buffer.alloc(10_000_000, version));
    let answer;
    void backend.deploy().then((result) => {
      answer = result;
    });
    // Asks for the projects until the deploy has put its answer in `answer`. `finally` waits 100
    // ms between requests without changing the measured time.
    while (!answer) polls.push(await timed(() => backend.ask('/api/projects')).finally(() => sleep(100)));
    report(`deploy of 10 MB (${answer.deployed ? 'runs' : answer.stderr})`, answer.deploy_and_run_ms, 5000);
  }
  polls.sort((a, b) => a - b);
  report('projects during a deploy, median', polls[polls.length >> 1], 50);
  report('projects during a deploy, 19 of 20', polls[Math.floor(polls.length * 0.95)], 50);
  box.cableOut();
  report('no board', await timed(() => backend.ask('/api/apps/control', { action: 'clean' })), 3000);
  await backend.kill();
  await box.powerOff();
}

async function windowAndBoard() {
  const { page, stop } = await startApplication(['shell']);
  const shows = (state) => page.locator(`.status-bar-dot--${state}`).waitFor({ state: 'attached' });
  // Long enough for a probe to fail, which is remembered.
  await sleep(6000);
  // The time includes switching the board on, not just the window's reaction.
  report('the window shows the board', await timed(() => box.powerOn().then(() => shows('online'))), 20_000);
  box.cableOut();
  report('the window shows its loss', await timed(() => shows('offline')), 8000);
  await stop();
}

async function timed(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

function report(name, ms, limit) {
  console.log(`${name}: ${Math.round(ms)} ms (limit ${limit})`);
  // The negation also fails a time that is missing, such as that of a deploy which gave none:
  // undefined is not below any limit.
  if (!(ms < limit)) process.exitCode = 1;
}
