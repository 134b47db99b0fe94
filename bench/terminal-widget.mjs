// How long does a key take to show in one terminal while twelve others print as fast as they can? Three of them
// stand beside it: node bench/terminal-widget.mjs [keys]
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from './application.mjs';

/**
 * Measures typing in the terminal quiet twice, first with the others idle and then while they
 * print a file in endless loops. The idle round has to come first, because nothing ends the loops
 * before the application stops. Listeners inside the page collect the times, and report reduces
 * them to three figures and returns the median. Both medians have to stay below the limit.
 */
const LIMIT_MS = 50;
const BUSY = 12;

ensureDisplay();
const others = Array.from({ length: BUSY }, (_, number) => `busy-${number}`);
const { page, folder, stop } = await startApplication(['quiet', ...others]);
try {
  writeOutput();
  await sleep(3000);
  const idle = report('alone', await typeKeys(page));
  await page.evaluate(startOutput, { busy: BUSY, command: 'while :; do cat lines; done\r' });
  const busy = report(`beside ${BUSY} busy terminals`, await typeKeys(page));
  process.exitCode = Math.max(idle, busy) < LIMIT_MS ? 0 : 1;
} finally {
  await stop();
}

function writeOutput() {
  const line = (number) =>
    `\x1b[3${number % 8}m${number}\x1b[0m crates/gateway/src/bridge.rs: ${'text '.repeat(9)}`;
  writeFileSync(join(folder, 'lines'), Array.from({ length: 5000 }, (_, number) => line(number)).join('\n'));
}

/** A shell that is still starting forgets what was typed, so each is told until it prints. */
async function startOutput({ busy, command }) {
  const silent = new Set(Array.from({ length: busy }, (_, number) => `busy-${number}`));
  const stop = codingArea.onPtyData(({ sessionId, data }) => {
    // The typed command does not contain this name, so its echo is not mistaken for output of the
    // file.
    if (data.includes('bridge.rs')) silent.delete(sessionId);
  });
  while (silent.size > 0) {
    // Only terminals still silent are told again after three seconds; the others are already in
    // their loop.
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
    // Listening in the capture phase notes the old text before the terminal handles the key.
    addEventListener('keydown', globalThis.watchKey, true);
    globalThis.watcher = new MutationObserver(() => {
      // Changes that leave the text the same are passed over, and clearing pressed lets each key
      // count once.
      if (!pressed || rows.textContent === pressed.text) return;
      globalThis.times.push(performance.now() - pressed.at);
      pressed = undefined;
    });
    globalThis.watcher.observe(rows, { subtree: true, childList: true, characterData: true });
  });
  const keys = Number(process.argv[2] ?? 60);
  for (let key = 0; key < keys; key += 1) {
    await page.keyboard.press('abcdefghij'[key % 10]);
    // Pauses vary between 60 and 150 ms, so that keys do not fall into step with the drawing.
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
  // With 60 times the shares pick indexes 30, 54 and 59, the last one capped from 60. Without any
  // times the result is Infinity, which fails the limit.
  const at = (share) => sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? Infinity;
  const figures = [0.5, 0.9, 1].map((share) => `${at(share).toFixed(0)} ms`);
  console.log(`${what}: median ${figures[0]}, nine of ten within ${figures[1]}, slowest ${figures[2]}`);
  return at(0.5);
}
