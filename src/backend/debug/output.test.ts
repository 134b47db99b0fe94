/*
 * Checks how a command's output and ending are made presentable: texts are cleaned of colours and
 * secrets, exit codes get signal names, and the reason for a failure is picked from the two output
 * streams. The tables for the reason cover three outcomes: the standard output is used instead,
 * the standard error is used without the remarks of script runners, or it is returned unchanged.
 */
import { expect, test } from 'vitest';
import { _strip_ansi_and_redact } from './cleanOutput';
import { _describe_exit_signal, exitCodeFromSpawn } from './exitCodes';
import { reasonIn } from './failureReason';

// The value goes while its name, quotes and the text after it stay, also inside JSON that is
// itself quoted. Colour codes must go first, or they would part a name from its value. `tokens`
// and an attribute's value are no secrets. The last row shows that a window title is removed, that
// both kinds of carriage return become line breaks, and that the end is trimmed.
test.each([
  ['GITHUB_TOKEN=ghp_1 next', 'GITHUB_TOKEN=[REDACTED] next'],
  ['export OPENAI_API_KEY="sk 1"; run', 'export OPENAI_API_KEY="[REDACTED]"; run'],
  ['{"db_password": "a\\"b, c", "user": "me"}', '{"db_password": "[REDACTED]", "user": "me"}'],
  ['"{\\"token\\":\\"abc\\",\\"n\\":1}"', '"{\\"token\\":\\"[REDACTED]\\",\\"n\\":1}"'],
  ["{'secret': 'x y'}", "{'secret': '[REDACTED]'}"],
  ['Authorization: Bearer abc.def', 'Authorization: Bearer [REDACTED]'],
  ['API-KEY = abc;rest', 'API-KEY = [REDACTED];rest'],
  ['password:\n  hidden', 'password:\n  [REDACTED]'],
  ['\u001B[31mtoken\u001B[0m=abc', 'token=[REDACTED]'],
  ['tokens=5, token count', 'tokens=5, token count'],
  ['<input type="password" name="a">', '<input type="password" name="a">'],
  ['\u001B]0;title\u0007a\r\nb\rc\u001B(B\n', 'a\nb\nc\u001B(B'],
])('%j is shown as %j', (text, shown) => {
  expect(_strip_ansi_and_redact(text)).toBe(shown);
});

// The emoji takes two units, so the last three units of the text begin with its second half. That
// half is dropped and "bc" remains. A text of exactly the limit gets no note.
test('of a long text the end is kept, in whole characters', () => {
  expect(_strip_ansi_and_redact('a😀bc', 3)).toBe('[...truncated to last 3 chars...]\nbc');
  expect(_strip_ansi_and_redact('abc', 3)).toBe('abc');
});

// 300,000 characters without a blank, then 50,000 title sequences that are never closed. A pattern
// that searched to the end again from each start would take far longer than the limit.
test('a long word without blanks is cleaned at once', () => {
  const started = performance.now();
  _strip_ansi_and_redact('token_'.repeat(50_000) + '\u001B]'.repeat(50_000));
  expect(performance.now() - started).toBeLessThan(2000);
});

test('an exit code and the name of its signal', () => {
  const ends: [number | null, string | null][] = [
    [3, null],
    [null, 'SIGTERM'],
    [null, 'SIGNONE'],
    [null, null],
  ];
  // A status wins over a signal. A signal name that the system does not know counts as SIGKILL,
  // and with neither the code is 1.
  expect(ends.map((end) => exitCodeFromSpawn(...end))).toEqual([3, -15, -9, 1]);
  // 139 is 128 + 11. Signal 2 is not in the table: as -2 it still gets a made-up name, but 130
  // gives nothing, since a program may return such a number itself.
  expect([-11, -2, 139, 130, 1, 0, null].map(_describe_exit_signal)).toEqual([
    'SIGSEGV',
    'SIG2',
    'SIGSEGV',
    ...[undefined, undefined, undefined, undefined],
  ]);
});

const LIFECYCLE = 'npm error Lifecycle script `build` failed with error:';
const NODE_HINT = '(Use `node --trace-warnings ...` to show where the warning was created)';

// These texts hold nothing but remarks of script runners and warnings of Node. In the last row `$
// tsc` comes to the front only once the warnings are gone, so the remarks have to be removed a
// second time.
test.each([
  [
    'npm warn Unknown project config "shamefully-hoist".\nnpm notice run shop@0.0.0 build\nnpm notice run tsc',
  ],
  [`${LIFECYCLE}\nnpm error code 2\nnpm error workspace a@1.0.0\nnpm error command sh -c tsc`],
  [
    'npm ERR! Lifecycle script `build` failed with error: \nnpm ERR! Error: command failed \nnpm ERR!   in workspace: a',
  ],
  ['$ pnpm -r run build\n$ tsc\n[ELIFECYCLE] Command failed with exit code 2.'],
  ['$ tsc\nError: ERR_PNPM_RECURSIVE_RUN_FIRST_FAIL\n\n  × "pnpm recursive run" failed in /shop/a'],
  [
    'warning ../package.json: No license field\nwarning package-lock.json found.\nerror Command failed with exit code 2.',
  ],
  ['[WARN] The "pnpm" field in package.json is no longer read by pnpm.\n$ tsc'],
  [
    'error Command failed.\nExit code: 2\nCommand: node\nArguments: yarn.js build\nDirectory: /shop/a\nOutput:',
  ],
  ['ERROR: "type-check --strict" exited with 2.'],
  ['\u001B[1mnpm\u001B[22m \u001B[96mnotice\u001B[39m run tsc\n\u001B[2m$ tsc\u001B[22m'],
  ['error: script "build" exited with code 2'],
  [`(node:7) [DEP0005] Warning: Old.\nMore of it.\n${NODE_HINT}\n(node:7) Warning: Older.\n$ tsc`],
])('beside %j an error in the standard output is the reason', (stderr) => {
  const stdout = 'a.ts(1,7): error TS2322';
  expect(reasonIn({ stdout, stderr })).toBe(stdout);
  // One real error after the same remarks turns the choice round. Only the end is compared,
  // because Node's warnings stay in the answer.
  expect(reasonIn({ stdout, stderr: `${stderr}\nsh: 1: tsc: not found` })).toMatch(/tsc: not found$/);
});

// A started command is removed only at the beginning, and `$ is not defined` is kept as an error.
// In the last row secrets must be hidden before the command line is removed, as that line holds
// the name that marks the next one as secret.
test.each([
  [
    'npm notice run shop@0.0.0 build\nnpm notice run node build.js\nbuild.js:1\nSyntaxError',
    'build.js:1\nSyntaxError',
  ],
  [`sh: 1: tsc: not found\n${LIFECYCLE}\nnpm error code 127`, 'sh: 1: tsc: not found'],
  ['$ node build.js\n$ is not defined', '$ is not defined'],
  ['$ login --password:\nabc\nrefused', '[REDACTED]\nrefused'],
])('of %j the reason is %j', (stderr, reason) => {
  expect(reasonIn({ stdout: '> shop@0.0.0 build', stderr })).toBe(reason);
});

// Each row resembles a remark but is none: a lifecycle block without a code, compiler warnings
// with a colon, a `$` line further down. Node's warning stays because an error follows it. The
// coloured row shows that the raw text is returned, colours included, when no remark was removed.
test.each([
  [`(node:7) Warning: To load an ES module, set "type": "module".\n${NODE_HINT}\nbuild.js:1\nSyntaxError`],
  [`${LIFECYCLE}\nnpm error workspace a@1.0.0\nnpm error Missing script: "build"`],
  ['warning: unused variable: `x`\nerror: could not compile `shop`'],
  ['a.c:2:2: warning: unused\nmake: *** [Makefile:2: all] Error 1'],
  ['To mend it, run:\n$ make setup'],
  ['a.c:1:1: \u001B[31merror:\u001B[m unknown type'],
])('%j is the reason as it stands', (stderr) => {
  expect(reasonIn({ stdout: 'gcc a.c', stderr })).toBe(stderr);
});
