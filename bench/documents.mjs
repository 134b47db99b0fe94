// The document library under strain: 1,000 documents, a tool that hangs, and runs that are killed at their work.
//   node bench/documents.mjs          the times
//   node bench/documents.mjs 1000     so many kills
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, readFileSync, rmSync, watch, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from '../scripts/build.mjs';

/**
 * Strains the document library through its command line tool and through the backend. Without a
 * count of kills it times a library of 1,000 documents and then a backend whose tool never
 * answers; with one, it runs eight writers and readers at once and kills some of them. The trials
 * share a temporary root, but each has a data folder of its own. The `start` helper runs the
 * checkout's tool, so the copy under the root can be replaced without harm to it.
 */
const KILLS = Number(process.argv[2] ?? 0);
const source = fileURLToPath(new URL('..', import.meta.url));

await build();
const root = mkdtempSync(join(tmpdir(), 'bench-'));
const tool = join(root, 'out/cli/kestcli');
/**
 * This is the child's whole environment: nothing else of the caller's settings reaches it.
 */
const environment = (data) => ({
  PATH: process.env.PATH,
  KEST_REPO_ROOT: root,
  KEST_DATA_DIR: join(root, data),
});
try {
  for (const folder of ['out', 'docs/library'])
    cpSync(join(source, folder), join(root, folder), { recursive: true });
  console.log(`load ${loadavg()[0].toFixed(1)}`);
  for (const trial of KILLS > 0 ? [killedRuns] : [manyDocuments, hangingTool]) await trial();
} finally {
  rmSync(root, { recursive: true, force: true });
}

function start(data, words, input) {
  const child = spawn(process.execPath, [join(source, 'out/cli/kestcli'), 'doc', ...words], {
    env: environment(data),
  });
  // A killed child breaks the pipe, and without a listener that error would end the benchmark.
  // Without input, stdin is simply closed.
  child.stdin.on('error', () => {}).end(input && JSON.stringify(input));
  const ended = Promise.all([text(child.stdout), once(child, 'close')]);
  // A run ended by a signal answers undefined, as its output may stop in the middle of the JSON.
  return { child, answer: ended.then(([output, [, signal]]) => (signal ? undefined : JSON.parse(output))) };
}

async function manyDocuments() {
  const { manifest } = await start('many', ['manifest', 'common.deploy-manifest']).answer;
  for (let number = 0; number < 1000; number += 1) {
    const copy = { ...manifest, doc_id: `copy.${number}`, install_path: `.agents/docs/common/${number}.md` };
    writeFileSync(
      join(root, `many/doc-library/manifests/${copy.doc_id}.json`),
      JSON.stringify(copy, null, 2),
    );
  }
  // The cost of starting the process alone, to be taken off the next figure.
  await report('the tool, doing nothing', () => start('many', ['guide']).answer);
  await report('index-map over 1,000 documents', () => start('many', ['index-map']).answer);
  await withBackend('many', (get) => report('GET /api/projects with them', () => get('projects')));
}

async function hangingTool() {
  await start('hanging', ['list']).answer;
  // The replacement leaves its pid beside itself and never ends, so that isAlive can tell later
  // whether it was stopped.
  writeFileSync(
    tool,
    `require('fs').writeFileSync(__filename + '.pid', String(process.pid)); setInterval(() => {}, 1000)`,
  );
  await withBackend('hanging', async (get) => {
    await get('projects');
    await wait(1000);
    const began = performance.now();
    // Not awaited yet: the request has to hang while the other one is timed. The clock runs
    // through the 21 pauses in report, so the figure printed is about 2.1 s or more.
    const listed = get('doc-library/resources');
    await report('GET /api/projects while the tool hangs', () => get('projects'));
    const { error_code } = await listed;
    const seconds = ((performance.now() - began) / 1000).toFixed(1);
    console.log(
      `${error_code} after ${seconds} s; the tool ${isAlive(readFileSync(`${tool}.pid`)) ? 'RUNS ON' : 'is gone'}`,
    );
  });
}

/** Writers are killed within moments of claiming the library, while others read. */
async function killedRuns() {
  // Each text has 9 + 20,000 * 7 = 140,009 bytes, well over the chunk threshold of 60,000. The
  // letters differ, so a mixture of two texts equals none of them.
  const texts = ['a', 'b', 'c'].map((letter) => `# Manual\n${`${letter} line\n`.repeat(20_000)}`);
  const anyOf = (list) => list[Math.floor(Math.random() * list.length)];
  const running = new Map();
  const faults = [];
  let kills = 0;
  await start('killed', ['list']).answer;
  const watcher = watch(join(root, 'killed/doc-library/locks'), (_, pid) => {
    const child = running.get(pid);
    // A lock can raise several events; once its pid is removed, the later ones find no child and
    // no second kill is planned.
    running.delete(pid);
    if (child) setTimeout(() => child.kill('SIGKILL'), Math.random() * 12);
  });
  const work = async () => {
    while (kills < KILLS) {
      const id = anyOf(['x', 'y', 'z']);
      const request = {
        markdown: anyOf(texts),
        metadata: { doc_id: id },
        overwrite: true,
        chunk_threshold_bytes: 60_000,
      };
      const importing = [['import', '--stdin'], request];
      const { child, answer } = start(
        'killed',
        ...anyOf([importing, importing, importing, [['remove', id]], [['read', id]]]),
      );
      running.set(String(child.pid), child);
      // A killed run has no answer and counts as ok, since the new count is at least 1. Other runs
      // may fail only with not_found, and content must be one of the texts whole.
      const { ok, error_code, content } = (await answer) ?? { ok: ++kills };
      if (ok ? content && !texts.includes(content) : error_code !== 'not_found')
        faults.push(error_code ?? 'torn text');
    }
  };
  // The eight loops share the count and check it only between runs, so up to seven kills more than
  // asked can happen.
  await Promise.all(Array.from({ length: 8 }, work));
  watcher.close();
  const { checked, problems } = await start('killed', ['validate']).answer;
  console.log(
    `${kills} kills, ${faults.length} wrong answers, ${problems.length} of ${checked} documents damaged`,
  );
  if (faults.length + problems.length > 0) process.exitCode = 1;
}

async function withBackend(data, work) {
  const program = join(source, 'dist/backend/setup_project.js');
  const backend = spawn(process.execPath, [program, '--serve', '--parent-watchdog', '--port', '0'], {
    env: environment(data),
  });
  try {
    const [address] = String(await once(backend.stdout, 'data')).match(/http\S+/);
    await work(async (path) => (await fetch(`${address}api/${path}`)).json());
  } finally {
    // No signal is sent: closing stdin is all that tells the backend to stop.
    backend.stdin.end();
  }
}

async function report(name, action) {
  const times = [];
  for (let round = 0; round < 21; round += 1) {
    const began = performance.now();
    await action();
    times.push(Math.round(performance.now() - began));
    await wait(100);
  }
  times.sort((a, b) => a - b);
  // Of 21 sorted times, index 10 is the middle one.
  console.log(`${name}: median ${times[10]} ms, least ${times[0]}, most ${times[20]}`);
}

function isAlive(pid) {
  try {
    // Signal 0 delivers nothing and only asks whether the process exists; it throws if there is
    // none.
    return process.kill(Number(pid), 0);
  } catch {
    return false;
  }
}
