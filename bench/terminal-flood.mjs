// What floods of output cost the core process, with a terminal widget in a thread of its own for the window's:
//   node bench/terminal-flood.mjs [seconds of endless output]
import { EventEmitter, once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { build } from 'esbuild';
import { esbuildPageScripts } from '../scripts/pageScripts.mjs';

/**
 * Runs the terminal core in this process and makes every piece of the terminal flood wait until a
 * headless widget in a worker has processed it. Meanwhile single keys go to the terminal other,
 * and the time to their echo shows how busy this process is. Four trials follow one another on the
 * same two terminals: endless output, a large file and two files of costly sequences. Each returns
 * whether it kept its limits, and all have to do so for exit code 0.
 */
const seconds = Number(process.argv[2] ?? 30);
const MEGABYTE = 1024 * 1024;
const LIMITS = { memoryMB: 200, echoMs: 50, waitingMB: 4, ratio: 2 };

const { TestTerminals, TextStream } = await loadTerminals();
const widget = new Worker(
  `const { parentPort } = require('node:worker_threads');
   const { Terminal } = require('@xterm/headless');
   const terminal = new Terminal({ cols: 100, rows: 30, scrollback: 10000, allowProposedApi: true });
   parentPort.on('message', (text) => terminal.write(text, () => parentPort.postMessage(0)));`,
  { eval: true },
);
const takers = [];
// The worker answers its messages in the order they were posted, so the oldest waiting promise is
// the one to resolve.
widget.on('message', () => takers.shift()());
const show = (text) => {
  widget.postMessage(text);
  return new Promise((taken) => takers.push(taken));
};

const terminals = new TestTerminals();
const window = await terminals.open('kest-arm');
const arrivals = new EventEmitter();
const page = {
  async call(_name, [, id, text]) {
    // The call for flood ends only when the widget is done with the text, which is how the
    // widget's speed reaches the stream. Text of other is announced at once, so its echo times
    // leave the widget out.
    if (id === 'flood') await show(text);
    arrivals.emit(id, text);
  },
};
const load = { parts: 0 };
let stream;
// Replaced before the terminals are created, so that the flood stream can be kept and its waiting
// count read during the trials.
window.stream = (name, id) => {
  const opened = new TextStream(
    name,
    id,
    async () => page,
    load,
    () => page,
  );
  if (id === 'flood') stream = opened;
  return opened;
};
const { manager } = terminals;
for (const id of ['flood', 'other']) terminals.create(id);
await sleep(1000);

try {
  // The awaits in the array run one after the other, so the trials never share the flood terminal.
  // A failed limit does not stop the later ones.
  const good = [await endlessOutput(), await largeFile()];
  good.push(await dearSequences('scrolled lines', '\x1b[999S'.repeat(400_000)));
  good.push(await dearSequences('resets', '\x1bc'.repeat(600_000)));
  process.exitCode = good.every(Boolean) ? 0 : 1;
} finally {
  await terminals.close();
  await widget.terminate();
}

/** Memory and the other terminals while one never stops. */
async function endlessOutput() {
  // Taken before the flood starts, so only growth during this trial counts against the memory
  // limit.
  const before = process.memoryUsage().rss;
  const echoes = [];
  let memory = 0;
  let waiting = 0;
  manager.write('flood', 'yes\r');
  for (const end = performance.now() + seconds * 1000; performance.now() < end; await sleep(100)) {
    echoes.push(await echo(echoes.length));
    memory = Math.max(memory, process.memoryUsage().rss - before);
    waiting = Math.max(waiting, stream.waiting);
  }
  // This is Ctrl+C, which ends yes and frees the shell for the next trial.
  manager.write('flood', '\x03');
  console.log(`yes for ${seconds} s: ${mb(memory)} more memory, ${mb(waiting)} on the way at most`);
  return isQuick(echoes) && memory < LIMITS.memoryMB * MEGABYTE;
}

/** The other terminals beside a file of sequences that are short and take the emulator long. */
async function dearSequences(name, text) {
  const file = join(terminals.home, 'dear.txt');
  writeFileSync(file, text);
  const echoes = [];
  manager.write('flood', `clear; cat ${file}; echo the e""nd\r`);
  // The trial lasts its full time even if the file is through sooner. The 20 ms pause gives more
  // samples than the 100 ms of the endless output.
  for (const end = performance.now() + seconds * 1000; performance.now() < end; await sleep(20)) {
    echoes.push(await echo(echoes.length));
  }
  manager.write('flood', '\x03');
  console.log(`${name} for ${seconds} s`);
  return isQuick(echoes);
}

function isQuick(echoes) {
  // Sorting happens in place, so the last element is the slowest echo. For 5 echoes the index is 5
  // >> 1 = 2, the middle one.
  const median = echoes.sort((a, b) => a - b)[echoes.length >> 1];
  console.log(`  key to echo beside it: ${median.toFixed(1)} ms, at worst ${echoes.at(-1).toFixed(1)} ms`);
  return median < LIMITS.echoMs;
}

function echo(number) {
  return timed(async () => {
    // One digit is sent whatever the count: number 27 types 7. The first output of the terminal
    // after it is taken as its echo.
    manager.write('other', `${number % 10}`);
    await once(arrivals, 'other');
  });
}

/** How much longer a file takes through a terminal than straight into the widget. */
async function largeFile() {
  const line = `${'The quick brown fox jumps over the lazy dog. '.repeat(2).slice(0, 79)}\n`;
  const text = line.repeat((50 * MEGABYTE) / line.length);
  const file = join(terminals.home, 'large.txt');
  writeFileSync(file, text);

  const direct = await timed(async () => {
    // Carriage returns are added because a terminal turns line feeds into both characters on the
    // way, and both ways should carry the same text.
    const parts = text.replaceAll('\n', '\r\n').match(/[\s\S]{1,65536}/g);
    while (parts.length > 0) await Promise.all(parts.splice(0, 4).map(show));
  });
  let waiting = 0;
  const throughTerminal = await timed(async () => {
    manager.write('flood', `cat ${file}; echo the e""nd\r`);
    // Each arrival replaces text, and the waiting count is read between arrivals, so its peak is
    // followed throughout the file. The quotes in the command keep its own echo from ending the
    // loop.
    for (let text = ''; !text.includes('the end'); [text] = await once(arrivals, 'flood')) {
      waiting = Math.max(waiting, stream.waiting);
    }
  });
  const ratio = throughTerminal / direct;
  console.log(`50 MB of cat: ${ratio.toFixed(2)} times as long as straight into the widget`);
  console.log(`  ${mb(waiting)} on the way at most`);
  return ratio < LIMITS.ratio && waiting < LIMITS.waitingMB * MEGABYTE;
}

async function timed(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function loadTerminals() {
  const root = fileURLToPath(new URL('..', import.meta.url));
  const outfile = join(root, 'dist/bench/terminals.mjs');
  mkdirSync(join(root, 'dist/bench'), { recursive: true });
  const contents = `export * from './src/core/terminals/testing/testTerminals';
    export * from './src/core/desktop/pages/textStream';`;
  // Packages stay external, so the bundle is written inside the repository, where Node finds
  // node_modules in a folder above it.
  await build({
    stdin: { contents, resolveDir: root },
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    plugins: [esbuildPageScripts],
    logLevel: 'warning',
  });
  return import(outfile);
}

function mb(characters) {
  return `${(characters / MEGABYTE).toFixed(1)} MB`;
}
