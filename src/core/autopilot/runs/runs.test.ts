/*
 * Plays goal runs through on a bench with fake agents and scripted model answers: starting, the
 * completion check, the limits, Continue, a missing login and the goal file. A test opens
 * terminals, sets `bench.answers`, starts a run and lets time go by with `bench.pass`; then it
 * looks at the run, the cards and what the agents were sent. The tests of the goal file use real
 * temporary folders, partly with the store alone.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test } from 'vitest';
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { FakeAgent } from '../testing/fakeAgent';
import { BusyBench, GoalBench } from '../testing/goalBench';
import { AutopilotGoalStore } from './goalStore';

const MINUTE = 60_000;

test('a start is refused for what cannot take part, and for a project that has a goal', async () => {
  const bench = new GoalBench();
  const [a, b, gone] = [await bench.open('a'), await bench.open('b'), await bench.open('gone')];
  // A plain shell can be selected but does not count as an agent: alone it leaves nobody to start
  // with.
  const shell = await bench.open('shell', { agentType: 'shell' });
  gone.exitAgent();
  await bench.pass();
  await expect(bench.start([a], { goal: ' ' })).rejects.toThrow('describe the project goal');
  await expect(bench.start([])).rejects.toThrow('Select at least one');
  await expect(bench.start([shell])).rejects.toThrow('No eligible running');
  // Advanced mode refuses the whole selection over the shell, whereas the default mode further
  // down starts without it.
  await expect(bench.start([a, shell], { mode: 'advanced' })).rejects.toThrow('no longer available');
  await expect(bench.start([gone])).rejects.toThrow('Agent "gone" has already exited.');
  const elsewhere = await bench.open('elsewhere', { cwd: '/work/other' });
  // The path is looked up in the folder of the first agent selected, here /work/other, though the
  // second one works elsewhere.
  await expect(bench.start([elsewhere, a], { goal: 'Follow @docs/new.md' })).rejects.toThrow(
    'does not exist: /work/other/docs/new.md. In a goal, "@"',
  );
  // Without an "@" the draft notices the missing file as well, but answers with an error instead
  // of throwing.
  const draft = { projectId: 'shop', goal: 'docs/new.md', sessionId: 'a' };
  expect(await bench.controller.draftPlan(draft, bench.adapters())).toMatchObject({
    error: 'The goal names a file that does not exist: /work/shop/docs/new.md',
  });
  // The agent named twice takes part once, the shell is left out and level 5 is cut to 2. The
  // refused starts have used up no number, so this is G1.
  expect(await bench.start([a, shell, a], { level: 5 })).toMatchObject({
    tag: 'G1',
    level: 2,
    colorKey: 'indigo',
    participants: [{ sessionId: 'a' }],
  });
  // Two separate rules: an agent can be in one active goal only, and so can a project, even with
  // an agent that is free.
  await expect(bench.start([a])).rejects.toThrow('already participating in active Goal G1.');
  await expect(bench.start([b], { projectId: 'other' })).rejects.toThrow(
    'already has an active Autopilot Goal (G1)',
  );
});

describe('the completion check', () => {
  test.each([
    [{ status: 'completed' }, 'completed', 'settled and completed assigned work', 1],
    [{ status: 'blocked', reason: 'No board' }, 'blocked', 'No board', 1],
    [{ status: 'continue', reason: 'More' }, 'blocked', 'after repeated continuation checks: More', 3],
  ])('%j ends the run as %s', async (verdict, status, reason, checks) => {
    const bench = new GoalBench();
    bench.answers.completion = () => verdict;
    const run = await bench.start([await bench.open('a')]);
    await bench.pass(5 * MINUTE);
    expect([run.status, run.statusReason, bench.timesAsked('completion')]).toEqual([
      status,
      expect.stringContaining(reason),
      checks,
    ]);
  });

  test('without a verdict it is repeated ever more seldom, and goes on when the model is back', async () => {
    const bench = new GoalBench();
    bench.answers.completion = () => new Error('connection refused');
    const run = await bench.start([await bench.open('a')]);
    await bench.pass(10 * MINUTE);
    // Checks at a fixed short interval would go far beyond 15 in ten minutes.
    expect(bench.timesAsked('completion')).toBeLessThanOrEqual(15);
    const reasons = bench.entries.map(({ reason }) => reason);
    // The same failure is entered once, however often it is repeated.
    expect(reasons.filter((one) => one.includes('refused'))).toEqual(['Reviewer failed: connection refused']);
    expect(run.statusReason).toBe('connection refused');
    bench.answers.completion = () => ({ status: 'completed' });
    // The waiting time must not have grown so long that the next check falls outside these 77
    // seconds.
    await bench.pass(77_000);
    expect([run.status, run.statusReason]).toEqual(['completed', expect.stringContaining('settled')]);
  });

  test('a verdict counts for nothing when the user has typed meanwhile', async () => {
    const bench = new GoalBench();
    const a = await bench.open('a');
    // The key is pressed while the question is being answered, so the verdict is about a screen
    // that is no longer current.
    bench.answers.completion = () => {
      a.press('x');
      return { status: 'completed' };
    };
    const run = await bench.start([a]);
    await bench.pass(MINUTE);
    // The run goes on, and the typed draft keeps a second check from being made within the minute.
    expect([bench.timesAsked('completion'), run.status]).toEqual([1, 'running']);
  });
});

test('a long run ends with a reason, also when the user has typed in between', async () => {
  const bench = new GoalBench();
  const a = await bench.open('a');
  let step = 0;
  // Each answer differs from the one before: step 3 gives "Build 3333", step 12 "Build 12121212".
  // Otherwise repetition might end the run before the limit does.
  bench.answers.turn = () => ({
    action: 'answer',
    answer: `Build ${String(++step).repeat(4)}`,
    reason: 'Next',
  });
  a.agent.onPrompt = (text) =>
    setTimeout(() => {
      a.agent.finish(`Did ${text}`);
      // After every fifth prompt the user sends something too, 800 ms after the agent has
      // finished. That must not put off the limit for good.
      if (a.agent.submitted.length % 5 === 0) setTimeout(() => a.press('go on', '\r'), 800);
    }, 2000);
  const run = await bench.start([a], { level: 3 });
  await bench.pass(20 * MINUTE);
  expect(run).toMatchObject({ status: 'limit_reached', statusReason: expect.stringContaining('50') });
  // Nothing half typed is left in the agent's input at the end.
  expect(a.agent.box).toBe('');
});

test('a run whose agents have all gone is blocked without a question to the model', async () => {
  const bench = new GoalBench();
  const [a, b] = [await bench.open('a'), await bench.open('b')];
  // Both are at work when the run starts, so it can't be settled before they leave.
  for (const { agent } of [a, b]) agent.work();
  await bench.pass();
  const run = await bench.start([a, b]);
  // One agent exits in its terminal, the other's terminal is closed; both count as gone.
  a.exitAgent();
  b.close();
  await bench.pass();
  expect([run.status, run.statusReason]).toEqual([
    'blocked',
    expect.stringContaining('exited before completion'),
  ]);
});

test('Continue wakes an agent that the user has interrupted', async () => {
  const bench = new GoalBench();
  const a = await bench.open('a');
  bench.answers.turn = () => ({ action: 'answer', answer: 'Write the cart', reason: 'Next' });
  const run = await bench.start([a]);
  await bench.pass(10_000);
  // Ctrl+C. The minute after it shows that the Autopilot sends nothing more by itself.
  a.press('\x03');
  await bench.pass(MINUTE);
  expect(a.agent.submitted).toHaveLength(1);
  expect(await bench.controller.continueGoalRun(run.id)).toMatchObject({ ok: true });
  await bench.pass(20_000);
  expect(a.agent.submitted).toHaveLength(2);
});

/** Claude Code says so once, and nothing more until it works again. */
function missLogin(agent: FakeAgent, { terminals }: GoalBench): void {
  // An open dialog stays on the screen; then only the signal below tells of the missing login.
  if (agent.mode !== 'dialog') agent.show('failed', '● Please run /login');
  // The signal is an escape sequence in the terminal's output, not text that the agent shows.
  terminals[0]?.session.monitor.onData('\x1b]7501;state=blocked:kind=auth:app=claude-code\x07');
}

const ASKS_USER = { action: 'ask_user', question: 'Which colour?', reason: 'A matter of taste' };

// Each row holds a name, whether Continue gets the agent to work again, and what brings the card
// about.
test.each<[string, boolean, (agent: FakeAgent, bench: GoalBench) => void]>([
  [
    'the limit of answers in a row',
    true,
    (agent) => {
      // Every prompt ends in another question, so the Autopilot keeps answering until it has used
      // up its answers in a row.
      agent.onPrompt = () => setTimeout(() => agent.finish('Would you like me to go on?'), 1000);
      agent.finish('Would you like me to begin?');
    },
  ],
  ['a turn that has ended in an error', true, (agent) => agent.show('failed', '● Usage limit reached')],
  ['a login that is missing', true, missLogin],
  [
    'a login whose dialog is open',
    false,
    (agent, bench) => {
      agent.showDialog(' Select login method:', ' ❯ 1. With a subscription', '   2. With a key');
      missLogin(agent, bench);
    },
  ],
  ['a command', false, (agent) => agent.askPermission('sudo ls')],
  [
    'a question of the agent',
    false,
    (agent, bench) => {
      bench.answers.turn = () => ASKS_USER;
      agent.finish('Which colour?');
    },
  ],
])('Continue with a card about %s sets the agent going: %s', async (_, goesOn, stop) => {
  const bench = new BusyBench();
  // At first the reviewer leaves the matter to the user, which keeps a card open; before Continue
  // it is changed to type something.
  bench.answers.attention = () => [['finish_decision', { outcome: 'left_to_user', reason: 'Until 3 pm' }]];
  const terminal = await bench.open('a');
  const { agent } = terminal;
  // A working agent gets no prompt at the start, so the cause set up by `stop` is the first thing
  // to happen in the run.
  agent.work();
  await bench.pass();
  const run = await bench.start([terminal]);
  stop(agent, bench);
  await bench.pass(MINUTE);
  const [card] = bench.controller.listDecisions();
  // Taken before Continue, since some rows have had prompts by now.
  const count = agent.submitted.length;
  bench.answers.attention = () => [['type_text', { text: 'Go on' }]];
  expect(await bench.controller.continueGoalRun(run.id)).toMatchObject({ ok: true });
  // A card that asks something must survive as the very same card; the others are gone.
  expect(bench.controller.listDecisions()).toEqual(goesOn ? [] : [card]);
  // The answers in a row are counted anew in each row, also where the card stays.
  expect(bench.controller.autopilot.fsmParticipant('a')?.answers).toBe(0);
  await bench.pass(3000);
  // The card was read before Continue and still says pending, even where the list no longer holds
  // it.
  expect([card?.status, agent.submitted.length > count]).toEqual(['pending', goesOn]);
});

test.each<[string, string, (bench: GoalBench, run: GoalRun) => unknown]>([
  ['"Continue"', 'go on', ({ controller }, { id }) => controller.continueGoalRun(id)],
  [
    'A new goal',
    'new goal',
    async (bench, { id }) => {
      // The stop isn't awaited; the pass lets it take effect, as the project can have only one
      // active goal.
      void bench.controller.stopGoalRun(id);
      await bench.pass();
      await bench.start(bench.terminals);
    },
  ],
])(
  '%s tries once whether a missing login is there again, and else its card is back',
  async (_, told, act) => {
    const bench = new BusyBench();
    const terminal = await bench.open('a');
    const { agent } = terminal;
    agent.work();
    await bench.pass();
    const run = await bench.start([terminal]);
    // The login stays missing: each prompt is followed by the same failure one second later.
    agent.onPrompt = () => setTimeout(() => missLogin(agent, bench), 1000);
    missLogin(agent, bench);
    await bench.pass(MINUTE);
    const [card] = bench.controller.listDecisions();
    expect([card?.status, agent.submitted]).toEqual(['pending', []]);
    await act(bench, run);
    await bench.pass(5000);
    const [next] = bench.controller.listDecisions();
    // The reason is the same but the id is new: the old card was closed and the failed try has
    // raised another.
    expect([next?.autopilotReason, next?.id === card?.id]).toEqual([card?.autopilotReason, false]);
    await bench.pass(MINUTE);
    const tries = [expect.stringContaining(told)];
    // A further minute brings no second prompt, and the model isn't asked about it at all.
    expect([agent.submitted, bench.timesAsked('attention')]).toEqual([tries, 0]);
    // The id comes from the new card, because in the second row the first run has ended.
    await bench.controller.continueGoalRun(next?.goalRunId ?? '');
    await bench.pass(MINUTE);
    // Each Continue is good for exactly one more try.
    expect(agent.submitted).toEqual([...tries, ...tries]);
  },
);

describe('the goal file', () => {
  function folderWith(content?: string) {
    // A real folder for each test, removed when it finishes. Without content there is no goal file
    // in it.
    const folder = mkdtempSync(join(tmpdir(), 'pelm-goals-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const path = join(folder, 'autopilot-goals.json');
    if (content !== undefined) writeFileSync(path, content);
    return { folder, path };
  }

  test('brings a run back as stopped, without what is no record and with every figure', async () => {
    // Something that is no record stands at each level: among the runs, participants, commands,
    // messages and proposals.
    const chatMessages = [null, { proposals: [7, { status: 'pending' }] }];
    const run = {
      id: 'a',
      tag: 'g12',
      goal: 'Ship',
      status: 'running',
      statusReason: 'connection refused',
      participants: [null, { sessionId: 'a' }],
      commands: [3, {}],
      chatMessages,
    };
    // Of the three entries only the last remains: null is no record, and the id 5 is no text.
    const { folder, path } = folderWith(JSON.stringify({ runs: [null, { id: 5 }, run] }));
    const bench = new GoalBench(folder);
    const stopped = {
      status: 'stopped',
      statusReason: 'Application closed while Autopilot Goal was running.',
      reviewerLatencyMs: 0,
      participants: [{ workingMs: 0 }],
      commands: [{ offsetMs: 0, promptSent: '' }],
      chatMessages: [{ proposals: [{ status: 'cancelled' }] }],
    };
    expect(bench.controller.listGoalRuns()).toMatchObject([stopped]);
    // The damaged file is copied before the repaired list is written over it.
    expect(readdirSync(folder).filter((name) => name.includes('.invalid-'))).toHaveLength(1);
    await bench.start([await bench.open('a')]);
    const text = readFileSync(path, 'utf8');
    expect(JSON.parse(text)).toMatchObject({
      version: 1,
      runs: [{ tag: 'G13', status: 'running' }, stopped],
    });
    // The file is written in pieces, yet must be the same to the letter as if it had been turned
    // into JSON in one go.
    expect(text).toBe(`${JSON.stringify(JSON.parse(text), null, 2)}\n`);
    // No write may be under way when the folder is removed.
    await bench.controller.written();
  });

  test('holds what could not be written before, and never an older state than it did', async () => {
    const { folder } = folderWith();
    const away = `${folder}-away`;
    const runs = ['a', 'b'].map((id) => ({ id, goal: 'Ship', status: 'completed' }) as GoalRun);
    // A fresh store each time, so that the ids come from the disk and not from memory.
    const goals = () => new AutopilotGoalStore(folder).load().map(({ id }) => id);
    const store = new AutopilotGoalStore(folder);
    const failToSave = async (saved: GoalRun[]) => {
      // A file takes the folder's place, so writing fails until both are put back.
      renameSync(folder, away);
      writeFileSync(folder, '');
      store.save(saved);
      await store.written();
      rmSync(folder);
      renameSync(away, folder);
    };
    await failToSave(runs.slice(0, 1));
    expect(goals()).toEqual([]);
    // No new save is needed: asking for `written` tries the kept list again.
    await store.written();
    expect(goals()).toEqual(['a']);
    // Now an empty list is waiting. The save after it replaces that list, and the second `written`
    // would bring it to light if it had been kept.
    await failToSave([]);
    store.save(runs);
    await store.written();
    await store.written();
    expect(goals()).toEqual(['a', 'b']);
  });

  test('is kept aside when it is damaged, and left alone when it cannot be read', async () => {
    const damaged = folderWith('{"runs": [');
    expect(new AutopilotGoalStore(damaged.folder).load()).toEqual([]);
    // The damaged file was renamed, not copied, and no new one has been written in its place.
    expect(readdirSync(damaged.folder)).toEqual([expect.stringContaining('autopilot-goals.json.invalid-')]);

    const { folder, path } = folderWith();
    // A folder at the file's path makes reading fail in another way than a missing file does.
    mkdirSync(path);
    const store = new AutopilotGoalStore(folder);
    store.load();
    // Even with the path free again, this store writes nothing, since it doesn't know what the
    // file held.
    rmSync(path, { recursive: true });
    store.save([]);
    await store.written();
    expect(readdirSync(folder)).toEqual([]);
  });
});
