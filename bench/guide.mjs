// From a key to its letter in a pane while twelve other terminals print: with the guide's chat and ring, and without.
//   node bench/guide.mjs
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, startApplication } from './application.mjs';
import { bundle } from './autopilot/sources.mjs';

/**
 * Starts the application with one terminal to type in and twelve that print, next to a local model
 * server that answers the guide. Each round times the same keys first without the guide, then with
 * its chat and ring open, and closes both again. A listener installed once in the page sets a
 * promise for each key, and type() collects what it settles to. The two medians decide the exit
 * code.
 */
const WANTED_MS = { median: 50, more: 2 };
/** The two states take turns, so that both meet the same load of the machine. */
const ROUNDS = 8;
/**
 * An even number, so that the pairs of x and Backspace leave the line empty when type() ends.
 */
const KEYS = 60;
const PRINTERS = Array.from({ length: 12 }, (_, index) => `printer-${index}`);
const PRINT = `python3 -c "import itertools, time; [(print(n, 'Compiling one more part of it'), time.sleep(0.05)) for n in itertools.count()]"\r`;

ensureDisplay();
const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
/**
 * Without the check for tool results the model would ask for the highlight again instead of
 * finishing its answer.
 */
const server = await ModelServer.start(({ toolResults }) =>
  toolResults.length > 0
    ? 'There.'
    : callTool('highlight_component', { component_id: 'terminals.layout-switcher' }),
);
const { page, stop } = await startApplication(['typed', ...PRINTERS], {
  prepare: (tools) => server.serveAllTiers(join(tools, '..', '..')),
});
try {
  await sleep(3000);
  for (const id of PRINTERS) await page.evaluate(([id, line]) => codingArea.writePty(id, line), [id, PRINT]);
  await page.evaluate(timeLetters);
  const times = { without: [], with: [] };
  for (let round = 0; round < ROUNDS; round++) {
    times.without.push(...(await type()));
    await page.getByTestId('topbar-guides-btn').click();
    await page.getByTestId('guide-chat-input').fill('Where are the layouts?');
    await page.getByTestId('guide-chat-input').press('Enter');
    await page.getByTestId('guide-chat-done-next').waitFor();
    times.with.push(...(await type()));
    await page.getByTestId('pi-live-highlight-dismiss').click();
    await page.getByTestId('guide-chat-close').click();
  }
  // The echo of the typed keys puts the typed terminal into the set too, hence one less.
  const printed = await page.evaluate(() => globalThis.printing.size - 1);
  const [plain, guided] = [median(times.without), median(times.with)];
  console.log(
    `${printed} terminals printing, ${ROUNDS * KEYS} keys each way; load ${loadavg()[0].toFixed(1)}`,
  );
  console.log(`median without the guide ${plain.toFixed(1)} ms, with chat and ring ${guided.toFixed(1)} ms`);
  console.log(`wanted: under ${WANTED_MS.median} ms, and at most ${WANTED_MS.more} ms more`);
  process.exitCode = guided < WANTED_MS.median && guided - plain <= WANTED_MS.more ? 0 : 1;
} finally {
  await stop();
  await server.close();
}

async function type() {
  await page.locator('.terminal-sheet [data-session-id="typed"] .xterm-screen').click();
  await page.keyboard.press('Control+u');
  await sleep(1600);
  const times = [];
  for (let key = 0; key < KEYS; key++) {
    await sleep(20 + Math.random() * 40);
    await page.keyboard.press(key % 2 ? 'Backspace' : 'x');
    // evaluate waits for the promise, so the next key is not pressed before this one shows.
    times.push(await page.evaluate(() => globalThis.letter));
  }
  return times;
}

/** Runs in the page: `letter` settles when the pane's text shows the last key. */
function timeLetters() {
  const rows = document.querySelector('.terminal-sheet [data-session-id="typed"] .xterm-rows');
  globalThis.printing = new Set();
  codingArea.onPtyData(({ sessionId }) => printing.add(sessionId));
  // The event's timeStamp and performance.now() share one origin, so the wait before this handler
  // ran counts too.
  const time = ({ key, timeStamp }) => {
    globalThis.letter = new Promise((resolve) => {
      const changes = new MutationObserver(() => {
        // After x the text must hold the prompt with x, after Backspace it must not; other changes
        // are passed over.
        if (rows.textContent.includes('$ x') !== (key === 'x')) return;
        changes.disconnect();
        resolve(performance.now() - timeStamp);
      });
      changes.observe(rows, { childList: true, subtree: true, characterData: true });
    });
  };
  // Capturing on the window comes before the terminal's own handlers, so the observer watches
  // before the letter can appear.
  addEventListener('keydown', time, true);
}

function median(times) {
  return times.sort((a, b) => a - b)[times.length >> 1];
}
