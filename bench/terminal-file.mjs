// How much longer does a large file take through a terminal of the window than its text straight into a widget in
// the same page? node bench/terminal-file.mjs [megabytes]
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { ensureDisplay, startApplication } from './application.mjs';

/**
 * Times the same lines on two ways in one page: written directly into a widget bundled for this
 * purpose, and printed by cat in the terminal named file. Each of five rounds yields one ratio of
 * the two times, and their median decides the exit code. The large file and the bundled widget
 * have to be in place before the first round.
 */
const LIMIT = 2;
const megabytes = Number(process.argv[2] ?? 50);
const line = 'The quick brown fox jumps over the lazy dog. '.repeat(2).slice(0, 79);
/**
 * A line is 79 characters and a line feed, so 50 megabytes are 52,428,800 / 80 = 655,360 lines.
 */
const lines = Math.floor((megabytes * 1024 * 1024) / (line.length + 1));

ensureDisplay();
const { page, folder, stop } = await startApplication(['file']);
try {
  writeFileSync(join(folder, 'large'), `${line}\n`.repeat(lines));
  await page.evaluate(await bundleWidget());
  const ratios = [];
  for (let round = 0; round < 5; round += 1) {
    const straight = await page.evaluate(writeStraight, { line, lines });
    ratios.push((await page.evaluate(showFile)) / straight);
  }
  // Index 2 of five sorted ratios is the median, so a single slow round does not decide the
  // result.
  const ratio = ratios.sort((a, b) => a - b)[2];
  console.log(`${megabytes} MB of cat: ${ratio.toFixed(2)} times as long as straight into the widget`);
  process.exitCode = ratio < LIMIT ? 0 : 1;
} finally {
  await stop();
}

async function bundleWidget() {
  const resolveDir = fileURLToPath(new URL('.', import.meta.url));
  // Code passed as stdin has no folder of its own; resolveDir tells esbuild where to start looking
  // for the package.
  const stdin = { contents: "export { Terminal } from '@xterm/xterm'", resolveDir };
  const { outputFiles } = await build({
    stdin,
    bundle: true,
    format: 'iife',
    globalName: 'widget',
    write: false,
  });
  return `${outputFiles[0].text};globalThis.widget = widget`;
}

/** Into a widget that covers the window's own. */
async function writeStraight({ line, lines }) {
  const { width, height } = document.querySelector('.pane-viewport').getBoundingClientRect();
  const host = document.createElement('div');
  host.style = 'position: fixed; inset: 0; z-index: 99';
  document.body.append(host);
  const [cols, rows] = [Math.floor(width / 9), Math.floor(height / 17)];
  const terminal = new globalThis.widget.Terminal({ cols, rows, scrollback: 10_000 });
  terminal.open(host);
  const parts = `${line}\r\n`.repeat(lines).match(/[\s\S]{1,65536}/g);
  const start = performance.now();
  while (parts.length > 0) {
    // Four parts of up to 65,536 characters are under way at a time, and the next four wait for
    // their callbacks, which keeps the widget's queue short.
    await Promise.all(parts.splice(0, 4).map((part) => new Promise((shown) => terminal.write(part, shown))));
  }
  const time = performance.now() - start;
  terminal.dispose();
  host.remove();
  return time;
}

function showFile() {
  const start = performance.now();
  let last = '';
  return new Promise((resolve) => {
    const stop = codingArea.onPtyData(({ data }) => {
      const text = last + data;
      // The end of the previous piece is kept so that a marker split between two pieces is still
      // found.
      last = text.slice(-50);
      if (!text.includes('the end')) return;
      stop();
      resolve(performance.now() - start);
    });
    // The shell echoes the command as typed, with the quotes inside the word, so only the output
    // of echo contains the marker.
    codingArea.writePty('file', 'cat large; echo the e""nd\r');
  });
}
