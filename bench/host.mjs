// What the host runner promises under load, on Linux:
//   node bench/host.mjs flood   1 GB through the log pump, and the status of 20 targets with full logs meanwhile
//   node bench/host.mjs saving  a program that saves once when it is asked to end: 100 stops, restarts and quits
//   node bench/host.mjs ends    20 programs, some deaf, at every end of the backend
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from '../scripts/build.mjs';

/**
 * Runs one of three trials against a backend started as a child process and spoken to over HTTP.
 * declare() writes the targets into a shared temporary folder, serve() starts the backend on it
 * and returns the calls, and the trial starts the targets, brings them to an end and prints what
 * it found. The targets must be declared before they are started. Their programs print ready, and
 * start() waits for that word at the end of the log.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
const LINE = 'a line of output, as long as those of a talkative server usually are: 0123456789 0123456789';
/**
 * Writes whole in three parts 20 ms apart, so a program killed early leaves wh or whol. The
 * handler serves once: a second SIGTERM meanwhile would end the process in the middle of its
 * saving.
 */
const SAVER = `
process.once('SIGTERM', async () => {
  const file = require('fs').openSync(process.argv[2], 'w');
  for (const part of ['wh', 'ol', 'e']) { require('fs').writeSync(file, part); await new Promise((go) => setTimeout(go, 20)); }
  process.exit();
});
console.log('ready');
setInterval(() => {}, 1000);`;

await build();
try {
  await { flood, saving, ends }[process.argv[2] ?? 'flood']();
  console.log(`load of the machine: ${loadavg()[0].toFixed(1)}`);
} finally {
  rmSync(folder, { recursive: true, force: true });
}

async function flood() {
  const ids = declare(
    20,
    (id) => `yes '${LINE}' | head -c ${id === 't0' ? 1e9 : 255_000}; echo ready; sleep 600`,
  );
  const backend = await serve();
  await Promise.all(ids.slice(1).map((id) => backend.start(id)));
  const began = performance.now();
  // Posted directly, because start() would return only when the whole gigabyte is through.
  const { pid } = await backend.post('host/start', { target_id: 't0' });
  const times = [];
  for (let isOver = false; !isOver; await wait(20)) {
    const asked = performance.now();
    const { targets } = await backend.get('targets/status');
    times.push(performance.now() - asked);
    isOver = targets[0].runtime.run_log_tail.endsWith('ready');
  }
  // The program's parent is the pump, and the command still sleeps after its last word, so both
  // can be read. VmHWM is in kB: 65,536 shifted by 10 gives 64 MB.
  const pump = statusOf(pid, 'PPid');
  console.log(`1 GB: ${seconds(began)} s, the pump had at most ${statusOf(pump, 'VmHWM') >> 10} MB`);
  times.sort((one, other) => one - other);
  console.log(
    `status: median ${times[times.length >> 1].toFixed(0)} ms, longest ${times.at(-1).toFixed(0)} ms`,
  );
  await backend.end(({ child }) => child.stdin.end());
}

async function saving() {
  writeFileSync(join(folder, 'saver.cjs'), SAVER);
  const ids = declare(10, (id) => `node saver.cjs ${id}.saved`);
  const ways = {
    stops: (backend) => Promise.all(ids.map((target_id) => backend.post('host/stop', { target_id }))),
    restarts: (backend) => Promise.all(ids.map((target_id) => backend.post('host/restart', { target_id }))),
    // Stands last, so no backend is left running after the loop.
    quits: (backend) => backend.end(({ post }) => post('shutdown')),
  };
  let backend;
  for (const [name, end] of Object.entries(ways)) {
    let whole = 0;
    for (let round = 0; round < 10; round += 1) {
      // A running backend has null as exit code and is kept. At first there is none, and after a
      // quit the code is set; both times a new one is started.
      if (backend?.child.exitCode !== null) backend = await serve();
      await Promise.all(ids.map((id) => backend.start(id)));
      // Emptied after the programs are ready, so that an earlier round's whole cannot count again.
      for (const id of ids) writeFileSync(join(folder, `${id}.saved`), '');
      await end(backend);
      whole += ids.filter((id) => readFileSync(join(folder, `${id}.saved`), 'utf8') === 'whole').length;
    }
    console.log(`${name}: whole after ${whole} of 100`);
  }
}

async function ends() {
  const talk = `echo ready; while sleep 0.2; do yes '${LINE}' | head -c 100000; echo ready; done`;
  // Of t0 to t19 those ending in 0 or 5, four in all, ignore SIGTERM.
  const ids = declare(20, (id) => `env true; ${/[05]$/.test(id) ? "trap '' TERM; " : ''}${talk}`);
  const ways = {
    SIGTERM: ({ child }) => child.kill('SIGTERM'),
    SIGINT: ({ child }) => child.kill('SIGINT'),
    'the end of its input': ({ child }) => child.stdin.end(),
    'a request': ({ post }) => post('shutdown'),
    SIGKILL: ({ child }) => child.kill('SIGKILL'),
  };
  for (const [name, end] of Object.entries(ways)) {
    const backend = await serve();
    const pids = await Promise.all(ids.map((id) => backend.start(id)));
    const began = performance.now();
    await backend.end(end);
    const took = seconds(began);
    // A backend killed by SIGKILL can end nothing itself, so its programs get three more seconds
    // before the count; the printed time leaves them out.
    await wait(name === 'SIGKILL' ? 3000 : 0);
    const left = pids.filter(runs);
    const sizes = ids.map((id) => statSync(join(folder, '.agents/runtime/targets', id, 'app-run.log')).size);
    console.log(`${name}: ${took} s, ${left.length} left, the largest log has ${Math.max(...sizes)} bytes`);
    // A negative number addresses the process group with that id, here the parent's, rather than a
    // single process.
    for (const pid of left) process.kill(-statusOf(pid, 'PPid'), 'SIGKILL');
  }
}

function declare(count, commandOf) {
  const ids = Array.from({ length: count }, (_, number) => `t${number}`);
  const targets = ids.map((id) => ({ id, project_type: 'desktop-app', lang: 'c', run_cmd: commandOf(id) }));
  writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify({ targets }));
  return ids;
}

async function serve() {
  const program = [
    join(root, 'dist/backend/setup_project.js'),
    '--serve',
    '--parent-watchdog',
    '--port',
    '0',
  ];
  const env = { ...process.env, KEST_REPO_ROOT: root, KEST_DATA_DIR: folder, KEST_SHUTDOWN_TOKEN: 'end' };
  const child = spawn(process.execPath, program, { env, stdio: ['pipe', 'pipe', 'inherit'] });
  // Port 0 lets the system choose, so the address is read from the first output, which must
  // contain it.
  const [address] = String(await once(child.stdout, 'data')).match(/http\S+/);
  const ask = async (route, options) => (await fetch(`${address}api/${route}`, options)).json();
  const get = (route, query) => ask(`${route}?${new URLSearchParams({ project_dir: folder, ...query })}`);
  const post = (route, values) => {
    const body = JSON.stringify({ project_dir: folder, ...values });
    return ask(route, { method: 'POST', headers: { 'X-Kest-Shutdown-Token': 'end' }, body });
  };
  const start = async (target_id) => {
    const { pid } = await post('host/start', { target_id });
    while (!(await get('host/state', { target_id })).log_tail.endsWith('ready')) await wait(20);
    return (await get('host/state', { target_id })).pid ?? pid;
  };
  // The exit is listened for before how() runs, so a quick end is not missed.
  return { child, get, post, start, end: (how) => Promise.all([once(child, 'exit'), how({ child, post })]) };
}

function statusOf(pid, name) {
  return Number(new RegExp(`${name}:\\s+(\\d+)`).exec(readFileSync(`/proc/${pid}/status`, 'utf8'))[1]);
}

/**
 * A zombie has ended but keeps its entry until its parent collects it, so it counts as not
 * running; a missing entry throws and counts the same.
 */
function runs(pid) {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'));
  } catch {
    return false;
  }
}

function seconds(since) {
  return ((performance.now() - since) / 1000).toFixed(1);
}
