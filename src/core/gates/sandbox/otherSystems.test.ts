import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { TestRepository } from '../../git/testRepository';
import { buildMacOsSeatbeltProfile } from './seatbelt';
import { quoteCmdExeToken, quoteWin32Arg, resolveWindowsGateCommand } from './windowsCommand';

test('a Seatbelt profile opens no home folder, and a path cannot end its string', () => {
  const profile = buildMacOsSeatbeltProfile('/co"py', '/temp', false, [homedir(), '/', '/usr', '/opt/x']);
  const readable = [...profile.matchAll(/file-read\* \(subpath "(.*)"\)/g)].map(([, folder]) => folder);
  expect(readable.slice(-4)).toEqual(['/usr/local', '/co\\"py', '/temp', '/opt/x']);
  expect(profile.endsWith('(deny network-outbound (remote ip))')).toBe(true);
});

test.each([
  ['abc', 'abc', 'abc'],
  ['', '""', '""'],
  ['a b\\', '"a b\\\\"', '"a b\\\\"'],
  ['a\\"&b', '"a\\\\\\"&b"', '"a\\\\""&b"'],
  ['%A%', '%A%', '"%%cd:~,%A%%cd:~,%"'],
])('%s is quoted for Windows and for its command interpreter', (text, plain, interpreted) => {
  expect([quoteWin32Arg(text), quoteCmdExeToken(text)]).toEqual([plain, interpreted]);
});

test('npm runs without the command interpreter, other scripts through it', () => {
  const tools = new TestRepository();
  onTestFinished(() => tools.remove());
  for (const name of ['npm', 'npm.cmd', 'node.exe', 'node_modules/npm/bin/npm-cli.js', 'x.cmd'])
    tools.write(name, '');
  const env = { Path: `;"${tools.root}"`, PATHEXT: '.exe;.cmd', ComSpec: 'cmd.exe' };
  const at = (name: string) => join(tools.root, name);
  const line = (name: string, argument: string) =>
    resolveWindowsGateCommand(name, [argument], env).commandLine;
  expect(line('npm', 'a&b')).toBe(`${at('node.exe')} ${at('node_modules/npm/bin/npm-cli.js')} a&b`);
  expect(line('x', 'a&b')).toBe(`cmd.exe /d /s /c "${at('x.cmd')} "a&b""`);
  expect(() => line('x', 'a\nb')).toThrow('line break');
});
