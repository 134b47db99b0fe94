/*
 * Checks how names, variables and copies are written for the POSIX shell and the Windows command
 * interpreter. Both systems are called directly, so the results don't depend on the computer that
 * runs the tests.
 */
import { expect, test } from 'vitest';
import { posixSystem, windowsSystem, writableCommand } from './hostSystem';

// An undefined third column means that Windows cannot take the name, and the whole command becomes
// empty.
test.each([
  ['src/main-2.c', 'src/main-2.c', 'src/main-2.c'],
  ["it's $(x)", "'it'\\''s $(x)'", `"it's $(x)"`],
  ['a & b', "'a & b'", '"a & b"'],
  ['100%', "'100%'", undefined],
  ['say "x"', `'say "x"'`, undefined],
])('the name %j is the word %s, on Windows %s', (name, posix, windows) => {
  expect(writableCommand(`make ${posixSystem.word(name)}`)).toBe(`make ${posix}`);
  expect(writableCommand(`make ${windowsSystem.word(name)}`)).toBe(windows ? `make ${windows}` : '');
});

test('commands of each system set variables and copy files in its own way', () => {
  const variables = { GOOS: 'linux', CC: 'zig cc' };
  // The prefix ends in its own separator, so the program's name follows without a blank.
  expect(`${posixSystem.environment(variables)}go`).toBe('GOOS=linux CC="zig cc" go');
  expect(`${windowsSystem.environment(variables)}go`).toBe('set "GOOS=linux" && set "CC=zig cc" && go');
  expect(windowsSystem.copy('src/a.py', 'target/a.py')).toBe('copy /y src\\a.py target\\a.py');
});
