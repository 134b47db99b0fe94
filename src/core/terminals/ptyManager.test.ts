/*
 * Drives the terminal manager with real shells and asserts on what a fake window was sent. A test
 * creates a session through `TestTerminals`, types a line ending in `\r`, and polls until the
 * expected text, status or exit message arrives, since shell output comes at its own pace. The
 * first group covers a single pane, from its start to its re-attachment by a reloaded page. Later
 * groups cover which window gets output, processes left running, slow pages and leftover hook
 * files. The terminals and the first window are made anew before each test and closed after it.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { FakeWindow } from '../desktop/fake';
import { eventually, outputOf, shows, statusesOf, TestTerminals } from './testing/testTerminals';

let terminals: TestTerminals;
let window: FakeWindow;

beforeEach(async () => {
  terminals = new TestTerminals();
  window = await terminals.open('kest-arm');
});
afterEach(() => terminals.close());

/**
 * Polls the messages sent to the first window, so it works for sessions whose persona is that
 * window's. `Object(...)` lets a message without arguments be looked at without throwing.
 */
const ended = (id: string) =>
  eventually(() =>
    window.sent.some(({ name, args }) => name === 'onPtyExit' && Object(args[0]).sessionId === id),
  );

describe('a shell in a pane', () => {
  test('starts where it is told, takes input and sizes, and says how it ended', async () => {
    const { manager, home } = terminals;
    // 20 columns is under the least width of a start, so the terminal begins with 40. The `9 35`
    // below therefore has to come from the resize.
    expect(terminals.create('a', { cols: 20 })).toMatchObject({ ok: true, reused: false });
    // The first size passes the minimum of 30 by 8. The second fails on its 25 columns, and the
    // third names a session that does not exist, so neither may change what `stty size` prints.
    const resized = [manager.resize('a', 35, 9), manager.resize('a', 25, 9), manager.resize('b', 90, 30)];
    expect(resized).toEqual([true, false, false]);
    manager.write('a', 'stty size; pwd\r');
    await shows(window, 'a', /9 35\r\n/);
    await shows(window, 'a', `${home}\r\n`);
    manager.write('a', 'exit 3\r');
    await ended('a');
    expect(window.sent).toContainEqual({ name: 'onPtyExit', args: [{ sessionId: 'a', exitCode: 3 }] });
    expect(statusesOf(window, 'a').at(-1)).toMatchObject({ status: 'exited', exitCode: 3, notify: true });
    // Its process id and its handle belong to nobody now.
    expect([manager.write('a', 'x'), manager.resize('a', 90, 30), manager.killSession('a')]).toEqual([
      true,
      true,
      true,
    ]);
  });

  // The leftovers are a half-typed line, the same with the cursor moved to its start by Ctrl+A,
  // and a lone Escape. For the second, `emptyLine` puts a blank at the start, goes to the end with
  // Ctrl+E and erases all before it with Ctrl+U.
  test.each(['echo half', 'echo half\x01', '\x1b'])('takes a whole command after %j', async (keys) => {
    const { manager } = terminals;
    terminals.create('a');
    // The terminal echoes the typed line with its quotes, `rea""dy`, and the shell's output has
    // none. Waiting for `ready` thus waits for the command to have run, not for its echo. Other
    // tests here split words in the same way.
    manager.write('a', 'echo rea""dy\r');
    await shows(window, 'a', 'ready');
    manager.write('a', keys);
    const program = await manager.programOf('a');
    manager.write('a', `${program?.emptyLine}echo who""le\r`);
    // The word must stand at the start of a line: a surviving `echo half` would give `halfecho
    // whole` instead.
    await shows(window, 'a', /[\r\n]whole\r/);
  });

  test('tells where it is, as the project is called', async () => {
    const { manager, home } = terminals;
    mkdirSync(join(home, 'disk/project/inner'), { recursive: true });
    symlinkSync(join(home, 'disk/project'), join(home, 'link'));
    terminals.create('a');
    manager.write('a', 'cd disk/project/inner; echo rea""dy\r');
    await shows(window, 'a', 'ready');
    // The shell went in by `disk/project/inner`, but the project is given as `link`, so the same
    // folder has to come back as `link/inner`.
    expect(await manager.programOf('a', join(home, 'link'))).toMatchObject({
      isBusy: false,
      folder: join(home, 'link/inner'),
    });
  });

  // In each case something other than the prompt reads the keys: a child shell, a subshell, a
  // function in a pipe, a command substitution, or a program within tmux. Where standard output is
  // piped or captured, `asking` goes to standard error so that it reaches the screen. The process
  // id in the tmux socket name keeps parallel runs apart.
  test.each([
    'bash -c "echo as""king; read answer"',
    '(echo as""king; cat; true)',
    'ask() { echo as""king >&2; cat; true; }; ask | cat',
    'x=$(echo as""king >&2; cat)',
    ...(existsSync('/usr/bin/tmux') ? [`tmux -L test-${process.pid} new 'echo as""king; cat'`] : []),
  ])('knows that a program has its keys: %s', async (line) => {
    const { manager } = terminals;
    terminals.create('a');
    manager.write('a', `${line}\r`);
    await shows(window, 'a', 'asking');
    expect(await manager.programOf('a')).toMatchObject({ runs: 'shell', isBusy: true });
    manager.write('a', '\x03');
    // Ctrl+C takes a moment to end the program and bring the prompt back, so this is polled rather
    // than asked once.
    await expect.poll(async () => (await manager.programOf('a'))?.isBusy).toBe(false);
  });

  test.skipIf(!existsSync('/usr/bin/tmux'))(
    'is found behind a tmux that has a folder of its own',
    async () => {
      const { manager, home } = terminals;
      terminals.create('a');
      // `TMUX_TMPDIR` moves the tmux socket away from its usual folder, so the shell inside cannot
      // be found by looking in the default place.
      manager.write('a', `TMUX_TMPDIR='${home}' tmux new 'echo rea""dy; exec sh'\r`);
      await shows(window, 'a', 'ready');
      const program = await manager.programOf('a');
      // Sent before the assertion, so the inner shell is told to end even when the expectation
      // fails.
      manager.write('a', 'exit\r');
      expect(program).toMatchObject({ isBusy: false, isElsewhere: false });
      await shows(window, 'a', '[exited]');
    },
  );

  test('learns the colours of the theme in force, also without a page to ask', async () => {
    const { manager, settings } = terminals;
    terminals.create('a');
    for (const [theme, color] of [
      ['Ayu Light', 'fbfb'],
      ['One Dark', '2828'],
    ] as const) {
      settings.terminal.theme = theme;
      // The `printf` asks for the background colour with OSC 11, and `read` takes the reply up to
      // the backslash that ends it. Without `stty -echo` the reply itself could be echoed and
      // match before `read` got it.
      manager.write('a', "stty -echo; printf '\\e]11;?\\a'; read -rd '\\\\' answer; echo $answer\r");
      await shows(window, 'a', `rgb:${color}/`);
    }
  });

  test('waits for input when it reads its keys, whatever its prompt looks like', async () => {
    terminals.create('a');
    // Counts on bash's `SECONDS` and keeps the shell itself computing for about four seconds,
    // whereas the `sleep` before it is a silent child. Neither is a wait for input.
    const computing = 'end=$((SECONDS + 4)); while [ $SECONDS -lt $end ]; do :; done';
    terminals.manager.write(
      'a',
      `PS1='app > '; sh -c 'echo on; sleep 4; echo on'; ${computing}; echo do""ne\r`,
    );
    await shows(window, 'a', 'done');
    expect(terminals.manager.getSessionStatus('a')).toBe('running');
    await eventually(() => terminals.manager.getSessionStatus('a') === 'waiting_input');
  });

  test('that a signal ended is no success', async () => {
    terminals.create('a');
    terminals.manager.write('a', 'kill -SEGV $$\r');
    await ended('a');
    // 139 is 128 plus 11, the number of SIGSEGV, which is how shells write death by a signal as an
    // exit code.
    expect(statusesOf(window, 'a').at(-1)).toMatchObject({ exitCode: 139, notify: true });
  });

  test('takes its screen over into a page that was loaded anew', async () => {
    const { manager } = terminals;
    terminals.create('a');
    manager.write('a', "printf 'mark\\033[c\\033]52;c;aGk=\\007ed\\n'\r");
    // The live page gets the device query `ESC[c` and the clipboard sequence OSC 52 unchanged, in
    // the middle of the word.
    await shows(window, 'a', /mark\x1b\[c\x1b\]52;c;aGk=\x07ed/);
    await window.reload();
    window.streamed.clear();
    manager.write('a', 'echo mean""while\r');
    await eventually(() => manager.getScrollback('a').includes('\rmeanwhile'));
    // A reloaded page is sent nothing until it asks for the session, while the scrollback goes on
    // collecting.
    expect(outputOf(window, 'a')).toBe('');

    expect(terminals.create('a', { title: 'new', cols: 90 })).toMatchObject({ ok: true, reused: true });
    await shows(window, 'a', /marked[\s\S]*\rmeanwhile/);
    // In the replay both sequences are gone and the halves join to `marked`. Replayed as they
    // were, they would make the new page answer an old query and set the clipboard a second time.
    expect(outputOf(window, 'a')).not.toMatch(/\x1b\[c|\x1b\]52;/);
    expect(statusesOf(window, 'a').at(-1)).toMatchObject({ reason: 'Current terminal state', notify: false });
    manager.write('a', 'stty size\r');
    await shows(window, 'a', /30 90\r\n/);
  });

  test('keeps the text of its earlier programs for a page that is loaded anew', async () => {
    terminals.saved.push({
      id: 'a',
      title: '',
      agentType: 'shell',
      cwd: '',
      createdAt: 0,
      scrollback: 'first $',
    });
    terminals.create('a');
    terminals.manager.write('a', 'echo sec""ond\r');
    await shows(window, 'a', 'second');
    expect(outputOf(window, 'a')).not.toContain('first');
    // The saved `first $` went into the first session's scrollback without being shown. The forced
    // restart hands that buffer on, so the page loaded later gets `first $` and then `second`.
    terminals.create('a', { forceRestart: true });
    await window.reload();
    window.streamed.clear();
    terminals.create('a');
    await shows(window, 'a', /first \$\x1b[\s\S]*\r\n[\s\S]*second/);
  });

  test('is replaced by a fresh one on demand', async () => {
    const first = terminals.create('a');
    // Fetched before the restart, because afterwards the id leads to the new session.
    const replaced = terminals.manager.getSession('a');
    const second = terminals.create('a', { forceRestart: true });
    expect(second).toMatchObject({ ok: true, reused: false });
    expect(second).not.toEqual(first);
    await eventually(() => replaced?.hasExited === true);
    // The old shell's end must not mark the pane as exited, since a new shell already runs under
    // the same id.
    expect(statusesOf(window, 'a').map(({ status }) => status)).not.toContain('exited');
  });

  test('says so when its folder is gone, and starts no agent at home', async () => {
    const gone = join(terminals.home, 'gone');
    const agent = { cwd: gone, agentType: 'claude', autoStartAgent: true, initialPrompt: 'go on' } as const;
    const displaced = { from: gone, to: expect.arrayContaining([terminals.home]) };
    expect(terminals.create('a', agent)).toMatchObject({ reused: false, displaced });
    // The second request finds the shell running and must still be told of the displacement, so a
    // reloaded page can say it too.
    expect(terminals.create('a', agent)).toMatchObject({ reused: true, displaced });
    await shows(window, 'a', gone);
    expect(terminals.manager.getSession('a')).toMatchObject({ agentType: 'shell', cwd: terminals.home });
    terminals.manager.write('a', 'echo a she""ll\r');
    await shows(window, 'a', 'a shell');
  });
});

test('output goes to the window of the session only, and to all windows when nobody owns it', async () => {
  const other = await terminals.open('kest-desktop');
  terminals.create('ours');
  terminals.create('free', { persona: undefined });
  for (const id of ['ours', 'free']) terminals.manager.write(id, 'echo he""re\r');
  await shows(window, 'ours', 'here');
  await shows(window, 'free', 'here');
  await shows(other, 'free', 'here');
  expect(outputOf(other, 'ours')).toBe('');
  // With its first window closed, the session is given to the other persona, and output from then
  // on must follow it there.
  await window.close();
  terminals.manager.setSessionPersona('ours', 'kest-desktop');
  terminals.manager.write('ours', 'echo mo""ved\r');
  await shows(other, 'ours', 'moved');
});

describe('no process is left behind', () => {
  // Each marks its process by an odd number of seconds, which no other run of the tests has.
  const ours = 1_000_000 + process.pid;
  // With process id 4321, the two groups sleep for 1004321 and 9004321 seconds, so the `ps` lines
  // of one are never taken for the other's.
  const others = 9_000_000 + process.pid;
  // Starts five sleeps that resist a hang-up in different ways: a plain job, one under `nohup`,
  // one whose parent ignores HUP, one in a session of its own, and one in the foreground. The
  // wrapping `sh` and `setsid` are not counted, as their command lines do not begin with `sleep`.
  const started = (id: string, seconds: number) => {
    const jobs = [
      `sleep ${seconds}.0`,
      `nohup sleep ${seconds}.1`,
      `sh -c 'trap "" HUP; sleep ${seconds}.2'`,
      // As agents run commands.
      `sh -c 'setsid --wait sleep ${seconds}.4; :'`,
    ];
    terminals.manager.write(
      id,
      `${jobs.map((job) => `${job} >/dev/null 2>&1 &`).join(' ')} sleep ${seconds}.3\r`,
    );
    return expect.poll(() => sleepers(seconds)).toHaveLength(5);
  };
  /** It must not hold up the process that it runs in, which ends the others. */
  const sleepers = async (seconds: number) => {
    const { stdout } = await promisify(execFile)('ps', ['-eo', 'args=']);
    return stdout.split('\n').filter((line) => line.startsWith(`sleep ${seconds}.`));
  };

  test('when a pane is closed', async () => {
    terminals.create('a');
    await started('a', ours);
    terminals.manager.killSession('a');
    await expect.poll(() => sleepers(ours)).toEqual([]);
  });

  test('when the shell ends first, or the application', async () => {
    for (const id of ['a', 'b']) terminals.create(id);
    await started('a', ours);
    await started('b', others);
    // Ctrl+C ends the foreground sleep so that the shell reads again. `disown -a` then drops the
    // jobs from its table, so on exit it sends them no hang-up.
    terminals.manager.write('a', '\x03');
    terminals.manager.write('a', 'disown -a; exit\r');
    await ended('a');
    await terminals.manager.killAll();
    // Asked once, without polling, since `killAll` may not resolve while a process is left.
    expect([await sleepers(ours), await sleepers(others)]).toEqual([[], []]);
  });
});

test('an endless output is held back, and other terminals answer at once', async () => {
  const { manager } = terminals;
  const taken: (() => void)[] = [];
  let waiting = 0;
  // This page takes nothing until it is told to.
  window.stream = (_name, id) => ({
    get waiting() {
      return id === 'flood' ? waiting : 0;
    },
    write: (text) => {
      waiting += id === 'flood' ? text.length : 0;
    },
    onDrain: (listener) => void taken.push(listener),
    close: () => {},
  });
  terminals.create('flood');
  terminals.create('other');
  manager.write('other', 'echo rea""dy\r');
  await eventually(() => manager.getScrollback('other').includes('ready'));
  manager.write('flood', 'yes\r');
  await eventually(() => waiting > 1024 * 1024);
  const held = waiting;
  const before = performance.now();
  manager.write('other', 'echo he""re\r');
  await eventually(() => manager.getScrollback('other').includes('here'));
  expect(performance.now() - before).toBeLessThan(5000);
  await sleep(300);
  // `yes` would write far more than 256 KiB in this time if its output were not held.
  expect(waiting - held).toBeLessThan(256 * 1024);

  waiting = 0;
  // With the count at 0 and the listeners called, output has to flow until it passes 1 MiB once
  // more.
  for (const listener of taken) listener();
  await eventually(() => waiting > 1024 * 1024);
  // The page goes away while output is held. The terminal must not stay stuck on it, so Ctrl+C
  // still has to lead to a new prompt.
  await window.reload();
  manager.write('flood', '\x03');
  await eventually(() => /\^C[\s\S]*[$#] $/.test(manager.getScrollback('flood')));
});

test('the last words of a program arrive though nobody was ready for them', async () => {
  // The page looks full from the start and ignores its drain listeners, so no drain can release
  // the text. It has to come once the shell has ended.
  let waiting = 2 * 1024 * 1024;
  let text = '';
  window.stream = () => ({
    get waiting() {
      return waiting;
    },
    write: (part) => {
      text += part;
    },
    onDrain: () => {},
    close: () => {},
  });
  terminals.create('a');
  terminals.manager.write('a', 'sleep 0.2; seq 1 2000; exit\r');
  await eventually(() => text.includes('\r\n2000\r\n'));
  waiting = 0;
});

test('leftovers of a crashed run are removed at the start, unless others may use them', async () => {
  const folder = join(terminals.userData, 'runtime-hooks');
  const left = join(folder, 'claude-a-12345678.json');
  for (const [sharesUserData, isKept] of [
    [true, true],
    [false, false],
  ]) {
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true });
    writeFileSync(left, '{}');
    // The constructor removes leftovers synchronously, so the file can be looked for at once.
    const next = new TestTerminals({ userDataDir: terminals.userData, sharesUserData });
    expect(existsSync(left)).toBe(isKept);
    await next.close();
  }
});
