/*
 * Runs askAgent and the delivery of its question end to end on a Bench with two terminals, a and
 * b, in one run. A test asks from a, moves the time on with bench.pass or has bench.sweep look for
 * waiting work, and then reads what reached b's terminal and how the clarification ended. The
 * cases differ in what stands between the question and its Enter: a busy agent, an open decision,
 * a draft, a held worktree, a permission prompt or a run that stops.
 */
import { expect, test } from 'vitest';
import { createUserDecision } from '../state/decisions';
import { Bench } from '../testing/bench';
import { steeringAlone } from '../testing/steeringAlone';
import { askAgent } from './askAgent';

const QUESTION = 'Do you write the login tests?';
const TYPED = `[Autopilot clarification request — answer briefly without modifying files or starting new work]: ${QUESTION}`;

/**
 * A fresh bench for each test, so no attempts, clarifications or typed text carry over. The asker
 * is a in every call, and the target is b unless the test names another.
 */
async function team() {
  const bench = new Bench(steeringAlone);
  const { autopilot, started, startRun } = bench.controller;
  const [a, b] = [await bench.open('a'), await bench.open('b')];
  const run = startRun(a, b);
  const ask = (target = 'b', question = QUESTION) => askAgent(autopilot, 'a', target, question, '');
  // A Map keeps insertion order, so the last value is the newest clarification, also after an
  // earlier one has expired.
  const asked = () => [...autopilot.clarifications.values()].at(-1);
  return { bench, autopilot, started, startRun, a, b, run, ask, asked };
}

test('a question is typed once, and its answer wakes the one who asked', async () => {
  const { bench, started, b, run, ask, asked } = await team();
  expect(ask()).toMatchObject({ ok: true, status: 'sent' });
  // The repeat comes before any time has passed, and b still gets the text just once.
  expect(ask()).toMatchObject({ ok: true, deduplicated: true });
  await bench.pass();
  expect(b.agent.submitted).toEqual([TYPED]);
  b.agent.finish('Yes, they are half done.');
  await bench.pass(3000);
  expect(asked()?.status).toBe('answered');
  // The second word is the session that is woken: a, who asked, and not b, who answered.
  expect(started).toEqual([expect.stringMatching(/^turn a clarification_response .*half done\.$/)]);
  expect(run.commands).toMatchObject([{ kind: 'clarification', delivery: 'sent' }]);
});

test('a busy agent is asked when its turn is over, or not at all after five minutes', async () => {
  const { bench, autopilot, b, ask, asked } = await team();
  b.agent.work();
  await bench.pass();
  expect(ask()).toMatchObject({ status: 'queued' });
  // Set by hand, so that the last check can see the expiry put it back to false.
  autopilot.state('a').waitingForPeer = true;
  // 301 seconds, one more than the five minutes after which the sweep lets a queued question
  // expire.
  await bench.pass(301_000);
  bench.sweep();
  expect([asked()?.status, autopilot.state('a').waitingForPeer, b.agent.log]).toEqual(['expired', false, []]);
  // The expired question does not block a new one. One text in the box at the end shows that only
  // the second was delivered.
  ask();
  b.agent.finish('Done.');
  await bench.pass(1000);
  expect(b.agent.submitted).toEqual([TYPED]);
});

test('an agent that waits for the user is asked when they have answered', async () => {
  const { bench, autopilot, b, ask } = await team();
  const card = createUserDecision(autopilot, b.adapter, {
    kind: 'question',
    triggerSource: 'agent_question',
  });
  expect(ask()).toMatchObject({ status: 'queued' });
  bench.sweep();
  await bench.pass();
  // Neither a sweep nor passing time gets past the open card.
  expect([b.agent.log, card.status]).toEqual([[], 'pending']);
  card.status = 'resolved_by_user';
  bench.sweep();
  await bench.pass();
  expect(b.agent.submitted).toEqual([TYPED]);
});

test('nothing is typed into a draft, or into a worktree that another run holds', async () => {
  const { bench, startRun, b, ask } = await team();
  b.press('wait');
  await bench.pass();
  expect(ask()).toMatchObject({ status: 'queued' });
  const other = await bench.open('other');
  startRun(other);
  // From here the other run's agent is at work, so b stays blocked even after its draft has gone
  // out and its own turn is over.
  other.agent.work();
  b.press('\r');
  await bench.pass();
  ask();
  b.agent.finish('Waiting.');
  await bench.pass(5000);
  bench.sweep();
  expect(b.agent.typedByAutopilot).toEqual([]);
});

test('sweeps between the text and its check disturb neither', async () => {
  const { bench, autopilot, started, b, ask } = await team();
  // The agent ignores Enter, so the question stays unconfirmed while the sweeps go on.
  b.agent.swallow('\r');
  ask();
  bench.keepSweeping(100);
  await bench.pass(3000);
  // One text and one Enter: no sweep has typed either of them again.
  expect(b.agent.typedByAutopilot).toEqual([TYPED, '\r']);
  expect(autopilot.state('b').confirmTimer).toBeDefined();
  expect(started.filter((review) => review.split(' ')[1] === 'b')).toEqual([]);
});

test('a prompt that comes up before Enter gets none, and the text does not go out with the next', async () => {
  const { bench, b, ask, asked } = await team();
  ask();
  // The text is in the box but Enter is still due. Sent now, it would answer the permission
  // prompt.
  b.agent.askPermission('sudo reboot');
  await bench.pass(2000);
  expect([b.agent.answers, asked()?.status]).toEqual([[], 'cancelled']);
  b.agent.finish('Never mind.');
  await bench.pass(2000);
  ask('b', 'And now?');
  await bench.pass(3000);
  // Equality, not containment: leftover text of the first question in front of the second would
  // fail here.
  expect(b.agent.submitted).toEqual([TYPED.replace(QUESTION, 'And now?')]);
});

test('a run that ends before Enter takes its text back', async () => {
  const { bench, b, run, ask, asked } = await team();
  ask();
  run.status = 'stopped';
  await bench.pass(3000);
  expect([b.agent.submitted, b.agent.box]).toEqual([[], '']);
  expect(asked()?.reason).toBe('Target terminal Autopilot was disabled before Enter could be sent');
});

test('who may not be asked', async () => {
  const { bench, autopilot, ask } = await team();
  await bench.open('outsider');
  await bench.open('shell', { agentType: 'shell' });
  // Puts b at its cap for the last ask. The first ask also goes to b, yet is refused for its blank
  // question, so that check comes earlier.
  Object.assign(autopilot.sharedContexts.get('b') ?? {}, { clarificationAttempts: 2 });
  const refusals = [ask('b', ' \x07'), ask('a'), ask('gone'), ask('shell'), ask('outsider'), ask()];
  expect(refusals.map((refusal) => !refusal.ok && refusal.error)).toEqual(
    ['non-empty', 'itself', 'is not active', 'plain shell', 'active Goal G1', 'attempt cap (2)'].map(
      (words) => expect.stringContaining(words),
    ),
  );
  expect(autopilot.clarifications.size).toBe(0);
});
