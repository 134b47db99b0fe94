/*
 * Runs what launchText builds, both start arguments and typed lines, in the shells found in /bin,
 * and checks the text that their terminals show. A small script plays the agent: it prints its
 * argument and two variables, waits for a line and exits with 3, so a test decides when it ends.
 * The folder, the PATH parts and the list of terminals are shared and filled before the first
 * test. Many tests run at the same time, so scripts get random names and tests with start-up files
 * of their own get a separate home folder.
 */
import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { WatchedTerminal } from '../../../../test/standins/watchedTerminal';
import { agentStart, IN_MULTIPLEXER, plainStart, typedLaunch } from './launchText';
import { findLoginShell } from './loginShell';

/**
 * Only /bin is looked at, so a shell installed elsewhere is skipped without a failure.
 */
const isInstalled = (name: string) => existsSync(`/bin/${name}`);
const installed = ['bash', 'dash', 'sh', 'zsh', 'ksh', 'fish', 'tcsh'].filter(isInstalled);
const isPosix = (shell: string) => !['fish', 'tcsh'].includes(shell);
const marker = 'kest-exit-1';
/**
 * `read key` keeps the agent in the foreground until Enter, Ctrl+Z or Ctrl+C arrives. The status 3
 * differs from 0 and from the 130 of an interrupt, so a report shows which way it ended.
 */
const AGENT = '#!/bin/sh\necho "agent $1 $GREETING $TOKEN"\nread key\nexit 3\n';

let home: string;
let path: { own: string[]; users: string[] };
const terminals: WatchedTerminal[] = [];

beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), 'shells-'));
  // The space in the name makes a missing quote around the own folder show up as an agent that is
  // not found.
  const own = join(home, 'own bin');
  mkdirSync(own);
  writeFileSync(join(own, 'agent'), AGENT, { mode: 0o755 });
  writeFileSync(join(home, "the secret's file"), 'abc');
  // Each reading puts another `login-` before LOGIN. The last line begins PATH anew without the
  // own folder, so the agent is found only if launchText puts that folder back.
  writeFileSync(
    join(home, '.profile'),
    'LOGIN=login-$LOGIN\n[ "$BASH" ] && . ~/.bashrc\nPATH=/usr/bin:/bin\n',
  );
  // INTERACTIVE grows with each reading too: twice gives `interactiveinteractive`. GO_ON lets a
  // test replace bash by another shell from within this file.
  writeFileSync(
    join(home, '.bashrc'),
    'INTERACTIVE=interactive$INTERACTIVE\n[ "$GO_ON" ] && exec "$GO_ON"\n',
  );
  writeFileSync(join(home, '.zshrc'), 'PS1="ready> "\n');
  path = { own: [own], users: ['/usr/bin', '/bin'] };
});
afterAll(() => {
  for (const terminal of terminals) terminal.close();
  // Another shell may still be writing its history there.
  rmSync(home, { recursive: true, force: true, maxRetries: 10 });
});

function writeScript(text: string): string {
  // The random part keeps tests that run together from overwriting each other's script, and the
  // space checks that the path is quoted where it is run.
  const script = join(home, `launch ${randomUUID()}.sh`);
  writeFileSync(script, text);
  return script;
}

/** A home folder with start-up files of its own. */
function startUpFiles(name: string, { login, interactive }: Record<'login' | 'interactive', string>) {
  const HOME = join(home, name);
  // On macOS bash reads the second file only where the first one says so.
  const both = process.platform === 'darwin' ? '[ "$BASH" ] && . ~/.bashrc\n' : '';
  // `login` reaches bash and zsh alone; fish has just the one file, which gets `interactive`. A
  // fish test must therefore put all that it needs there.
  const files = {
    '.profile': `${login}\n${both}`,
    '.zprofile': `${login}\n`,
    '.bashrc': `${interactive}\n`,
    '.zshrc': `${interactive}\n`,
    '.config/fish/config.fish': `status is-interactive; or exit\n${interactive}\n`,
  };
  mkdirSync(join(HOME, '.config/fish'), { recursive: true });
  for (const [file, text] of Object.entries(files)) writeFileSync(join(HOME, file), text);
  return { HOME };
}

/**
 * With a command the shell starts an agent, without one it starts alone. `folders` only shapes the
 * arguments; a test that passes another order must also give the matching PATH in `more`.
 */
function start(
  shell: string,
  command?: string,
  write = writeScript,
  more = {},
  folders = path,
): WatchedTerminal {
  const found = findLoginShell({ SHELL: `/bin/${shell}` });
  const args = command
    ? agentStart(found, folders, command, marker, write)
    : plainStart(found, folders, write);
  // `more` is spread last so that a test can replace HOME or PATH. The multiplexer variables go to
  // agents alone, as a plain shell must not believe that it is in tmux.
  const env = {
    HOME: home,
    // Bash would write its history there while the folder is removed.
    HISTFILE: '',
    PATH: [...path.own, ...path.users].join(':'),
    TERM: 'xterm-256color',
    PS1: 'ready> ',
    LANG: 'C.UTF-8',
    ...(command ? IN_MULTIPLEXER : {}),
    ...more,
  };
  const terminal = new WatchedTerminal({ file: found.path, args, env });
  terminals.push(terminal);
  return terminal;
}

describe.concurrent.each([...installed, ...['elvish'].filter(isInstalled)])('%s', (shell) => {
  test('an agent starts, reports its exit status, and leaves a shell behind', async () => {
    const running = start(shell, `agent "it's me"`);
    await running.until(/agent it's me/);
    running.type('\r');
    await running.until(/\x1b\]633;kest-exit-1:3\x07/);
    // The terminal also shows the typed line itself. The two quotes keep that echo from matching,
    // so `here` in one piece can only come from a shell that ran the command.
    running.type('echo the shell is he""re\r');
    await running.until(/the shell is here/);
  });

  test('an interrupt ends the agent alone, and Ctrl+Z not even that', async () => {
    const running = start(shell, 'agent waits');
    await running.until(/agent waits/);
    // At the start of an agent there is no prompt from which a stopped one could be called back,
    // so it must still be in the foreground for the Ctrl+C that follows. Signal 2 is then reported
    // as 128 + 2 = 130.
    await running.answer('\x1a');
    await running.answer('\x03');
    await running.until(/\x1b\]633;kest-exit-1:130\x07/);
    running.type('echo the shell is he""re\r');
    await running.until(/the shell is here/);
  });
});

test.concurrent.each(installed.filter(isPosix))(
  '%s finds the own tools whatever the start-up files do to PATH',
  async (shell) => {
    const running = start(shell);
    running.type('command -v agent; echo $LOGIN$INTERACTIVE.\r');
    await running.until(/own bin\/agent/);
    // Read once each, where the shell reads them at all.
    await running.until(shell === 'bash' ? /login-interactive\./ : /(?:login-)?\./);
  },
);

test.concurrent('a shell that the start-up files go on as finds them too', async () => {
  // .profile reads .bashrc before it sets PATH, so `exec sh` replaces bash before the steps of
  // afterLogin are reached. The own folder is there because PATH was put right after /etc/profile
  // already.
  const running = start('bash', undefined, writeScript, { GO_ON: 'sh' });
  running.type('command -v agent; echo $0.\r');
  await running.until(/own bin\/agent\r\nsh\./);
});

describe.concurrent.each(installed.filter((name) => /^(bash|zsh|fish)$/.test(name)))('%s', (shell) => {
  const isFish = shell === 'fish';

  test("finds the user's tools in the order of the terminal that the application was started from", async () => {
    const more = startUpFiles(`order-${shell}`, {
      // A login file that no other terminal reads, a version manager that moves its folder to the front, another one
      // that puts its version in the place of another project's, and a tool's line that adds its folder where it is
      // missing.
      login: isFish ? '' : 'PATH=$HOME/late:$(echo "$PATH" | sed "s|$HOME/other:|$HOME/version:|")',
      interactive: isFish
        ? 'set -gx PATH (string replace ~/other ~/version $PATH); contains ~/new $PATH; or set -gx PATH ~/new $PATH'
        : `PATH=$HOME/early:$(echo "$PATH" | sed "s|$HOME/early:||")
case ":$PATH:" in *":$HOME/new:"*) ;; *) PATH=$HOME/new:$PATH ;; esac`,
    });
    const tools = {
      new: ['cargo'],
      other: ['lint'],
      version: ['ruby'],
      early: ['cargo', 'node'],
      late: ['cargo', 'node', 'ruby'],
    };
    for (const [folder, names] of Object.entries(tools)) {
      mkdirSync(join(more.HOME, folder));
      for (const name of names) writeFileSync(join(more.HOME, folder, name), '', { mode: 0o755 });
    }
    const users = ['other', 'early', 'late'].map((folder) => join(more.HOME, folder));
    // For a comparison of texts `new/` is not `new`, so the start-up file finds its folder missing
    // and adds it in front. That is why cargo comes from `new` and not from `early`.
    const order = { own: path.own, users: [...users, ...path.users, join(more.HOME, 'new/')] };
    const PATH = [...order.own, ...order.users].join(':');
    const running = start(shell, undefined, writeScript, { ...more, PATH }, order);
    await running.answer('command -v agent cargo node ruby lint; echo all\r');
    // In bash the login file makes late:own:version:early:late, and afterLogin turns it into
    // own:version:early:late, so ruby comes from `version`. Nothing may stand between ruby and
    // `all`: lint was only in `other`, which the files took away.
    await running.until(/own bin\/agent\s+\S+\/new\/cargo\s+\S+\/early\/node\s+\S+\/version\/ruby\s+all/);
  });

  test('an agent has the variables and tools that its folder sets before a prompt', async () => {
    // The first name is a hook that launchText calls itself. The second runs only before a prompt,
    // so its TOKEN must stay empty for the agent.
    const [hook, other] = isFish ? ['__direnv_export_eval', 'greet'] : ['_direnv_hook', 'PROMPT_COMMAND'];
    const more = startUpFiles(`hooks-${shell}`, {
      login: '',
      interactive: isFish
        ? `function ${hook}; set -gx GREETING hello; set PATH /bin $PATH; end; function ${other} --on-event fish_prompt; set -gx TOKEN no; end`
        : `${hook}() { echo loading; export GREETING=hello; PATH=/bin:$PATH; }; ${other}='export TOKEN=no'`,
    });
    const running = start(shell, 'agent "$(command -v cat)"', writeScript, more);
    // No small letter may stand between the clearing of the screen and the agent, so the hook's
    // `loading` has to be wiped away. /bin/cat shows that the hook's PATH counts, and the space
    // before the line's end that TOKEN is empty.
    await running.until(/\x1b\[2J[^a-z]*agent \/bin\/cat hello \r/);
  });
});

test.concurrent.each(installed.filter((name) => /^(bash|zsh|fish)$/.test(name)))(
  '%s: start-up files that go on in tmux do so for a shell, but not for an agent, which only they know',
  async (shell) => {
    const isFish = shell === 'fish';
    const more = startUpFiles(`tmux-${shell}`, {
      login: '',
      interactive: isFish
        ? `set -q TMUX; or exec echo it is tmux; set -gx TERM screen; alias helper='env agent "it is"'`
        : `[ "$TMUX" ] || exec echo it is tmux; export TERM=screen; alias helper='agent "it is"'`,
    });
    const running = start(shell, 'helper', writeScript, { ...more, GREETING: 'hello' });
    await running.until(/agent it is hello/);
    running.type('\r');
    // The shell that follows the agent has lost the multiplexer variables, so its start-up files
    // go on in tmux, just as those of the plain shell below.
    await running.until(/it is tmux/);
    await start(shell, undefined, writeScript, more).until(/it is tmux/);
  },
);

test.skipIf(!isInstalled('tmux'))(
  "what these files start in tmux leaves nothing in the agent's folder",
  () => {
    const cwd = mkdtempSync(join(home, 'project-'));
    // The socket goes into the test's own folder through TMUX_TMPDIR, so a tmux that the user has
    // running is left alone.
    const env = { ...IN_MULTIPLEXER, TMUX_TMPDIR: home, PATH: process.env.PATH };
    execFileSync('tmux', ['-f', '/dev/null', 'new-session', '-d', 'true'], { cwd, env });
    expect(readdirSync(cwd)).toEqual([]);
  },
);

test.concurrent('a forgotten colon in a start-up file keeps no shell from starting', async () => {
  const running = start(
    'bash',
    undefined,
    writeScript,
    startUpFiles('slip', { login: '', interactive: 'PATH=$HOME$PATH' }),
  );
  running.type('command -v agent\r');
  await running.until(/own bin\/agent/);
});

test.runIf(isInstalled('fish'))('an agent that only fish knows starts there like others', async () => {
  const interactive = `alias helper='env agent "it is"'`;
  const running = start('fish', 'helper', writeScript, startUpFiles('alias', { login: '', interactive }));
  await running.until(/agent it is/);
  await running.answer('\x1a');
  await running.answer('\x03');
  await running.until(/\x1b\]633;kest-exit-1:130\x07/);
  const variables = { env: { GREETING: 'hello' } };
  const fish = findLoginShell({ SHELL: '/bin/fish' });
  // The first start had no GREETING, so `hello` can only come from the typed line, which has to
  // reach the alias through sh and a second fish.
  await running.answer(typedLaunch(fish, 'helper', variables, marker, writeScript));
  await running.until(/agent it is hello/);
  running.type('\r');
  await running.until(/\x1b\]633;kest-exit-1:3\x07/);
  await running.answer('echo the shell is he""re\r');
  await running.until(/the shell is here/);
});

test.concurrent('a full disk keeps no shell from starting', async () => {
  // bash falls back to `-l -c` when its start-up script cannot be written.
  const running = start('bash', undefined, () => {
    throw new Error('No space left on device');
  });
  running.type('command -v agent\r');
  await running.until(/own bin\/agent/);
});

test.concurrent.each(installed)(
  '%s: an agent typed over a half-written line runs alone, with its secret',
  async (shell) => {
    const running = start(shell);
    const secret = { name: 'TOKEN', file: join(home, "the secret's file") };
    const variables = { env: { GREETING: "it's" }, secret };
    const found = findLoginShell({ SHELL: `/bin/${shell}` });
    const keys = typedLaunch(found, 'agent typed', variables, marker, writeScript);
    // No Enter follows, so the text is still on the line when the launch is typed and has to be
    // cleared first.
    await running.answer('echo rm -r build/');
    await running.answer(keys);
    await running.until(/agent typed it's abc\r/);
    // Unlike at the start of an agent, there is a prompt here: Ctrl+Z may stop the agent, and `fg`
    // must bring it back with its exit report intact.
    await running.answer('\x1a');
    await running.until(/topped|uspended/);
    await running.answer('fg\r');
    // Until then the Enter would be the shell's.
    await running.until(/fg[\s\S]*\n[\s\S]*(agent typed|to foreground|launch \S+\.sh)/);
    await running.answer('\r');
    await running.until(/\x1b\]633;kest-exit-1:3\x07/);
    // The agent prints abc itself, so only abc with a quote behind it, as in a typed TOKEN='abc',
    // would betray that the secret stood on the line.
    expect(running.output).not.toContain("abc'");
  },
);

// Neither a missing SHELL nor one that names no existing file may leave the user without a shell;
// the one chosen is run to prove that it works.
test.each([{}, { SHELL: '/of/another/computer/zsh' }])('the first usual shell is taken with %j', (env) => {
  const { path } = findLoginShell(env);
  expect(execFileSync(path, ['-c', 'echo works'], { encoding: 'utf8' })).toBe('works\n');
});
