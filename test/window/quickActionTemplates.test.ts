/*
 * Fills quick action templates with hostile values and checks the outcome, for bash mostly by
 * running the result and otherwise by comparing text. The tests share one table of values, which
 * fill merges with the changes of a single test before it hands the template on.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import type { ShellKind } from '../../src/window/quickActions/shellTemplate';
import { interpolateQuickActionTemplate } from '../../src/window/quickActions/template';

const NASTY = `it's "a" $(id) \`id\` $HOME \\ !x; echo *`;
const values = {
  host: 'board.local',
  project_name: 'panel\r\x03rm -r .',
  project_path: NASTY,
  lang: 'RUST',
  build_cmd: 'make\nmake test',
};

/** Variables stand in angle brackets here. */
function fill(template: string, shell?: ShellKind, changed: Partial<typeof values> = {}): string {
  // <project_path> turns into ${project_path} before the interpolation sees it.
  const real = template.replace(/<(\w+)>/g, (_, name) => `\${${name}}`);
  return interpolateQuickActionTemplate(real, { ...values, ...changed }, shell);
}

test.each([
  ['alone', 'printf %s <project_path>'],
  ['beside a word', 'printf %s x<project_path> | cut -c2-'],
  ['in single quotes', "printf %s '<project_path>'"],
  ['in double quotes', 'printf %s "<project_path>"'],
  ['in a command within double quotes', 'printf %s "$(printf %s <project_path>)"'],
  ['in quotes of such a command', 'printf %s "$( (printf %s "<project_path>"))"'],
  ['after an escaped quote', 'printf %s%s \\" <project_path> | cut -c2-'],
  ['in backquotes', 'printf %s "`printf %s <project_path>`"'],
])('a shell takes a folder %s as one word', (_, template) => {
  // Bash itself judges the quoting. Where a template puts a character before the folder, cut takes
  // it off again, and trimEnd drops a newline that cut may add.
  const shown = execFileSync('bash', ['-c', fill(template, 'posix')], { encoding: 'utf8' });
  expect(shown.trimEnd()).toBe(NASTY);
});

test('a folder is one word for fish too, which knows backslashes in single quotes', () => {
  // Backslash and quote both stand outside the single quotes: 'a', then \\, an empty '', then \'
  // and at last '; id'.
  expect(fill('cd <project_path>', 'posix', { project_path: "a\\'; id" })).toBe("cd 'a'\\\\''\\''; id'");
});

test('PowerShell takes a folder as a string, with and without quotes around it', () => {
  const folder = { project_path: "C:\\it's $x" };
  expect(fill('cd <project_path>; ls "<project_path>"', 'powershell', folder)).toBe(
    `cd 'C:\\it''s $x'; ls "C:\\it's \`$x"`,
  );
});

test('nothing inserted ends the line, but for the lines of a build command in a shell', () => {
  // The \r\x03 in the name becomes one space, and so does the newline in the build command.
  expect(fill('<project_name>: <build_cmd> on <host>')).toBe('panel rm -r .: make make test on board.local');
  expect(fill('<build_cmd>', 'posix')).toBe('make\nmake test');
  expect(fill('<build_cmd>', undefined, { build_cmd: '' })).toBe('make check');
});
