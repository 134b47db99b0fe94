import { expect, test } from 'vitest';
import { _strip_ansi_and_redact } from './cleanOutput';
import { _describe_exit_signal, exitCodeFromSpawn } from './exitCodes';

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

test('of a long text the end is kept, in whole characters', () => {
  expect(_strip_ansi_and_redact('a😀bc', 3)).toBe('[...truncated to last 3 chars...]\nbc');
  expect(_strip_ansi_and_redact('abc', 3)).toBe('abc');
});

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
  expect(ends.map((end) => exitCodeFromSpawn(...end))).toEqual([3, -15, -9, 1]);
  expect([-11, -2, 139, 130, 1, 0, null].map(_describe_exit_signal)).toEqual([
    'SIGSEGV',
    'SIG2',
    'SIGSEGV',
    ...[undefined, undefined, undefined, undefined],
  ]);
});
