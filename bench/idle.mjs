// How much of a processor core does a window with one quiet shell take? node bench/idle.mjs [seconds]
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from './application.mjs';

/** Of one core, all processes together. */
const LIMIT_PERCENT = 8;
/** The start and what follows from it are over by then. */
const SETTLES_MS = 15_000;
const TICKS_PER_SECOND = 100;

ensureDisplay();
const seconds = Number(process.argv[2] ?? 30);
const { core, page, stop } = await startApplication(['quiet']);
try {
  const inspector = await page.context().browser().newBrowserCDPSession();
  await sleep(SETTLES_MS);
  const before = await processorTimes(inspector);
  await sleep(seconds * 1000);
  const after = await processorTimes(inspector);
  const shares = [...after].map(([name, time]) => [name, (100 * (time - (before.get(name) ?? 0))) / seconds]);
  for (const [name, share] of shares) console.log(`${name.padEnd(24)} ${share.toFixed(1)} %`);
  const total = shares.reduce((sum, [, share]) => sum + share, 0);
  console.log(`together ${total.toFixed(1)} % of a core, at most ${LIMIT_PERCENT} % wanted`);
  process.exitCode = total > LIMIT_PERCENT ? 1 : 0;
} finally {
  await stop();
}

/** Seconds that each process has worked so far. */
async function processorTimes(inspector) {
  const { processInfo } = await inspector.send('SystemInfo.getProcessInfo');
  const browser = processInfo.map(({ id, type, cpuTime }) => [`browser: ${type} ${id}`, cpuTime]);
  return new Map([...browser, ...nodeTimes()]);
}

/** The core and what it has started, the browser left out. */
function nodeTimes() {
  const rows = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => readRow(pid));
  const family = new Set([core.pid]);
  for (const { pid, parent } of rows.toSorted((a, b) => a.pid - b.pid))
    if (family.has(parent)) family.add(pid);
  return rows
    .filter(({ pid, name }) => family.has(pid) && !/chrom/.test(name))
    .map(({ pid, name, time }) => [`${name} ${pid}`, time]);
}

function readRow(pid) {
  try {
    const [, name, rest] = /\((.*)\) (.*)/s.exec(readFileSync(`/proc/${pid}/stat`, 'utf8')) ?? [];
    const fields = rest.split(' ');
    const time = (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND;
    return [{ pid: Number(pid), parent: Number(fields[1]), name, time }];
  } catch {
    return [];
  }
}
