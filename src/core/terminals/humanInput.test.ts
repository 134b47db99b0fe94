/*
 * Drives HumanInput with an agent that has been shown idle, and checks what keys do to the session
 * or what the listener hears of them. The helper builds a fresh terminal for each case and then
 * stops the clock, so that delayed checks run only when a test advances it. Keys that go to the
 * process untold are missing from the list of what the listener heard, and several tests rest on
 * that.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AgentType } from '../../shared/terminals/records';
import { HumanInput } from './humanInput';
import { LiveSessions } from './session/ptySession';
import { ScriptedAgent } from './testing/scriptedAgent';

afterEach(() => vi.useRealTimers());

/** An idle agent, and its user's keys. */
async function terminal(agentType: AgentType = 'claude') {
  const sessions = new LiveSessions();
  const agent = new ScriptedAgent(sessions, 'a', agentType);
  await agent.show('idle');
  const { session } = agent;
  vi.useFakeTimers();
  const nothing = () => {};
  const told: string[] = [];
  const listener = {
    noteUserInput: (_: unknown, { data }: { data: string }) => void told.push(data),
    userSubmitSettled: nothing,
  };
  const input = new HumanInput(sessions, listener, { invalidateHandoff: nothing });
  const press = (...keys: string[]) => {
    for (const key of keys) input.write(session, key);
  };
  return { session, press, told };
}

test('a submission without work settles after three seconds, whatever keys follow; a later one has its own', async () => {
  const { session, press } = await terminal();
  press('/status', '\r');
  await vi.advanceTimersByTimeAsync(2000);
  press('\x1b');
  await vi.advanceTimersByTimeAsync(900);
  // The Enter has set the check for 3000 ms later: 2900 ms is too early, 3100 ms is past it, and
  // the Escape in between has not moved it.
  expect(session.pendingSubmit).toBe(true);
  await vi.advanceTimersByTimeAsync(200);
  expect(session.pendingSubmit).toBe(false);
  press('/status', '\r');
  await vi.advanceTimersByTimeAsync(2000);
  press('/context', '\r');
  await vi.advanceTimersByTimeAsync(2000);
  // The first command's check has come due after 3000 ms, but it finds a newer submission number
  // and leaves the mark to the second, whose Enter is only 2000 ms old.
  expect(session.pendingSubmit).toBe(true);
});

test.each<[AgentType, string, boolean]>([
  ['claude', '\x1b\r', false],
  ['codex', '\n', false],
  ['pi', '\n', false],
  ['pi', '\x1b\r', true],
])('%s takes %j for another line, or submits: %s', async (agentType, key, submits) => {
  const { session, press } = await terminal(agentType);
  press('Add a cart', key);
  expect(session.pendingSubmit).toBe(submits);
});

// Alt+B arrives as ESC b and is read as an arrow with Alt, so no b enters the draft; the process
// still gets the bytes as typed.
test('the letters of keys that move by a word are no text', async () => {
  const { session, press } = await terminal();
  press('Add a', '\x1bb', '\x1bf', '\x1bd', ' cart');
  expect(session.userInputBuffer).toBe('Add a cart');
});

test('Codex begins another conversation with the command for it', async () => {
  const { session, press } = await terminal('codex');
  const { generation } = session;
  press('/status', '\r');
  expect(session.generation).toBe(generation);
  press('/new', '\r');
  expect(session.generation).not.toBe(generation);
});

const PRESS = '\x1b[<0;5;9M';
const RELEASE = '\x1b[<0;5;9m';
const DRAG = [PRESS, '\x1b[<32;9;9M', '\x1b[<0;12;9m'];
const RIGHT_PRESS = '\x1b[<2;7;9M';

// False means that Ctrl+C reaches the process without the listener being told, because a selection
// stands. A second click one column left and one row down, at 4;10 after 5;9, still makes a double
// click; one at 7;9 does not.
test.each([
  ['a drag', DRAG, false],
  ['a drag back to where it began', [PRESS, '\x1b[<32;9;9M\x1b[<32;5;9M', RELEASE], false],
  ['a double click', [PRESS, RELEASE, `${PRESS}${RELEASE}`], false],
  ['a double click with an unsteady hand', [PRESS, RELEASE, '\x1b[<0;4;10M\x1b[<0;4;10m'], false],
  ['two clicks beside each other', [PRESS, RELEASE, '\x1b[<0;7;9M\x1b[<0;7;9m'], true],
  ['a drag, the wheel and a middle click', [...DRAG, '\x1b[<64;5;9M', '\x1b[<1;5;9M\x1b[<1;5;9m'], false],
  ['a drag and PageUp', [...DRAG, '\x1b[5~'], false],
  ['a drag and Escape', [...DRAG, '\x1b'], false],
  ['a drag and a longer selection', [...DRAG, '\x1b[1;2C', '\x1b[<4;20;9M\x1b[<4;20;9m'], false],
  ['a drag and a paste', [...DRAG, '\x1b[200~x\x1b[201~'], false],
  ['a click', [PRESS, RELEASE], true],
  ['a drag and a click', [...DRAG, '\x1b[<0;30;2M\x1b[<0;30;2m'], true],
  ['a drag and a right click', [...DRAG, RIGHT_PRESS, '\x1b[<2;7;9m'], true],
  [
    'a drag and another with the right button',
    [...DRAG, RIGHT_PRESS, '\x1b[<34;9;9M', '\x1b[<2;9;9m'],
    false,
  ],
  ['a drag and a key', [...DRAG, 'x'], true],
  ['a drag and an arrow', [...DRAG, '\x1b[A'], true],
  ['a drag and Shift+Tab', [...DRAG, '\x1b[Z'], true],
  ['a drag and a copy', [...DRAG, '\x03'], true],
])('Ctrl+C after %s (%j) is for the agent: %s', async (_, before, isForAgent) => {
  const { press, told } = await terminal();
  press(...before);
  // Earlier keys such as x are told too, and only what Ctrl+C adds counts.
  told.length = 0;
  press('\x03');
  expect(told).toEqual(isForAgent ? ['\x03'] : []);
});

test('Codex says which keys are for its reader alone', async () => {
  const { session, press, told } = await terminal('codex');
  // The monitor must take in the footer before the keys come, and nobody advances a fake clock
  // here.
  vi.useRealTimers();
  session.monitor.onData('\x1b[12;1H  ^c copy · enter copy & follow · esc clear');
  await session.flush();
  press('\x03', '\r', 'fix it', '\r');
  expect(told).toEqual(['fix it', '\r']);
});
