/*
 * Runs the whole Autopilot against scripted agents and a scripted model, and checks that trouble
 * neither stalls a run nor lets it spin. Each test builds its own `BusyBench`, opens terminals,
 * starts a goal run, brings about one mishap and lets time go by with `bench.pass`. What counts is
 * where things stand afterwards: the agents' modes, what was submitted to them, the cards for the
 * user and the status of the run.
 */
import { expect, test, vi } from 'vitest';
import type { FakeTerminal } from './fakeTerminal';
import { BusyBench } from './goalBench';
import type { ScriptedCall } from './scriptedModel';

const MINUTE = 60_000;
const DOWN = () => new Error('connection refused');

/** From now on each of its turns takes two seconds. */
function keepWorking({ agent }: FakeTerminal): void {
  let turns = 0;
  // The mode is looked at when the two seconds are over, so a turn that has meanwhile stopped at a
  // question is not finished over it.
  const finishSoon = () =>
    setTimeout(() => agent.mode === 'working' && agent.finish(`Part ${++turns}.`), 2000);
  agent.onPrompt = finishSoon;
  agent.onAnswer = finishSoon;
}

test('while the server is gone few calls are made and the card stays; work goes on when it is back', async () => {
  const bench = new BusyBench();
  const [a, b] = [await bench.open('a'), await bench.open('b')];
  const run = await bench.start([a, b]);
  await bench.pass(MINUTE);
  // This is the function from the constructor of `GoalBench`, which chooses from `answers` by kind
  // of question. `DOWN` takes its place for all kinds at once, so it is kept to be put back.
  const { answer } = bench.model;
  bench.model.answer = DOWN;
  // Empties the list in place, so that the calls of the first minute do not count below.
  bench.model.requests.length = 0;
  a.agent.finish('The first part stands.');
  b.agent.askPermission('npm test');
  await bench.pass(10_000);
  const cards = bench.controller.listDecisions();
  expect(cards).toMatchObject([{ sessionId: 'b', kind: 'permission' }]);
  // Ten seconds are already over, so this makes ten minutes of outage. Comparing every second also
  // catches a card that goes away during a retry and comes back.
  for (let second = 10; second < 600; second++) {
    await bench.pass(1000);
    expect(bench.controller.listDecisions()).toEqual(cards);
  }
  for (const id of ['a', 'b']) {
    // The space after the id ends it, so another id that merely begins with the same letter would
    // not match.
    const calls = bench.model.requests.filter(({ userText }) =>
      userText.includes(`Triggering agent: ${id} `),
    );
    // More than 5 calls show that it has not given up; 15 in 600 seconds is one in 40 seconds on
    // average.
    expect(calls.length).toBeGreaterThan(5);
    expect(calls.length).toBeLessThanOrEqual(15);
  }
  bench.model.answer = answer;
  // Nothing announces that the model is back, so the time must be long enough for the next retry
  // to come by itself.
  await bench.pass(75_000);
  expect([a.agent.mode, b.agent.mode, run.status]).toEqual(['working', 'working', 'running']);
  expect(bench.controller.listDecisions()).toEqual([]);
});

test('a new goal does not wait for what a slow model thinks of the one before', async () => {
  const bench = new BusyBench();
  const a = await bench.open('a');
  bench.model.latencyMs = 3 * MINUTE;
  const run = await bench.start([a]);
  await bench.pass(10_000);
  // Not awaited, so the new run starts without waiting for the stop to settle.
  void bench.controller.stopGoalRun(run.id);
  bench.model.latencyMs = 1000;
  await bench.start([a]);
  // This ends about 20 seconds after the first start, while an answer for the old run would take
  // 180.
  await bench.pass(10_000);
  expect(a.agent.mode).toBe('working');
});

test('a review that breaks off does not keep the terminal from the next', async () => {
  const bench = new BusyBench();
  const a = await bench.open('a');
  await bench.start([a]);
  await bench.pass(10_000);
  // Only the next call throws; later ones reach the real method again.
  vi.spyOn(a.adapter, 'snapshot').mockImplementationOnce(() => {
    throw new Error('no screen');
  });
  a.agent.showDialog(' Name a colour:');
  await bench.pass(MINUTE);
  expect(a.agent.mode).toBe('working');
});

test('a request whose first rows looked like text in the input box is answered', async () => {
  const bench = new BusyBench();
  const a = await bench.open('a');
  await bench.start([a]);
  await bench.pass(10_000);
  a.agent.box = 'Dangerous command:';
  a.agent.show();
  await bench.pass(50);
  // Makes sure that the row was taken for a draft, without which the rest would prove nothing.
  expect(a.adapter.hasActiveDraft()).toBe(true);
  a.agent.box = '';
  a.agent.askPermission('npm test');
  await bench.pass(10_000);
  expect(a.agent.answers).toMatchObject([{ choice: 'yes', by: 'autopilot' }]);
});

test('a long run in which the user types now and then ends with a reason', async () => {
  const bench = new BusyBench();
  const a = await bench.open('a');
  keepWorking(a);
  const run = await bench.start([a]);
  // The status is checked before each minute, so one more press may still follow the end of the
  // run.
  for (let minute = 0; minute < 20 && run.status === 'running'; minute++) {
    await bench.pass(MINUTE);
    a.press('Mind the tests', '\r');
  }
  expect(a.agent.submitted.length).toBeGreaterThanOrEqual(50);
  expect(run).toMatchObject({ status: 'limit_reached', statusReason: expect.any(String) });
});

// An exit leaves the session live and shows only in the output; closing removes the session and
// calls `forget`.
test.each([
  ['exits', (terminal: FakeTerminal) => terminal.exitAgent()],
  ['is closed', (terminal: FakeTerminal) => terminal.close()],
])('when an agent %s the other goes on, and without any the run ends', async (_, leave) => {
  const bench = new BusyBench();
  const [a, b] = [await bench.open('a'), await bench.open('b')];
  keepWorking(b);
  const run = await bench.start([a, b]);
  await bench.pass(20_000);
  leave(a);
  const before = b.agent.submitted.length;
  await bench.pass(20_000);
  expect(b.agent.submitted.length).toBeGreaterThan(before);
  leave(b);
  await bench.pass(20_000);
  expect(run).toMatchObject({ status: 'blocked', statusReason: expect.stringContaining('exited') });
});

test.each([
  ['Enter', '\r'],
  ['approval', '1'],
])('a swallowed %s is pressed again, though a sweep comes every 100 ms', async (_, key) => {
  const bench = new BusyBench();
  const a = await bench.open('a');
  a.agent.swallow(key);
  a.agent.onPrompt = () => a.agent.askPermission('npm test');
  await bench.start([a]);
  bench.keepSweeping(100);
  await bench.pass(20_000);
  // The key is no longer waiting to be swallowed, so it was pressed once in vain; one submission
  // shows that pressing again did not send the prompt twice.
  expect([a.agent.willSwallow(key), a.agent.mode, a.agent.submitted.length]).toEqual([false, 'working', 1]);
});

test('two runs in one worktree take turns', async () => {
  const bench = new BusyBench();
  const [a, b] = [await bench.open('a'), await bench.open('b', { projectId: 'other' })];
  await bench.start([a]);
  await bench.start([b], { projectId: 'other' });
  await bench.pass(MINUTE);
  // The projects differ but the folder does not, so b must not have received a single key yet.
  expect([a.agent.mode, b.agent.log]).toEqual(['working', []]);
  bench.answers.turn = ({ userText }) =>
    userText.includes('Triggering agent: a ') ? { action: 'none' } : { action: 'answer', answer: 'Begin' };
  a.agent.finish('All done.');
  await bench.pass(15_000);
  expect(b.agent.submitted).toEqual(['Begin']);
});

test('a peer’s answer reaches the agent that waits for it, whatever starts its review, and again after a failure', async () => {
  const bench = new BusyBench();
  const agents = await Promise.all(['a', 'b', 'c', 'd'].map((id) => bench.open(id, { cwd: `/work/${id}` })));
  await bench.start(agents);
  await bench.pass(20_000);
  const asks: ScriptedCall = ['ask_agent', { agent_id: 'd', question: 'Do you write the list?' }];
  const waits: ScriptedCall = ['finish_turn_decision', { action: 'wait', reason: 'Others are at work' }];
  const reviewsOfA: string[] = [];
  // `push` returns the new length: the first review of a asks d and waits, while each later one is
  // recorded and then fails.
  bench.answers.turn = ({ userText }) => {
    if (!userText.includes('Triggering agent: a ')) return [waits];
    return reviewsOfA.push(userText) === 1 ? [asks, waits] : DOWN();
  };
  // a finishes last, so d is already at rest when a's question for it comes.
  for (const { agent } of agents.toReversed()) {
    agent.finish('The shop shows its prices, and the tests for them pass on every page. '.repeat(4));
    await bench.pass(4000);
  }
  await bench.pass(2000);
  agents[3]?.agent.finish('No, I write the cart.');
  await bench.pass(MINUTE);
  // The first review came before the answer. Each later one, retries included, must still carry
  // the reason and the answer.
  const [, ...later] = reviewsOfA;
  expect(later.length).toBeGreaterThan(1);
  for (const text of later) {
    expect(text).toContain('- Trigger reason: clarification_response');
    expect(text).toContain('-> A="No, I write the cart."');
  }
});
