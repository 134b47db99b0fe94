/*
 * Types keys at an agent that stands idle, then looks at the session or at the data that the
 * listener was told. Each terminal is built on the real clock and only then put on a fake one,
 * which a test moves on by hand to let delayed checks run. The real clock returns after each test,
 * before the next terminal is built.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AgentType } from '../../../shared/terminals/records';
import { LiveSessions } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { HumanInput } from './humanInput';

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
    // Each key is a write of its own, so a text and its Enter come apart, while two mouse reports
    // joined in one string come together.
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
  expect(session.pendingSubmit).toBe(true);
  await vi.advanceTimersByTimeAsync(200);
  expect(session.pendingSubmit).toBe(false);
  press('/status', '\r');
  await vi.advanceTimersByTimeAsync(2000);
  press('/context', '\r');
  await vi.advanceTimersByTimeAsync(2000);
  // By now 4000 ms have passed since /status but only 2000 since /context: the older command's
  // time limit must not settle the newer one.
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

// A release at column 12 after a press at column 5 is a drag even with no movement reported in
// between, and the wheel leaves its selection standing. A letter ends it, and so does a first
// Ctrl+C, so the second is the agent's.
test.each([
  ['a drag', [PRESS, '\x1b[<32;9;9M', '\x1b[<0;12;9m'], false],
  ['a double click', [PRESS, RELEASE, `${PRESS}${RELEASE}`], false],
  ['a drag and the wheel', [PRESS, '\x1b[<0;12;9m', '\x1b[<64;5;9M'], false],
  ['a click', [PRESS, RELEASE], true],
  ['a drag and a key', [PRESS, '\x1b[<0;12;9m', 'x'], true],
  ['a drag and a copy', [PRESS, '\x1b[<0;12;9m', '\x03'], true],
])('Ctrl+C after %s (%j) is for the agent: %s', async (_, before, isForAgent) => {
  const { press, told } = await terminal();
  press(...before);
  told.length = 0;
  press('\x03');
  expect(told).toEqual(isForAgent ? ['\x03'] : []);
});

test('Codex says which keys are for its reader alone', async () => {
  const { session, press, told } = await terminal('codex');
  vi.useRealTimers();
  session.monitor.onData('\x1b[12;1H  ^c copy · enter copy & follow · esc clear');
  await session.flush();
  // The test draws nothing new between these keys: the first two are kept from the listener, and
  // once text has been typed, Enter is told again.
  press('\x03', '\r', 'fix it', '\r');
  expect(told).toEqual(['fix it', '\r']);
});
