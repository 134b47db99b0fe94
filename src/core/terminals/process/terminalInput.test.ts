/*
 * Checks that waiting input stays cheap to add to, and that a long text reaches its program whole.
 * The first test needs no terminal, the second runs a shell on one.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { WatchedTerminal } from '../../../../test/standins/watchedTerminal';
import { TerminalInput } from './terminalInput';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'input-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('input that nobody reads costs no more the more of it waits', () => {
  let isOpen = true;
  // Whatever is written there is refused, as by a full terminal.
  const input = new TerminalInput(-1, () => isOpen);
  const piece = 'x'.repeat(1000);
  const start = performance.now();
  // The first write is refused and starts the timer; the others just join the queue, as the loop
  // never lets the timer run.
  for (let count = 0; count < 5000; count++) input.write(piece);
  expect(performance.now() - start).toBeLessThan(5000);
  // Once closed, the input counts as taken, so the timer stops.
  isOpen = false;
});

// The terminal echoes every line, and stops taking more when nobody reads that.
test('a long text waits for its program to read it, and nothing else waits', async () => {
  const args = ['-c', 'echo ready; read first; cat > typed; echo done'];
  const terminal = new WatchedTerminal({ file: '/bin/sh', args, env: {}, cwd: folder });
  await terminal.until(/ready/);
  const text = Array.from({ length: 5000 }, (_, line) => `line ${line} of a 長 text\n`).join('');
  terminal.type(`first\n${text}`);
  // Ctrl+D ends cat's input, so it must stay behind the text.
  terminal.type('\x04');
  await terminal.until(/done/);
  expect(readFileSync(join(folder, 'typed'), 'utf8')).toBe(text);
  await terminal.ended();
});
