/*
 * Holds the quoting and value checks to literal examples; the quoting test alone starts a real
 * shell, to compare what a program receives with what went in.
 */
import { expect, test } from 'vitest';
import { runShell } from '../../node/process/runCommand';
import { shellSingleQuote, splitShellWords } from './quoting';
import { isSafeHttpUrl, isSafeRemoteAbsPath, isSafeTargetIdToken } from './safeValues';

// An empty pair of quotes still makes a word, and a final backslash stays because nothing follows
// it to escape.
test.each([
  [`plain 'a b' "say \\"hi\\"" x\\ y`, ['plain', 'a b', 'say "hi"', 'x y']],
  [`'' a;b $HOME ~ "c\\d" '\\'`, ['', 'a;b', '$HOME', '~', 'c\\d', '\\']],
  [`a"b"'c' "never closed end`, ['abc', 'never closed end']],
  ['  end\\', ['end\\']],
  [undefined, []],
])('splits %j like a shell, without running anything', (text, words) => {
  expect(splitShellWords(text)).toEqual(words);
});

test('a quoted word reaches the program as it is', async () => {
  const word = `it's $HOME \`x\` "q" \\ ;\n end`;
  expect((await runShell(`printf %s ${shellSingleQuote(word)}`)).stdout).toBe(word);
  expect(() => shellSingleQuote('a\0')).toThrow('NUL');
});

test('safe ids, board paths and addresses', () => {
  const accepted = <T>(check: (value: unknown) => boolean, values: T[]) => values.filter(check);
  // One first character and up to 127 more, so 128 pass and 129 fail.
  expect(
    accepted(isSafeTargetIdToken, ['a.b-c_1', 'x'.repeat(128), 'x'.repeat(129), '-a', '.a', 'a/b', 'a\n', 1]),
  ).toEqual(['a.b-c_1', 'x'.repeat(128)]);
  // Blanks are trimmed for the check alone, so the accepted value keeps them; "..data" is not a
  // ".." segment.
  expect(
    accepted(isSafeRemoteAbsPath, [' /opt/./app ', '/opt/../etc', 'opt', '/a\\b', '/a\nb', '/..data', '']),
  ).toEqual([' /opt/./app ', '/..data']);
  expect(
    accepted(isSafeHttpUrl, ['http://a', 'https://a:1/b', 'ftp://a', 'http://', 'http://a b', '/a']),
  ).toEqual(['http://a', 'https://a:1/b']);
});
