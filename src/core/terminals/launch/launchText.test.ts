import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { WatchedTerminal } from '../../../../test/standins/watchedTerminal';
import { agentStart, plainStart, typedLaunch } from './launchText';
import { findLoginShell } from './loginShell';

const installed = ['bash', 'dash', 'sh', 'zsh', 'ksh', 'fish', 'tcsh', 'mksh'].filter((name) =>
  existsSync(`/bin/${name}`),
);
const isPosix = (shell: string) => !['fish', 'tcsh', 'mksh'].includes(shell);
const marker = 'kest-exit-1';

let home: string;
let path: { first: string[]; all: string[] };
let terminal: WatchedTerminal | undefined;

beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), 'shells-'));
  const own = join(home, 'own bin');
  mkdirSync(own);
  writeFileSync(join(own, 'agent'), '#!/bin/sh\necho "agent $1"\nread key\nexit 3\n', { mode: 0o755 });
  writeFileSync(join(home, '.zshrc'), 'PS1="ready> "\n');
  path = { first: [own], all: [own, '/usr/bin', '/bin'] };
});
afterEach(() => terminal?.close());
afterAll(() => rmSync(home, { recursive: true, force: true }));

function start(shell: string, command?: string): WatchedTerminal {
  const found = findLoginShell({ SHELL: `/bin/${shell}` });
  const { args, script } = command
    ? agentStart(found, path, command, marker, join(home, `${shell}.sh`))
    : plainStart(found, path);
  if (script) writeFileSync(script.path, script.text);
  const env = {
    HOME: home,
    PATH: path.all.join(':'),
    TERM: 'xterm-256color',
    PS1: 'ready> ',
    LANG: 'C.UTF-8',
  };
  terminal = new WatchedTerminal({ file: found.path, args, env });
  return terminal;
}

describe.each(installed)('%s', (shell) => {
  test('an agent starts, reports its exit status, and leaves a shell behind', async () => {
    const running = start(shell, `agent "it's me"`);
    await running.until(/agent it's me/);
    running.type('\r');
    await running.until(/\x1b\]633;kest-exit-1:3\x07/);
    running.type('echo the shell is he""re\r');
    await running.until(/the shell is here/);
  });

  test('an interrupt ends the agent alone, and Ctrl+Z not even that', async () => {
    const running = start(shell, 'agent waits');
    await running.until(/agent waits/);
    await running.answer('\x1a');
    await running.answer('\x03');
    await running.until(/\x1b\]633;kest-exit-1:130\x07/);
    running.type('echo the shell is he""re\r');
    await running.until(/the shell is here/);
  });
});

test.each(installed.filter(isPosix))(
  '%s finds the own tools whatever the start-up files do to PATH',
  async (shell) => {
    const running = start(shell);
    running.type('command -v agent\r');
    await running.until(/own bin\/agent/);
  },
);

test.each(installed.filter(isPosix))(
  '%s: an agent typed into a live shell can be stopped and called back',
  async (shell) => {
    const running = start(shell);
    await running.answer(`${typedLaunch('agent typed', marker)}\r`);
    await running.until(/agent typed\r/);
    await running.answer('\x1a');
    await running.until(/topped|uspended/);
    await running.answer('fg\r');
    await running.answer('\r');
    await running.until(/\x1b\]633;kest-exit-1:3\x07/);
  },
);

test('the first usual shell is taken when the environment names none', () => {
  expect(existsSync(findLoginShell({}).path)).toBe(true);
  expect(execFileSync(findLoginShell({}).path, ['-c', 'echo works'], { encoding: 'utf8' })).toBe('works\n');
});
