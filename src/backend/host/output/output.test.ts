/*
 * Checks how a program's output is read and kept: which local address counts, whether tests have
 * run, which lines are frames, and how logs are cleaned and cut. The first four tests hand text
 * straight to the functions, while the last two work on real files in a project tree. WholeLines
 * and appendBoundedLog are tested as a pair, since redaction sees only one piece at a time.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { _strip_ansi_and_redact } from '../../debug/cleanOutput';
import { _read_bounded_file_tail } from '../../debug/runtime/logTail';
import { projectTree } from '../../paths/projectTree.fixture';
import { extractHostStackFrames, extractLocalUrlFromLog, type ToldAddress } from './findInOutput';
import { appendBoundedLog, MAX_TARGET_LOG_BYTES } from './logFiles';
import { missingTests } from './testCounts';
import { WholeLines } from './wholeLines';

// Rank decides before order: the later `/json/` address loses to port 5173, and the API at 3000
// loses to the page labelled `Local`. At equal rank the last one wins, as 3001 does. A lowercase
// `local` makes no page.
test.each([
  ['(http://localhost:80) then https://[::1]:8443/a?b"', 'https://[::1]:8443/a?b'],
  ['http://localhost:5173/ http://127.0.0.1:9222/json/list', 'http://localhost:5173/'],
  ['http://127.0.0.1:9222/json/list', 'http://127.0.0.1:9222/json/list'],
  ['http://localhost/ http://example.com:80', null],
  [
    '\x1b[32m➜\x1b[39m  \x1b[1mLocal\x1b[22m:   http://localhost:\x1b[1m5173\x1b[22m/a/\nAPI at http://localhost:3000',
    'http://localhost:5173/a/',
  ],
  ['Local: http://localhost:3000\nLocal URL: http://localhost:3001', 'http://localhost:3001'],
  ['Listening on http://[::]:3000 as http://192.168.0.7:3000', 'http://localhost:3000'],
  ['Local: http://localhost:5173/ Network: http://0.0.0.0:5173/', 'http://localhost:5173/'],
  ['Serving HTTP on 0.0.0.0 port 8000 (http://0.0.0.0:8000/) ...', 'http://localhost:8000/'],
  ['the local http://localhost:3000, then http://localhost:3001', 'http://localhost:3001'],
])('the address in %s', (log, url) => {
  expect(extractLocalUrlFromLog(log)).toBe(url);
});

// With rank `any` on both sides, the same port means a mere request, so `/about` changes nothing,
// while port 3001 replaces the known address. A `Local` label outranks it even at the same port.
test.each([
  ['GET /a.css (from http://127.0.0.1:3000/about)', 'http://localhost:3000'],
  ['Port 3000 is in use. Listening on http://localhost:3001', 'http://localhost:3001'],
  ['Local: http://localhost:3000/app/', 'http://localhost:3000/app/'],
])('a server at port 3000 that goes on with %s is at %s', (output, url) => {
  const known: ToldAddress = { url: 'http://localhost:3000', rank: 'any' };
  expect(extractLocalUrlFromLog(output, known)).toBe(url);
});

// A run with tests outweighs empty ones, whichever comes first. Output without a recognised run,
// such as `all is well`, counts as run, so that an unknown tool raises no false alarm.
test.each([
  ['Ran 0 tests in 0.000s\n\nOK', false],
  ['Ran 0 tests in 0.000s\n\nOK\nRan 1 test in 0.000s\n\nOK', true],
  ['running 0 tests\n\ntest result: ok. 0 passed; 0 failed', false],
  ['running 2 tests\ntest result: ok. 2 passed\nrunning 0 tests', true],
  ['?   \ta\t[no test files]\nok  \ta/b\t0.020s [no tests to run]', false],
  ['?   \ta\t[no test files]\nok  \ta/b\t0.020s', true],
  ['\n  0 passing (1ms)\n', false],
  ['Tests  5 passed (5)\nrunning 0 tests', true],
  ['all is well', true],
])('whether tests have run is told by %j', (output, hasRun) => {
  expect(missingTests(output) === '').toBe(hasRun);
});

test('lines that tell a place in the sources are frames', () => {
  const frames = [
    "thread 'main' panicked at a.rs:1",
    'File "a.py", line 1',
    'a.ts: error TS23: no',
    '--> a.rs:1:2',
  ];
  expect(extractHostStackFrames(`that is all\r\n  ${frames.join('\r\n  ')}`)).toEqual(frames);
  expect(extractHostStackFrames('  at main\n'.repeat(25))).toHaveLength(24);
});

test('a log hides a secret that came in two chunks, and keeps its end when it is full', () => {
  const log = join(projectTree({}), 'build.log');
  const lines = new WholeLines((text) => appendBoundedLog(log, text));
  // The first three chunks are held back, the third because its `\r` may be half of a line's end.
  // The fourth releases the whole secret in one piece, and `next` waits for `end()`.
  for (const chunk of ['  API_TO', 'KEN=ab', 'c\r', '\nnext']) lines.add(chunk);
  lines.end();
  expect(readFileSync(log, 'utf8')).toBe('  API_TOKEN=[REDACTED]\nnext');
  // This piece alone exceeds the limit. Of the kept 131072 bytes, `end` takes 3, which leaves
  // 131069; the notice comes on top.
  appendBoundedLog(log, `${'x'.repeat(MAX_TARGET_LOG_BYTES)}end`);
  expect(readFileSync(log, 'utf8')).toBe(
    `[... log truncated to latest 131072 bytes ...]\n${'x'.repeat(131_069)}end`,
  );
});

// A reader that starts near the end may land inside a wide character, or inside a secret whose
// `token=` lies further back.
test.each([
  ['plain lines', 'a line token=abc\n'.repeat(2000)],
  ['wide characters', '編譯中，請稍候\n'.repeat(2000)],
  ['one long secret', `token=${'s'.repeat(9000)} end`],
])('the tail of a log of %s is the end of all of it', async (_, text) => {
  const log = join(projectTree({ log: text }), 'log');
  expect(await _read_bounded_file_tail(log, 2048)).toBe(_strip_ansi_and_redact(text, 2048));
});
