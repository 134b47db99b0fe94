import { chmodSync, copyFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { installAgentTools } from '../../../../test/standins/agentTools';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { FakeWindow } from '../../desktop/fake';
import { eventually, shows, statusesOf, TestTerminals } from '../testing/testTerminals';

let terminals: TestTerminals;
let window: FakeWindow;

beforeEach(async () => {
  terminals = new TestTerminals();
  installAgentTools(join(terminals.userData, 'tools', 'bin'));
  window = await terminals.open('kest-arm');
  await terminals.manager.ensureHookBridgeReady();
});
afterEach(() => terminals.close());

const until = (status: PtyStatus) =>
  eventually(
    () => terminals.manager.getSessionStatus('a') === status,
    () => `${status}, not ${terminals.manager.getSessionStatus('a')}`,
  );

describe.each(['claude', 'codex', 'pi', 'agy'] as const)('%s', (agentType) => {
  test('starts with its first prompt, asks, is answered, ends, and leaves a shell', async () => {
    const { manager } = terminals;
    // The line break in the prompt reaches the agent as a space, so the screen shows `- run it
    // now`.
    terminals.create('a', { agentType, autoStartAgent: true, initialPrompt: '- run it\nnow' });
    await until('completed');
    await shows(window, 'a', '- run it now');

    manager.write('a', 'run the tests\r');
    await until('waiting_permission');
    const { promptId } = statusesOf(window, 'a').at(-1) ?? {};
    expect(manager.respondToPermission('a', 'approve', promptId)).toBe(true);
    await until('completed');
    // A prompt can be answered once; a second answer with the same id is refused.
    expect(manager.respondToPermission('a', 'approve', promptId)).toBe(false);

    manager.write('a', '/fail\r');
    await until('agent_exited');
    expect(statusesOf(window, 'a').at(-1)).toMatchObject({ exitCode: 3, notify: true });
    // The echoed keys still contain the two quotes, and only the output of the shell joins the
    // word. Finding `here` thus proves that the command ran. The other split words below serve the
    // same end.
    manager.write('a', 'echo the shell is he""re\r');
    await shows(window, 'a', 'the shell is here');
  });
});

test('an agent that the user has started anew by hand ends, too', async () => {
  const { manager } = terminals;
  terminals.create('a', { agentType: 'claude', autoStartAgent: true });
  await until('waiting_input');
  manager.write('a', '/exit\r');
  await until('agent_exited');
  // This start is typed into the shell and does not go through the manager, yet the status must
  // follow it to its end.
  manager.write('a', 'claude\r');
  await until('waiting_input');
  manager.write('a', '/exit\r');
  await until('agent_exited');
});

test('an agent draws itself anew for a page that was loaded anew, at any size', async () => {
  terminals.create('a', { agentType: 'agy', autoStartAgent: true });
  await until('waiting_input');
  await window.reload();
  window.streamed.clear();
  // The id is the same and no agent is to start, so what is drawn next has to come from the one
  // still running.
  terminals.create('a', { agentType: 'agy' });
  // The page fits its pane as soon as it has its answer.
  terminals.manager.resize('a', 100, 30);
  // The match is tied to the beginning of the stream: a fresh page knows neither the alternate
  // screen nor bracketed paste, so both modes must be set before the drawing.
  await shows(window, 'a', /^\x1b\[\?1049h\x1b\[\?2004h[\s\S]*? for shortcuts/);
  await eventually(() => terminals.manager.getSession('a')?.ptyProcess.cols === 100);

  // A pane may be narrower than a new terminal.
  terminals.create('a', { agentType: 'agy', cols: 35 });
  terminals.manager.resize('a', 35, 20);
  // Leaves time for a late resize to arrive, which would change the size checked next.
  await sleep(50);
  expect(terminals.manager.getSession('a')?.ptyProcess).toMatchObject({ cols: 35, rows: 20 });
});

describe('an agent launched into a live shell', () => {
  test('starts over a half-written line and keeps its secret off the screen', async () => {
    const { manager } = terminals;
    terminals.create('a');
    // No Enter follows, so the text stays in the shell's line. The launch must neither run it nor
    // add the command to its end.
    manager.write('a', 'rm -r build');
    await shows(window, 'a', /[$#] .*rm -r build/);
    const before = manager.getSession('a');
    // Copies the number now, because `before` is the live session and the launch changes it in
    // place.
    const { generation } = { ...before };
    expect(await manager.launchAgentCommand('a', 'claude', '--model opus')).toBe(true);
    await until('waiting_input');
    await eventually(() => before?.cliSessionId !== undefined);
    expect(before).toMatchObject({ agentType: 'claude', launchModel: 'opus' });
    expect(before?.generation).not.toBe(generation);

    const [secretFile] = readdirSync(runtimeHooks()).filter((name) => name.startsWith('token-'));
    const secret = readFileSync(join(runtimeHooks(), secretFile ?? ''), 'utf8');
    // The command names the file that holds the secret, so the name may appear on the screen but
    // the content may not.
    expect(manager.getScrollback('a')).toContain(secretFile);
    expect(manager.getScrollback('a')).not.toContain(secret);
    manager.killSession('a');
    // The token file goes with its session, while the two files without a token stay.
    expect(readdirSync(runtimeHooks()).sort()).toEqual(['kest-hook-client.cjs', 'kest-pi-extension.mjs']);
  });

  test('leaves its shell alone while Ctrl+Z has stopped it, whatever else runs there', async () => {
    const { manager, userData } = terminals;
    writeFileSync(join(userData, 'tools/bin/claude'), '#!/bin/sh\necho it be""gins\nexec cat\n');
    terminals.create('a');
    await manager.launchAgentCommand('a', 'claude');
    await shows(window, 'a', 'it begins');
    const isBusy = async () => (await manager.programOf('a'))?.isBusy;
    expect(await isBusy()).toBe(false);
    manager.write('a', '\x1a');
    await expect.poll(() => manager.getSession('a')?.isStopped).toBe(true);
    manager.write('a', 'echo an ed""itor; cat\r');
    await shows(window, 'a', 'an editor');
    // Here `cat` has the keys while the agent is stopped, so the terminal counts as busy. When the
    // agent itself had them, it did not.
    expect(await isBusy()).toBe(true);
    const interrupt = async () => {
      manager.write('a', '\x03');
      // Waits for a shell prompt at the very end, after the `^C`, so that the next command is not
      // typed into the program that is ending.
      await shows(window, 'a', /\^C[\s\S]*[$#] $/);
    };
    await interrupt();
    // A tool asks only when it has the keys, and some time after its start.
    const asks = `sleep 1; printf "\\033]7501;?\\007"; echo another ag""ent; exec cat`;
    manager.write('a', `sh -c '${asks}'\r`);
    await shows(window, 'a', 'another agent');
    expect(await isBusy()).toBe(false);
    await interrupt();
    manager.write('a', 'fg\r');
    await expect.poll(() => manager.getSession('a')?.isStopped).toBe(false);
    expect(await isBusy()).toBe(false);
  });

  test('is reached in front of another that was stopped, unless it only prints', async () => {
    const { manager, userData } = terminals;
    // Turns on bracketed paste unless the first argument is `-p`. That sets apart a program that
    // takes input from one that only prints, which leaves the terminal busy.
    const program = '#!/bin/sh\n[ "$1" = -p ] || printf "\\033[?2004h"\necho it be""gins "$1"\ncat\n';
    writeFileSync(join(userData, 'tools/bin/pi'), program);
    terminals.create('a');
    await manager.launchAgentCommand('a', 'pi');
    await shows(window, 'a', 'it begins');
    manager.write('a', '\x1a');
    await expect.poll(() => manager.getSession('a')?.isStopped).toBe(true);
    manager.write('a', 'pi -p\r');
    await shows(window, 'a', 'it begins -p');
    expect((await manager.programOf('a'))?.isBusy).toBe(true);
    manager.write('a', '\x03');
    await shows(window, 'a', /\^C[\s\S]*[$#] $/);
    // Longer than anybody looks after the Enter.
    manager.write('a', 'sh -c "sleep 3; pi again"\r');
    await shows(window, 'a', 'it begins again');
    // This `pi` has turned on bracketed paste, so it is taken for the agent in reach, although the
    // first one is still stopped behind it.
    await expect.poll(() => manager.getSession('a')?.isStopped).toBe(false);
  });

  test('starts in the shell that reads the keys, whichever the terminal began with', async () => {
    const { manager, home } = terminals;
    // A copy of bash under another name shows that the running program's name decides, not the
    // shell that the terminal began with.
    copyFileSync('/bin/bash', join(home, 'fish'));
    chmodSync(join(home, 'fish'), 0o755);
    terminals.create('a');
    manager.write('a', 'exec ./fish\r');
    await expect.poll(async () => (await manager.programOf('a'))?.shell).toBe('other');
    expect(await manager.launchAgentCommand('a', 'claude')).toBe(true);
    await until('waiting_input');
    // For a shell of kind `other`, the launch goes through a script handed to `sh`.
    expect(manager.getScrollback('a')).toMatch(/sh ".*\.sh"/);
  });

  test('is refused where nothing can run it', async () => {
    const { manager } = terminals;
    terminals.create('a');
    manager.write('a', 'exit\r');
    await until('exited');
    // The three refusals differ: the shell of `a` has ended, `b` was never created, and `shell`
    // names no agent to start.
    expect(await manager.launchAgentCommand('a', 'claude')).toBe(false);
    expect(await manager.launchAgentCommand('b', 'claude')).toBe(false);
    terminals.create('c');
    expect(await manager.launchAgentCommand('c', 'shell')).toBe(false);
  });
});

/**
 * A function, because `terminals` is set only in `beforeEach` and is a new object for each test.
 */
const runtimeHooks = () => join(terminals.userData, 'runtime-hooks');
