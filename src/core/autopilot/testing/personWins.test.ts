/*
 * Lets a user press keys in a terminal that the Autopilot steers, and checks both sides of the
 * rule: drafts, menus, answers and stops of the user are left alone, while keys that mean none of
 * these do not hold up the steering. Most tests begin with `atWork`, then let the agent finish or
 * ask, press keys before or after that, and let time pass. The proof is in what the agent received
 * and from whom, what is left in its input box, and how often the model was asked.
 */
import { expect, test } from 'vitest';
import type { FakeTerminal } from './fakeTerminal';
import { BusyBench } from './goalBench';

/** Each sets the Autopilot off on one of its ways to type, in a terminal whose agent works. */
const OCCASIONS: Record<string, (terminal: FakeTerminal, bench: BusyBench) => void> = {
  'a next step': ({ agent }) => agent.finish('Part one stands.'),
  'a permission': ({ agent }) => agent.askPermission('npm test'),
  'a dialog': ({ agent }) => agent.showDialog(' Pick a colour', ' ❯ 1. Red', '   2. Blue'),
  'a text for a dialog': ({ agent }, { answers }) => {
    // Replaces the Enter that `BusyBench` would press, so that the Autopilot has a text to type.
    answers.attention = () => [['read_terminal'], ['type_text', { text: 'Red', reason: 'Asked for' }]];
    agent.showDialog(' Name a colour:');
  },
  'a lost Enter': ({ agent }) => {
    // Comes before the finish, so that the Enter of the next step is the one that gets lost and
    // has to be repeated.
    agent.swallow('\r');
    agent.finish('Part one stands.');
  },
};

async function atWork() {
  const bench = new BusyBench();
  const a = await bench.open('a');
  const run = await bench.start([a]);
  await bench.pass(10_000);
  expect(a.agent.mode).toBe('working');
  // Only the log is emptied. `submitted` keeps the first step, "Do <1>", so a length of 2 in the
  // tests below means one further step.
  a.agent.log.length = 0;
  return { bench, a, run };
}

test.each(Object.entries(OCCASIONS))(
  'whenever a key comes on the way to %s, nothing follows it',
  async (_, begin) => {
    // Tries 36 moments, from 50 to 7925 ms, each on a new bench. As 225 does not divide a second,
    // the key falls on different points between sweeps.
    for (let afterMs = 50; afterMs < 8000; afterMs += 225) {
      const { bench, a } = await atWork();
      begin(a, bench);
      await bench.pass(afterMs);
      a.press('x');
      await bench.pass(35_000);
      // A key that comes between a text and its Enter is held back, and arrives behind them.
      const writers = a.agent.log.map(({ by }) => by);
      // Autopilot, autopilot, user passes; user, autopilot fails. If the key never arrived,
      // `indexOf` gives -1 and the slice holds at most the last other writer, which fails too.
      expect(writers.slice(writers.indexOf('user')), `after ${afterMs} ms`).toEqual(['user']);
    }
  },
);

test('a text that was called off does not go out with the next', async () => {
  const { bench, a } = await atWork();
  // The request appears 100 ms after the text is written, to get in before its Enter.
  a.agent.onWritten = ({ data }) =>
    data.includes('Do <2>') && setTimeout(() => a.agent.askPermission('ls'), 100);
  a.agent.finish('Part one stands.');
  await bench.pass(20_000);
  a.agent.finish('Listed.');
  await bench.pass(20_000);
  // The step called off had already used up number 2. Had its text stayed in the box, the last
  // entry would hold both.
  expect(a.agent.submitted).toEqual(['Do <1>', 'Do <3>']);
});

test('after Esc an empty line changes nothing: the agent rests until Continue', async () => {
  const { bench, a, run } = await atWork();
  for (const key of ['\x1b', '\r']) {
    a.press(key);
    await bench.pass(60_000);
  }
  // The empty line has not lifted the stop that Esc made; it takes `continueGoalRun` to do so.
  expect(bench.controller.autopilot.fsmParticipant('a')?.cancelledByUser).toBe(true);
  expect([a.agent.typedByAutopilot, run.participants[0]?.state]).toEqual([[], 'idle']);
  void bench.controller.continueGoalRun(run.id);
  await bench.pass(20_000);
  expect(a.agent.mode).toBe('working');
});

// Backspace (\x7f) leaves the box empty again. The left arrow (\x1b[D) begins with the same
// character as Esc but is no stop.
test.each([
  ['a letter taken back', 'x', '\x7f'],
  ['an arrow key', '\x1b[D'],
])('%s leaves nothing behind, and does not keep the next step away', async (_, ...keys) => {
  const { bench, a } = await atWork();
  a.press(...keys);
  await bench.pass(5000);
  a.agent.finish('Part one stands.');
  await bench.pass(5000);
  expect([a.agent.mode, a.agent.submitted.length]).toEqual(['working', 2]);
});

test.each([
  ['an empty line', '\r'],
  ['a letter taken back', 'x', '\x7f'],
])('after Esc %s wakes no agent, though the tool says nothing of the stop', async (_, ...keys) => {
  const { bench, a, run } = await atWork();
  a.agent.takesPromptBack = true;
  a.press('\x1b');
  await bench.pass();
  // Ctrl+U (\x15) first clears the prompt that Esc put back; otherwise the Enter would submit that
  // prompt again instead of an empty line.
  a.press('\x15', ...keys);
  await bench.pass(60_000);
  expect([a.agent.typedByAutopilot, run.status]).toEqual([[], 'running']);
});

test.each(['the user', 'the Autopilot'])(
  'a question that comes with the agent’s start, and that %s answers, is followed by the first step',
  async (who) => {
    const bench = new BusyBench();
    bench.model.latencyMs = 3000;
    const a = await bench.open('a');
    a.agent.askPermission('Trust this folder?');
    // The answer is to start no work here: the key is swallowed, and the hook below shows the
    // agent at rest instead.
    a.agent.swallow('1');
    a.agent.onWritten = ({ data }) => data === '1' && a.agent.show('idle');
    await bench.pass(1000);
    await bench.start([a]);
    await bench.pass(1000);
    // Down and up again leave the cursor where it was, so the user has touched the question before
    // answering it.
    if (who === 'the user') a.press('\x1b[B', '\x1b[A', '1');
    await bench.pass(20_000);
    expect([a.agent.submitted, bench.timesAsked('recovery')]).toEqual([['Do <1>'], 0]);
  },
);

/**
 * Each key is what is typed before the Enter that opens the menu. For the empty one that is
 * nothing, so a bare Enter opens it.
 */
const MENUS = {
  '': [' Background task', '', ' Status:  running', '', ' enter/space to close · esc to close'],
  '/config': [' Settings', '', ' ⌕ Search settings…', '', ' esc to go back'],
  '/theme': [' Theme', '', ' ❯ Light', '   Dark', '', ' ↑/↓ to navigate · enter to select · esc to cancel'],
};

test.each([
  ['/config', 'at work', '\r'],
  ['/config', 'done', '\x1b'],
  ['', 'done', '\x1b'],
  ['', 'at work', '\x1b'],
  ['/theme', 'at work', '\x1b'],
  ['/theme', 'done', '\r'],
])('%s, opened while the agent is %s, is left to the user until they close it', async (name, when, key) => {
  const { bench, a } = await atWork();
  Object.assign(a.agent.menus, MENUS);
  const finish = () => a.agent.finish('Part one stands.');
  // Counted before the agent finishes, so that a question about its reply would show in the
  // comparison below.
  const asked = bench.model.requests.length;
  if (when === 'done') finish();
  await bench.pass(500);
  // The spread presses the name letter by letter, as a person would; an empty name adds no keys.
  a.press(...name, '\r');
  await bench.pass();
  if (when === 'at work') finish();
  await bench.pass(100_000);
  expect([a.agent.typedByAutopilot, bench.model.requests.length]).toEqual([[], asked]);
  a.press(key);
  await bench.pass(20_000);
  expect([a.agent.mode, a.agent.submitted.length]).toEqual(['working', 2]);
});

test.each<[string, (terminal: FakeTerminal) => void]>([
  ['is done', ({ agent }) => agent.finish('Part one stands.')],
  ['is done beside a task in the background', doneBesideTask],
  ['asks', ({ agent }) => agent.showDialog(' Pick a colour', ' ❯ 1. Red', '   2. Blue')],
])(
  'a menu that is closed while the agent works has stopped nothing when the agent then %s',
  async (_, go) => {
    const { bench, a } = await atWork();
    Object.assign(a.agent.menus, MENUS);
    a.press('/config', '\r');
    await bench.pass(2000);
    // This Esc is meant for the menu. Taken for a stop of the agent, it would keep the Autopilot
    // from all that follows.
    a.press('\x1b');
    await bench.pass(2000);
    go(a);
    await bench.pass(20_000);
    // Answering a dialog takes a key and submits no new step, so the Autopilot's typing is checked
    // here and not `submitted`.
    expect([a.agent.mode, a.agent.typedByAutopilot.length > 0]).toEqual(['working', true]);
  },
);

/** Claude Code goes on reporting work then, and only the screen shows that it rests. */
function doneBesideTask({ agent, session }: FakeTerminal): void {
  // `agent.finish` is not called: the reply is put on the session directly, and after that only
  // the screen turns to idle.
  session.toldReply = 'Part one stands.';
  agent.show('idle', '● Part one stands.');
}

test('after a command that gives the agent no work, Escape does not end the steering', async () => {
  const { bench, a } = await atWork();
  a.agent.finish('Part one stands.');
  await bench.pass(500);
  // No menus are set up in this test, so the command opens nothing that the later Esc could close.
  a.press('/session', '\r');
  await bench.pass(1000);
  a.press('\x1b');
  await bench.pass(20_000);
  expect([a.agent.mode, a.agent.submitted.length]).toEqual(['working', 2]);
});

test('a question of the agent is none of the user’s menus, though it comes with a key or before a menu', async () => {
  const { bench, a } = await atWork();
  a.press('\x1b[D');
  await bench.pass(500);
  a.agent.showDialog(' Pick a colour', ' ❯ 1. Red', '   2. Blue');
  await bench.pass(20_000);
  expect(a.agent.mode).toBe('working');
  Object.assign(a.agent.menus, MENUS);
  a.press('/theme', '\r');
  await bench.pass(5000);
  a.agent.showDialog(' Pick a size', ' ❯ 1. Small', '   2. Large');
  await bench.pass(20_000);
  expect(a.agent.mode).toBe('working');
  a.agent.finish('Part one stands.');
  await bench.pass(20_000);
  // No key has closed "/theme" since the user opened it, so the next step is still held back,
  // until the Esc below.
  expect(a.agent.mode).toBe('done');
  a.press('\x1b');
  await bench.pass(20_000);
  expect(a.agent.mode).toBe('working');
});

test.each(['done', 'at work'])(
  'Escape that closes a list of completions does not end the steering of an agent that is %s',
  async (when) => {
    const { bench, a } = await atWork();
    const finish = () => a.agent.finish('Part one stands.');
    if (when === 'done') finish();
    else a.agent.swallow('\x1b');
    await bench.pass(500);
    // The Backspace removes the "@", so that no draft stands in the way of the next step.
    a.press('@', '\x1b', '\x7f');
    await bench.pass(5000);
    if (when === 'at work') finish();
    await bench.pass(20_000);
    expect([a.agent.mode, a.agent.submitted.length]).toEqual(['working', 2]);
  },
);

test('whoever has moved the cursor in a permission answers it', async () => {
  const { bench, a } = await atWork();
  bench.answers.permission = () => ({ decision: 'escalate' });
  a.agent.askPermission('npm test');
  await bench.pass(5000);
  // From now on a second question would be approved, so a request that is still open shows that
  // none was asked.
  bench.answers.permission = () => ({ decision: 'approve' });
  a.press('\x1b[B');
  await bench.pass(60_000);
  expect([a.agent.mode, bench.timesAsked('permission')]).toEqual(['permission', 1]);
});

test('a remark that the user adds to their answer to a permission is left to them', async () => {
  const { bench, a } = await atWork();
  bench.model.latencyMs = 3000;
  a.agent.askPermission('npm test');
  await bench.pass(2000);
  // The Tab comes after two seconds, while an answer takes three, so the approval arrives when the
  // user has already begun.
  a.press('\t');
  await bench.pass(60_000);
  expect([a.agent.mode, a.agent.typedByAutopilot]).toEqual(['permission', []]);
});

test.each([
  ['an arrow key', '\x1b[D'],
  ['a letter taken back', 'x', '\x7f'],
])('a command that the agent asks for again is a new request, also after %s', async (_, ...keys) => {
  const { bench, a } = await atWork();
  a.agent.askPermission('npm test');
  await bench.pass(10_000);
  a.press(...keys);
  await bench.pass(1500);
  // The command is the same as before, so its text cannot tell the new request from the one
  // already answered.
  a.agent.askPermission('npm test');
  await bench.pass(20_000);
  expect([a.agent.mode, a.agent.answers.length]).toEqual(['working', 2]);
});

test('a reply that speaks of an interruption is none, also where it begins a row with it', async () => {
  const { bench, a } = await atWork();
  a.agent.finish('I renamed the error to\nRequest interrupted');
  await bench.pass(5000);
  expect(a.agent.mode).toBe('working');
  // A recent key of the user must not turn the next reply, which also speaks of a stop, into one.
  a.press('x', '\x7f');
  await bench.pass(5000);
  a.agent.finish('It is now called\nAborted by user');
  await bench.pass(5000);
  expect([a.agent.mode, a.agent.submitted.length]).toEqual(['working', 3]);
});

// The box begins with "Do <1>" in all four cases, so the keys have to decide. Put back by the
// agent, the prompt may be replaced; once the user fetches it with the up arrow or adds "!" to it,
// it is theirs.
test.each([
  ['Esc', ['\x1b'], true],
  ['a letter taken back and Esc', ['x', '\x7f', '\x1b'], true],
  ['Esc and the arrow key for it', ['\x1b', '\x15', '\x1b[A'], false],
  ['Esc and a change', ['\x1b', '!'], false],
])('a prompt that the agent puts back at %s: Continue replaces it: %s', async (_, keys, replaces) => {
  const { bench, a, run } = await atWork();
  a.agent.takesPromptBack = true;
  for (const key of keys) {
    a.press(key);
    await bench.pass();
  }
  await bench.pass(60_000);
  expect([a.agent.box.startsWith('Do <1>'), a.agent.typedByAutopilot]).toEqual([true, []]);
  expect(await bench.controller.continueGoalRun(run.id)).toMatchObject({ ok: replaces });
  await bench.pass(20_000);
  expect(a.agent.submitted).toEqual(replaces ? ['Do <1>', 'Do <2>'] : ['Do <1>']);
});

test('Continue says that a text of the user is in the way, and the steering goes on once that is cleared', async () => {
  const { bench, a, run } = await atWork();
  a.agent.finish('Part one stands.');
  a.press('My own');
  await bench.pass(20_000);
  expect(await bench.controller.continueGoalRun(run.id)).toMatchObject({
    error: expect.stringMatching(/^a currently has an active user draft/),
  });
  await bench.pass(20_000);
  expect(a.agent.box).toBe('My own');
  // Clearing the box is enough: Continue was refused before and is not called again.
  a.press('\x15');
  await bench.pass(20_000);
  expect(a.agent.submitted).toEqual(['Do <1>', 'Do <2>']);
});

test('Continue goes on after a draft that the user has deleted', async () => {
  const { bench, a, run } = await atWork();
  a.press('x', '\x15');
  await bench.pass(5000);
  a.agent.finish('Part one stands.');
  await bench.pass(20_000);
  void bench.controller.continueGoalRun(run.id);
  await bench.pass(40_000);
  expect(a.agent.mode).toBe('working');
});

test('the Enter for a dialog that has gone does not submit the draft below it', async () => {
  const { bench, a } = await atWork();
  bench.answers.attention = () => [['type_text', { text: 'Red', reason: 'Asked for' }]];
  a.agent.box = 'My own words';
  // The dialog goes 50 ms after the text, to be gone before the Enter. An Enter sent now would
  // submit the user's words.
  a.agent.onWritten = () => setTimeout(() => a.agent.work(), 50);
  a.agent.showDialog(' Name a colour:', ' Enter to select');
  await bench.pass(20_000);
  expect([a.agent.typedByAutopilot, a.agent.box]).toEqual([['Red'], 'My own words']);
});

test('Esc is respected, and after a short new task the steering goes on', async () => {
  const { bench, a, run } = await atWork();
  a.press('\x1b');
  await bench.pass(600_000);
  expect([a.agent.typedByAutopilot, run.status]).toEqual([[], 'running']);
  // With no next step to give, the review of the user's own task can end the run instead of
  // prolonging it.
  bench.answers.turn = () => ({ action: 'none' });
  a.press('Say hi', '\r');
  await bench.pass();
  a.agent.finish('Hi.');
  await bench.pass(10_000);
  expect(run.status).toBe('completed');
});

test('an agent that is launched again after its exit is left to the user', async () => {
  const { bench, a, run } = await atWork();
  const b = await bench.open('b');
  void bench.controller.stopGoalRun(run.id);
  // The new run has a second agent, so that it does not end when a exits.
  const both = await bench.start([a, b]);
  a.exitAgent();
  await bench.pass(2000);
  a.relaunchAgent();
  await bench.pass(2000);
  a.press('My own task', '\r');
  await bench.pass();
  a.agent.askPermission('npm test');
  await bench.pass(20_000);
  // Nobody steers a any more, so its request is passed on to the user as an alert. Its state below
  // stays "exited" in spite of the relaunch.
  expect([a.alerts, a.agent.typedByAutopilot]).toEqual([['Do you want to proceed?'], []]);
  expect(both).toMatchObject({
    status: 'running',
    participants: [{ state: 'exited' }, { state: 'working' }],
  });
});

/** The keys do not tell that these stand in the input box. */
const DRAFTS: Record<string, (terminal: FakeTerminal, bench: BusyBench) => Promise<void>> = {
  'Go on': async (a, bench) => {
    a.agent.swallow('\r');
    // The Enter is lost, so the Backspace takes the "x" from the box and "Go " remains, whereas
    // the keys look like a submitted line and a Backspace in an empty box.
    a.press('Go x', '\r', '\x7f');
    a.agent.finish('Part none stands.');
    await bench.pass(70_000);
    a.agent.work();
    await bench.pass();
    a.onAutopilotInput = () => {
      // Takes itself off first, so that "on" is typed only once, however often the Autopilot
      // writes.
      a.onAutopilotInput = () => {};
      a.press('on');
    };
    a.agent.askPermission('npm test');
    // The up arrow brings back an earlier prompt. Its words are the Autopilot's own, so they do
    // not show that the user put them there.
    await bench.pass(10_000);
  },
  'Do <1>': async (a) => a.press('\x1b[A'),
};

test.each(Object.entries(DRAFTS))('%j stays alone in the box, however old it is', async (draft, write) => {
  const { bench, a } = await atWork();
  await write(a, bench);
  await bench.pass();
  a.agent.finish('Part one stands.');
  await bench.pass(70_000);
  // A second round of work and finish gives the Autopilot another occasion to type into the box or
  // submit it.
  a.agent.work();
  await bench.pass();
  a.agent.finish('Part two stands.');
  await bench.pass(20_000);
  expect(a.agent.box).toBe(draft);
});

test('a draft that a dialog hides stays alone in the box, however old it is', async () => {
  const { bench, a } = await atWork();
  a.agent.finish('Part one stands.');
  await bench.pass();
  a.press('My own words');
  a.agent.work();
  await bench.pass(70_000);
  bench.answers.attention = () => [['read_terminal'], ['type_text', { text: 'Red', reason: 'Asked for' }]];
  bench.model.latencyMs = 1000;
  a.agent.showDialog(' Pick a colour', ' ❯ 1. Red', '   2. Blue');
  // The model needs a second and the dialog is gone after 600 ms, so the text "Red" would land in
  // the draft beneath it.
  await bench.pass(600);
  a.agent.work();
  await bench.pass(20_000);
  expect([a.agent.typedByAutopilot, a.agent.box]).toEqual([[], 'My own words']);
});
