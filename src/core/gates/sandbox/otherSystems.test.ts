/*
 * Checks how gates are started on macOS and Windows by comparing the profiles, arguments and
 * command lines that are built, without starting a gate. The Seatbelt cases read the profile's
 * rules as text, in their order. One of them also makes real folders, since the launch looks for
 * caches on disk and links them into the gate's home.
 */
import { mkdirSync, mkdtempSync, readlinkSync, realpathSync, rmSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { quoteCmdExeToken, quoteWin32Arg } from '../../../node/process/windowsQuoting';
import { TestRepository } from '../../git/testRepository';
import { buildMacOsSeatbeltProfile, seatbeltLaunch } from './seatbelt';
import { resolveWindowsGateCommand } from './windowsCommand';

test('a Seatbelt profile opens no home folder, and a path cannot end its string', () => {
  const profile = buildMacOsSeatbeltProfile('/co"py', '/temp', false, [homedir(), '/', '/usr', '/opt/x']);
  const readable = [...profile.matchAll(/file-read\* \(subpath "(.*)"\)/g)].map(([, folder]) => folder);
  // The system's folders come first and end with `/usr/local`. `/usr` is one of them, so the set
  // does not add it again, and the home folder and `/` are dropped as too wide: of the four given,
  // only `/opt/x` is left at the end.
  expect(readable.slice(-4)).toEqual(['/usr/local', '/co\\"py', '/temp', '/opt/x']);
});

test('a gate on macOS may write to its outputs by name', () => {
  const outputs = '(literal "/dev/stdout") (literal "/dev/stderr") (subpath "/dev/fd")';
  expect(buildMacOsSeatbeltProfile('/copy', '/temp', false, [])).toContain(`(allow file-write* ${outputs})`);
});

test('a gate on macOS reaches this computer and its own sockets, others only with the network', () => {
  const outbound = (allowNetwork: boolean) =>
    buildMacOsSeatbeltProfile('/copy', '/temp', allowNetwork, [])
      .split('\n')
      .filter((line) => line.includes('network-outbound'));
  const sockets = '(allow network-outbound (remote unix-socket (subpath "/temp")))';
  // The order counts too, as a later rule outdoes an earlier one: localhost has to follow the
  // denial of remote addresses, and the gate's own sockets that of all sockets.
  expect(outbound(true)).toEqual(['(allow network-outbound)', sockets]);
  expect(outbound(false)).toEqual([
    '(allow network-outbound (local ip))',
    '(deny network-outbound (remote ip))',
    '(allow network-outbound (remote ip "localhost:*"))',
    '(deny network-outbound (remote unix-socket (subpath "/")))',
    sockets,
  ]);
});

test('a gate on macOS writes into its own copy, not into the live packages, and finds the downloaded ones', async () => {
  // On macOS the temporary folder lies behind a link, while the profile names resolved paths.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'seatbelt-')));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  const place = (...names: string[]) => join(folder, ...names);
  for (const made of ['copy', 'tmp', 'cargo/registry']) {
    mkdirSync(place(made), { recursive: true });
  }
  // Only caches that exist are linked: `cargo/registry` was made above, `cargo/git` was not.
  vi.stubEnv('CARGO_HOME', place('cargo'));
  const dependency = (path: string, isCloned: boolean) => ({
    path,
    live: place('live', path),
    isCloned,
  });
  const start = {
    ...{ executable: 'npm', argv: ['test'], cwd: place('copy'), env: {}, allowNetwork: false },
    copy: {
      root: place('live'),
      isLayered: false,
      snapshotDir: place('copy'),
      tempDir: place('tmp'),
      dependencies: [dependency('node_modules', true), dependency('part/node_modules', false)],
    },
  };
  const { args } = await seatbeltLaunch(start);
  // Finds only rules with a single path, which leaves out those for `/dev/null` and the outputs.
  // So the exact list below shows that neither live folder may be written to.
  const allowed = (right: string) =>
    [...(args[1] ?? '').matchAll(/\(allow (\S+) \((?:subpath|literal) "([^"]*)"\)\)/g)]
      .filter(([, name]) => name === right)
      .map(([, , path]) => path);
  expect(allowed('file-write*')).toEqual([place('tmp'), place('copy')]);
  expect(allowed('file-read-data')).toEqual(expect.arrayContaining(['/', folder]));
  expect(allowed('file-read*')).toContain(place('cargo/registry'));
  expect(readlinkSync(place('tmp/.cargo/registry'))).toBe(place('cargo/registry'));

  expect(args.slice(2)).toEqual(['npm', 'test']);
  const swift = await seatbeltLaunch({ ...start, executable: '/usr/bin/swift', argv: ['test', '-v'] });
  expect(swift.args.slice(2)).toEqual(['/usr/bin/swift', 'test', '--disable-sandbox', '-v']);
});

// In the fourth row both double the backslash before the quote, but the quote itself becomes `\"`
// for a program and `""` for the interpreter.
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
  // Node gets npm's own script here, so `&` needs no quotes; in the line for `cmd.exe` below, a
  // bare one would part two commands.
  expect(line('npm', 'a&b')).toBe(`${at('node.exe')} ${at('node_modules/npm/bin/npm-cli.js')} a&b`);
  expect(line('x', 'a&b')).toBe(`cmd.exe /d /s /c "${at('x.cmd')} "a&b""`);
  expect(() => line('x', 'a\nb')).toThrow('line break');
});
