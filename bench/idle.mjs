// How much of a processor core does a window with quiet shells take? node bench/idle.mjs [seconds] [shells]
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from './application.mjs';
import { processorTimes } from './processorTimes.mjs';

/** Of one core, all processes together. */
const LIMIT_PERCENT = 3;
/** The start and what follows from it are over by then: half a minute later the pages still tidy their memory. */
const SETTLES_MS = 35_000;

ensureDisplay();
const seconds = Number(process.argv[2] ?? 30);
const shells = Number(process.argv[3] ?? 50);
const ids = Array.from({ length: shells }, (_, number) => `quiet-${number}`);
const { core, page, stop } = await startApplication(ids);
try {
  // Pages do more while somebody inspects them.
  await page.context().browser().close();
  await sleep(SETTLES_MS);
  const before = processorTimes(core.pid);
  await sleep(seconds * 1000);
  const shares = [...processorTimes(core.pid)]
    .map(([name, time]) => [name, (100 * (time - (before.get(name) ?? 0))) / seconds])
    .filter(([, share]) => share > 0);
  for (const [name, share] of shares) console.log(`${name.padEnd(24)} ${share.toFixed(1)} %`);
  const total = shares.reduce((sum, [, share]) => sum + share, 0);
  console.log(`together ${total.toFixed(1)} % of a core, at most ${LIMIT_PERCENT} % wanted`);
  process.exitCode = total > LIMIT_PERCENT ? 1 : 0;
} finally {
  await stop();
}
