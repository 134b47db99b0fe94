/*
 * Plays the chat's proposal cards against a `GoalBench`, checking both the answer to a press and
 * what it leaves on the card, the run and the agent. `proposed` opens one session, starts a goal
 * there and writes a single card straight into the run's chat. A press that has to wait for typing
 * is kept as a promise while `bench.pass` moves things on, and awaited only afterwards.
 */
import { expect, test } from 'vitest';
import type { GoalChatProposal } from '../../../shared/autopilot/chat';
import { GoalBench } from '../testing/goalBench';

/** A run that rests and does not end, with one card in its chat. */
async function proposed(
  facts: Pick<GoalChatProposal, 'kind'> & Partial<GoalChatProposal>,
  goal = 'Add a cart',
) {
  const bench = new GoalBench();
  bench.answers.completion = () => 'No idea';
  const a = await bench.open('a');
  const run = await bench.start([a], { goal });
  await bench.pass(5000);
  const card: GoalChatProposal = {
    id: 'card',
    title: '',
    summary: '',
    reason: 'Asked for',
    status: 'pending',
    sessionId: 'a',
    ...facts,
  };
  // The card goes in as the same object that is returned, so a test reads from `card` whatever the
  // controller has written on it.
  run.chatMessages = [{ id: 'reply', role: 'assistant', at: '', text: '', proposals: [card] }];
  const press = (decision: 'confirm' | 'cancel' = 'confirm', editedText?: string) =>
    bench.controller.confirmGoalChatProposal({
      goalRunId: run.id,
      messageId: 'reply',
      proposalId: 'card',
      decision,
      editedText,
    });
  return { bench, a, run, card, press };
}

test('an instruction waits for an idle agent, and pressed twice it is sent once', async () => {
  const { bench, a, card, press } = await proposed({ kind: 'steer_agent', text: 'Add tests' });
  a.agent.work();
  await bench.pass();
  expect(await press()).toMatchObject({
    error: expect.stringContaining('currently running'),
    proposal: { status: 'pending' },
  });
  a.agent.finish('Looked around');
  await bench.pass(5000);
  // Neither press is awaited before the other begins, so the card is still pending for both at
  // first. One must lose later, when its turn comes. The line break in the edited text becomes a
  // space, in the terminal and on the card.
  const answers = Promise.all([press('confirm', 'Add\nmore tests'), press()]);
  await bench.pass(5000);
  expect(await answers).toMatchObject([{ ok: true }, { ok: false }]);
  expect([a.agent.submitted, card.status, card.text]).toEqual([
    ['Add more tests'],
    'executed',
    'Add more tests',
  ]);
});

test('an instruction whose run is stopped before Enter is taken back', async () => {
  const { bench, a, run, card, press } = await proposed({ kind: 'steer_agent', text: 'Add tests' });
  const answer = press();
  // Long enough for the delivery to begin, too short for Enter to be pressed; the stop has to fall
  // between the two.
  await bench.pass(100);
  void bench.controller.stopGoalRun(run.id);
  await bench.pass(3000);
  expect(await answer).toMatchObject({ error: expect.stringContaining('Submission aborted') });
  expect([a.agent.submitted, a.agent.box, card.status, run.commands.at(-1)?.delivery]).toEqual([
    [],
    '',
    'failed',
    'uncertain',
  ]);
});

test('guidance is appended once, says when it was cut, and has the agents looked at again', async () => {
  const { bench, run, card, press } = await proposed(
    { kind: 'update_goal', updateMode: 'append', text: 'And a checkout' },
    'x'.repeat(3990),
  );
  const before = bench.timesAsked('turn');
  // The second press reads "executed" and not "being processed": this text names no file, so the
  // first press closes its card without waiting for anything.
  expect(await Promise.all([press(), press()])).toMatchObject([
    { ok: true },
    { error: 'This proposed action is already executed.' },
  ]);
  // 3990 characters, two line breaks and the 8 of "And a ch" make 4000, the limit; the last 6 of
  // "And a checkout" are lost.
  expect([run.goal.slice(3990), card.resultNote]).toEqual([
    '\n\nAnd a ch',
    expect.stringContaining('was cut'),
  ]);
  await bench.pass(5000);
  expect(bench.timesAsked('turn')).toBe(before + 1);
});

test('a goal that its agents could not read is refused, and the card stays', async () => {
  const { run, card, press } = await proposed({ kind: 'update_goal', text: 'Follow @gone.md' });
  expect(await press()).toMatchObject({ ok: false, error: expect.stringContaining('does not exist') });
  expect([run.goal, card.status]).toEqual(['Add a cart', 'pending']);
  // Without the @ the name is plain text and no file is looked for. That this press works also
  // shows that the refusal has left the card usable.
  expect(await press('confirm', 'Follow gone.md')).toMatchObject({ ok: true });
});

test('a file that the goal has named before may be gone when more is added', async () => {
  const { run, press } = await proposed({
    kind: 'update_goal',
    updateMode: 'append',
    text: 'Also write a test',
  });
  // Set on the run directly, so the name counts as known when the card is pressed, though no such
  // file was made.
  run.goal = 'Work off @TODO.md and delete it';
  expect(await press()).toMatchObject({ ok: true });
  expect(run.goal).toMatch(/Also write a test$/);
});

test('a card "Resume" stays open while a text of the user is in the way', async () => {
  const { bench, a, card, press } = await proposed({ kind: 'resume_goal' });
  // No Enter follows, so the words stay in the input box as a draft; the '\r' further down sends
  // them and clears the way.
  a.press('Mind the');
  await bench.pass();
  expect(await press()).toMatchObject({ ok: false, error: expect.stringContaining('draft') });
  expect(card.status).toBe('pending');
  a.press(' tests', '\r');
  await bench.pass();
  // The entries are evaluated in order, so `card.status` is read after the press has been
  // answered.
  expect([await press(), card.status]).toMatchObject([{ ok: true }, 'executed']);
});

// Each row holds the kind, the decision, the card's status afterwards and the run's. Cancelling a
// "stop" card touches the card alone.
test.each([
  ['stop_goal', 'confirm', 'executed', 'stopped'],
  ['stop_goal', 'cancel', 'cancelled', 'running'],
  ['resume_goal', 'confirm', 'executed', 'running'],
] as const)('%s, on %s, is %s and leaves the run %s', async (kind, decision, cardStatus, runStatus) => {
  const { bench, run, card, press } = await proposed({ kind });
  void press(decision);
  await bench.pass();
  expect([card.status, run.status]).toEqual([cardStatus, runStatus]);
});
