// Deploys that are cut at a random moment: every file on the board has to be whole, and the next deploy to succeed.
//   node bench/board-cuts.mjs [cuts = 200] [boards at once = 8]
import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { BoardBox } from '../test/board/box/boardBox.mjs';
import { askService, sampleService, writeServiceProject } from '../test/board/box/sampleProject.mjs';
import { BoardBackend } from './boardBackend.mjs';
import { onSeveralDesks } from './severalDesks.mjs';

/**
 * The sizes of the board's small disks. `brokenFiles` looks at one file on each of them.
 */
const DISKS = { '/tmp': '8m', '/etc/app': '1m', '/var/lib': '1m' };
/**
 * Three are needed so that the deploy after a cut differs from both the old version and the one
 * that was cut.
 */
const VERSIONS = [1, 2, 3];

/** Each does its harm, and answers what mends it once the deploy has ended. */
const CUTS = {
  connection: (box) => box.dropConnections(),
  'full disk'(box) {
    // Each disk gets its own draw. The 0 is listed twice, so it comes up half the time.
    const undo = Object.keys(DISKS).map((disk) => box.fillDisk(disk, pick([0, 0, 4096, 400_000])));
    return () => undo.map((free) => free());
  },
  async 'killed backend'(_, backend) {
    await backend.kill();
    return () => backend.start();
  },
  async 'cable and backend'(box, backend) {
    box.cableOut();
    await backend.kill();
    return async () => {
      box.cableIn();
      await backend.start();
    };
  },
};

const [cuts = 200, boards = 8] = process.argv.slice(2).map(Number);
process.exitCode = await onSeveralDesks(cutDeploys, { cuts, boards });

/**
 * Each round starts a deploy, cuts it, looks at the files, mends the harm and deploys whole. From
 * version 1, the deploy of 2 is cut and 3 follows; the next round cuts 1 and ends with 2.
 */
async function cutDeploys() {
  const box = await BoardBox.start({ disks: DISKS, oneLogin: true });
  const backend = await new BoardBackend().start();
  const counts = { cuts, failed: 0, faults: 0 };
  let version = 1;
  let { duration } = await deployWhole(backend, version);
  for (let round = 0; round < cuts; round += 1) {
    // The kinds of cut take turns: rounds 0 to 3 go through the four of them and round 4 starts
    // over, which makes 50 of each in 200 cuts.
    const [name, cut] = Object.entries(CUTS)[round % Object.keys(CUTS).length];
    const next = (version % VERSIONS.length) + 1;
    writeServiceProject(backend.project, next);
    // The `catch` is attached at once because a killed backend makes the request reject while this
    // function still sleeps. The empty answer then counts as a failed deploy.
    const deploy = backend.deploy().catch(() => ({}));
    // The last whole deploy sets the range, so the cuts spread over the time a deploy takes.
    await sleep(Math.random() * duration);
    const mend = await cut(box, backend);
    // A cut deploy may fail without that being a fault; faults are broken files and a next deploy
    // that does not succeed.
    if (!(await deploy).deployed) counts.failed += 1;
    // Has to come before the mending and the next deploy, which would write over what the cut left
    // behind.
    const broken = brokenFiles(box, [version, next]);
    await mend?.();

    version = (next % VERSIONS.length) + 1;
    const whole = await deployWhole(backend, version);
    duration = whole.duration;
    for (const fault of [...broken, ...whole.faults]) {
      counts.faults += 1;
      console.log(`after "${name}": ${fault}`);
    }
  }
  console.log(`${counts.cuts} cuts, ${counts.failed} of which made the deploy fail; ${counts.faults} faults`);
  await backend.kill();
  await box.dispose();
  return counts.faults > 0 ? 1 : 0;
}

async function deployWhole(backend, version) {
  writeServiceProject(backend.project, version);
  const started = Date.now();
  const answer = await backend.deploy();
  const duration = Date.now() - started;
  // The service's own answer shows that program, argument and configuration all belong to this
  // version, whatever the deploy reported.
  const runs = (await askService()) === `v${version} argument ${version} config${version}`;
  const reason = answer.stderr || answer.error || answer.note;
  return { duration, faults: answer.deployed && runs ? [] : [`the next deploy failed: ${reason}`] };
}

function brokenFiles(box, versions) {
  const tests = {
    '/tmp/brenvik/app': (content, version) => content.equals(readFileSync(sampleService(version))),
    '/etc/app/app.conf': (content, version) => String(content) === `config${version}\n`,
    '/var/lib/brenvik/registry.json': (content, version) =>
      JSON.parse(content).applications[0].args[1] === `argument ${version}`,
  };
  // A file passes if it matches either version as a whole. The files are judged one by one, so an
  // old program beside a new configuration is no fault here.
  return Object.entries(tests)
    .filter(([path, isOf]) => !versions.some((version) => isOf(readFileSync(box.path(path)), version)))
    .map(([path]) => `${path} is neither the old one nor the new`);
}

function pick(values) {
  return values[Math.floor(Math.random() * values.length)];
}
