/*
 * Compares the headless terminal with a real tmux: the same output goes into both, and their rows
 * of text must agree. Recorded sessions supply output up to a chosen moment, and a handwritten
 * text covers wide characters and scrolling. The tests share one folder and one tmux socket, and a
 * session has to end before the next can take its name.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { HeadlessTerminal } from './screen/headlessTerminal';
import { FIXTURES, readRecording } from './testing/recording';

const hasTmux = spawnSync('tmux', ['-V']).status === 0;
const folder = mkdtempSync(join(tmpdir(), 'pelm-tmux-'));
const socket = join(folder, 'socket');

function tmux(...args: string[]): string {
  // The socket in the test's folder and the empty configuration keep a user's own tmux server and
  // settings out.
  return execFileSync('tmux', ['-u', '-f', '/dev/null', '-S', socket, ...args], { encoding: 'utf8' });
}

afterAll(() => {
  spawnSync('tmux', ['-S', socket, 'kill-server']);
  rmSync(folder, { recursive: true });
});

/** A dialog taller than the screen, an answer while it scrolls, programs in the normal screen, an ended one. */
const MOMENTS = [
  ['claude-long-command-80', 6000],
  ['codex-long-answer-80', 6000],
  ['codex-inline', 12_500],
  ['pi-inline', 7000],
  ['pi-answer', 60_000],
] as const;

test.runIf(hasTmux).each(MOMENTS)('shows what tmux shows: %s at %i ms', async (name, until) => {
  const { cols, rows, events } = readRecording(join(FIXTURES, `${name}.cast.gz`));
  const chunks = events.flatMap((event) => (event.kind === 'output' && event.at < until ? [event.data] : []));
  await expectSameRows(chunks.join(''), cols, rows);
});

test.runIf(hasTmux)('shows what tmux shows: wide characters, tabs, wrapping, a scroll region', async () => {
  // Rows 2 to 4 become the scroll region, so the two line feeds from row 4 scroll only these.
  const text =
    '終端機\t漢字|\r\n換行換行換行換行換行\x1b[2;4r\x1b[4;1H一\r\n二\r\n三\x1b[2;3H\x1b[1P\x1b[5;1Hé café';
  await expectSameRows(text, 15, 6);
});

async function expectSameRows(output: string, cols: number, rows: number): Promise<void> {
  const terminal = new HeadlessTerminal(cols, rows);
  terminal.write(output, () => undefined);
  await terminal.flush();
  const file = join(folder, 'output');
  writeFileSync(file, output);
  // Raw mode leaves line feeds as they are, and the sleep keeps the pane open after cat has ended.
  const show = ['-d', '-x', String(cols), '-y', String(rows), `stty raw -echo; cat '${file}'; sleep 60`];
  // The status line goes first, as it would take a row from the pane.
  tmux('start-server', ';', 'set', '-g', 'status', 'off', ';', 'new-session', '-s', 'shown', ...show);
  const readTmux = () => {
    const lines = tmux('capture-pane', '-p', '-t', 'shown').split('\n');
    return Array.from({ length: rows }, (_, row) => (lines[row] ?? '').trimEnd());
  };
  await expect.poll(readTmux, { interval: 100 }).toEqual(terminal.readScreen());
  tmux('kill-session', '-t', 'shown');
  terminal.dispose();
}
