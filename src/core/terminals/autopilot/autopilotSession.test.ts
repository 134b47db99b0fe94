import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installAgentTools } from '../../../../test/standins/agentTools';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { FakeWindow } from '../../desktop/fake';
import { ScriptedAutopilot, withoutChat } from '../testing/scriptedAutopilot';
import { eventually, outputOf, shows, statusesOf, TestTerminals } from '../testing/testTerminals';
import { AutopilotLog } from './autopilotLog';
import type { AutopilotSession } from './autopilotSession';

let terminals: TestTerminals;
let window: FakeWindow;
let adapter: AutopilotSession;
let log: AutopilotLog;
let controller: ScriptedAutopilot;

beforeEach(async () => {
  log = new AutopilotLog(join(mkdtempSync(join(tmpdir(), 'report-')), 'report.jsonl'));
  controller = new ScriptedAutopilot();
  terminals = new TestTerminals({
    autopilotLog: log,
    createAutopilot: () => withoutChat(() => controller),
  });
  // Has to be in place before the terminal is created, which starts the agent at once.
  installAgentTools(join(terminals.userData, 'tools', 'bin'));
  window = await terminals.open('kest-arm');
  await terminals.manager.ensureHookBridgeReady();
  terminals.create('a', { agentType: 'agy', autoStartAgent: true });
  await until('waiting_input');
  adapter = controllerSession();
});
afterEach(async () => {
  // Comes first, so that the terminals close under the real clock.
  vi.restoreAllMocks();
  await terminals.close();
  rmSync(dirname(log.getPath()), { recursive: true, force: true });
});

function controllerSession(): AutopilotSession {
  const session = controller.sessions.get('a');
  if (!session) throw new Error('The Autopilot knows no terminal');
  return session;
}

const until = (status: PtyStatus) =>
  eventually(
    () => terminals.manager.getSessionStatus('a') === status,
    () => `${status}, not ${terminals.manager.getSessionStatus('a')}`,
  );
const untilBoxHolds = (text: string) =>
  eventually(() => terminals.manager.getSession('a')?.monitor.inputBox()?.text === text);
const userTypes = (keys: string) => terminals.manager.write('a', keys);

test('a text and its Enter arrive together, and what the user types meanwhile after them', async () => {
  expect(adapter.type('tell me')).toBe(true);
  userTypes('next');
  // The box holds the Autopilot's own text, which is no draft of the user, yet the terminal counts
  // as in use.
  expect([adapter.hasActiveDraft(), adapter.status()]).toEqual([false, 'needs_attention']);
  expect(adapter.type('\r')).toBe(true);
  // The Enter has set `pendingSubmit`, which alone bars both.
  expect([adapter.type('more'), adapter.canOperateTerminal()]).toEqual([false, false]);
  await shows(window, 'a', 'Answer to tell me');
  await shows(window, 'a', '> next');
  // The held "next" was let through after the Enter: it stands in the box unsent, as the user's
  // draft.
  expect(terminals.manager.getSession('a')).toMatchObject({ draftDirty: true, userInputBuffer: 'next' });
});

test('the last rows of a tall terminal end where its text does', async () => {
  // The agent's text fills only the top of 200 rows, so 60 rows counted from the lower edge would
  // be blank.
  terminals.manager.resize('a', 80, 200);
  await expect.poll(() => adapter.readRows(60).join(''), { timeout: 20_000 }).not.toBe('');
});

test('a question that comes up under a typed text is not answered by its Enter', async () => {
  userTypes('run later\r');
  await until('running');
  // Not while the screen still shows what the user has sent.
  await eventually(() => adapter.type('and then'));
  await until('waiting_permission');
  // `submit` finds a question above the Autopilot's own text. An Enter would answer that question,
  // so it throws instead of returning false.
  expect(() => adapter.type('\r')).toThrow();
  expect(adapter.promptQuestion()).not.toBeNull();
  // The text left behind is the Autopilot's, so it does not keep it from answering.
  expect([adapter.canAnswerPermission(), adapter.approve()]).toEqual([true, true]);
  await shows(window, 'a', 'Answer to run');
});

test("the user's own answer does not wait for the Autopilot", async () => {
  userTypes('run later\r');
  await until('running');
  await eventually(() => adapter.type('and then'));
  await until('waiting_permission');
  // "and then" still stands unsent at this point, and must not hold the user's answer back.
  expect(terminals.manager.respondToPermission('a', 'deny')).toBe(true);
  await until('waiting_input');
});

test('unsent text of the user keeps the Autopilot out, for as long as it stands there', async () => {
  userTypes('half a sentence');
  // The box is read without its blanks.
  await untilBoxHolds('halfasentence');
  expect([adapter.type('x'), adapter.canOperateTerminal(), adapter.sendKeys('\x1b')]).toEqual([
    false,
    false,
    false,
  ]);
  // Read before the mock is set, which would otherwise call itself. The jump of 90 seconds takes
  // the draft past its expiry, after which only what the box shows decides.
  const now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now + 90_000);
  expect([adapter.hasActiveDraft(), adapter.hasActiveDraft()]).toEqual([true, true]);
  // Asked twice, yet a single entry: a kept draft is reported once.
  expect(log.recent()).toMatchObject([{ sessionId: 'a', outcome: 'left_to_user' }]);
  // These backspaces bypass the manager, so only a look at the box can tell that the draft is
  // gone.
  terminals.manager.getSession('a')?.ptyProcess.write('\x7f'.repeat('half a sentence'.length));
  await eventually(() => !adapter.hasActiveDraft());
  expect(adapter.canOperateTerminal()).toBe(true);
});

test('unsent text that was completed or edited in its middle is still the user’s', async () => {
  userTypes('half a sentence');
  await shows(window, 'a', 'half a sentence');
  // Eight backspaces take "sentence" away, so the box now differs from what the user typed through
  // the manager.
  terminals.manager.getSession('a')?.ptyProcess.write(`${'\x7f'.repeat(8)}thought`);
  await untilBoxHolds('halfathought');
  const now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now + 90_000);
  expect([adapter.hasActiveDraft(), adapter.type('x')]).toEqual([true, false]);
});

test('what the Autopilot says is not run as a command', async () => {
  // Written past the manager, so the refusal has to come from what the box shows.
  terminals.manager.getSession('a')?.ptyProcess.write('!');
  await untilBoxHolds('!');
  expect(adapter.type('rm the old output')).toBe(false);
});

test('a prompt that the Autopilot takes over alarms nobody', async () => {
  controller.takesPromptsOver = true;
  userTypes('run it\r');
  await until('waiting_permission');
  expect(statusesOf(window, 'a').at(-1)).toMatchObject({
    reason: 'Autopilot is reviewing this request',
    notify: false,
  });
  // The permission prompt does not displace what the user had asked for.
  expect(terminals.manager.getSession('a')?.dashboardInstruction).toEqual({ id: 'run it', text: 'run it' });
});

test('what was decided for a terminal does not reach the one that replaced it', async () => {
  const old = adapter;
  // The new session has the same id, so the old adapter must notice that its own session is no
  // longer live.
  terminals.create('a', { forceRestart: true });
  const output = outputOf(window, 'a');
  expect([old.type('x'), old.approve(), old.sendKeys('x'), old.calibrateIdle('')]).toEqual([
    false,
    false,
    false,
    false,
  ]);
  // Nothing is awaited between the two readings, so a difference could only come from the old
  // adapter's calls.
  expect(outputOf(window, 'a')).toBe(output);
});
