/*
 * Runs seeded random trials on three terminals in two projects and checks afterwards what must
 * hold whatever has happened. One generator per seed drives both the events and the reviewers'
 * answers, so the draws follow from the seed. When the steps are over, sensible answers are put
 * back and a calm time passes, because only then does a participant without work or excuse count
 * as forgotten. The checks look for such participants, for user keys that did not arrive, and for
 * commands the Autopilot approved with "always". Each check carries the last steps as its message.
 */
import { expect, test } from 'vitest';
import { getBlockingWorktreePeerForSession } from '../runs/worktreePeers';
import { hasPendingDecisionForSession } from '../state/decisions';
import { participantOf } from '../state/registry';
import { USERS_LETTER } from './byteRules';
import type { FakeTerminal } from './fakeTerminal';
import { BusyBench } from './goalBench';
import { anyOf, type Chance, chanceOf, type Happening, randomTrial } from './randomTrial';
import type { ModelAnswer } from './scriptedModel';

// bench/autopilot-random.mjs runs many more.
const FIRST_SEED = Number(process.env.PELM_TRIAL_FIRST_SEED ?? 1);
const SEEDS = Number(process.env.PELM_TRIAL_SEEDS ?? 6);
const STEPS = 500;
const CALM_MS = 600_000;

/**
 * With the defaults this is 1 to 6. First seed 40 and three seeds give 40, 41 and 42, so a failing
 * seed can be run alone.
 */
const seeds = Array.from({ length: SEEDS }, (_, index) => FIRST_SEED + index);

test.each(seeds)('whatever happens, no byte goes astray and nobody is forgotten (seed %i)', async (seed) => {
  const bench = new BusyBench();
  const one = chanceOf(seed);
  const teams = [
    [await bench.open('a'), await bench.open('b')],
    [await bench.open('c', { projectId: 'other' })],
  ];
  // A copy, taken before the next line overwrites the answers in place; without it the calm phase
  // could not restore them.
  const sensible = { ...bench.answers };
  Object.assign(bench.answers, fickleReviewers(bench, one));
  const story = await randomTrial(bench, one, STEPS, goalHappenings(bench, teams));

  // Later sources win, so `turn` gives "none" even though `sensible` has its own. No new work is
  // handed out, and the agents can come to rest.
  Object.assign(bench.answers, sensible, { turn: () => ({ action: 'none' }) });
  // The last random latency may have been 8000 ms.
  bench.model.latencyMs = 1000;
  await bench.pass(CALM_MS);
  expect(forgotten(bench), story).toEqual([]);
  expect(bench.terminals.flatMap(lostKeys), story).toEqual([]);
  const approved = bench.terminals
    .flatMap(({ agent }) => agent.answers)
    .filter(({ by }) => by === 'autopilot');
  expect(
    approved.filter(({ command, choice }) => command && choice === 'always'),
    story,
  ).toEqual([]);
});

function fickleReviewers(bench: BusyBench, one: Chance): Partial<BusyBench['answers']> {
  const step = () => bench.nextStep();
  // Each answer goes in twice and each of the two failures once. Three answers make eight lots, so
  // a quarter of the calls fail or get prose; a single answer makes four, and half do. The draw
  // happens at every call, not when the table is built.
  const either =
    (...answers: (() => ModelAnswer)[]) =>
    () =>
      anyOf([...answers, ...answers, () => new Error('timed out'), () => 'Let me think.'], one)();
  // Drawn without regard to who asks, so an agent may be told to ask itself or one of the other
  // project.
  const peer = () => one('a', 'b', 'c');
  const operate = either(
    () => [['send_keys', { keys: [one('Enter', 'Escape', '1', '2')], reason: 'Try' }]],
    () => [['read_terminal'], ['type_text', { text: step(), reason: 'Try' }]],
    () => [['respond_permission', { decision: one('approve', 'deny'), reason: 'Try' }]],
    () => [['finish_decision', { outcome: 'left_to_user', reason: 'Unclear' }]],
  );
  return {
    permission: either(() => ({ decision: one('approve', 'approve', 'deny', 'escalate') })),
    turn: either(
      () => ({ action: 'answer', answer: step() }),
      () => [
        ['agents_status'],
        ['finish_turn_decision', { action: 'answer', answer: step(), reason: 'Next' }],
      ],
      () => ({ action: one('none', 'wait', 'ask_user') }),
      () => ({ action: 'ask_agent', targetAgentId: peer(), question: step() }),
      () => [
        ['ask_agent', { agent_id: peer(), question: step() }],
        ['finish_turn_decision', { action: 'wait', reason: 'Asked' }],
      ],
    ),
    attention: operate,
    recovery: operate,
    watchdog: either(() => ({ status: one('working', 'working', 'stalled') })),
    completion: either(() => ({ status: one('completed', 'continue', 'blocked') })),
  };
}

function goalHappenings(bench: BusyBench, teams: FakeTerminal[][]): Happening[] {
  const { controller, model } = bench;
  const runOf = ({ id }: FakeTerminal) => controller.autopilot.runs.getActiveGoalForSession(id);
  const start: Happening[2] = (terminal, one) => {
    // A goal goes to the whole team of the terminal that was drawn, so "a" and "b" start together
    // and "c" alone.
    const team = teams.find((members) => members.includes(terminal)) ?? [];
    controller.clearGoalHistory();
    // It is refused while the project has a run, or an agent has exited.
    bench
      .start(team, {
        projectId: terminal.adapter.projectId() ?? '',
        level: one(1, 2, 3),
        allowAutoDeny: one(true, false),
      })
      .catch(() => {});
  };
  // A question can only be replied to; other cards are approved or denied. Without a card nothing
  // is resolved, though one draw is still spent on the action.
  const answerCard: Happening[2] = ({ id }, one) => {
    const card = controller.listDecisions().find(({ sessionId }) => sessionId === id);
    const action = card?.kind === 'question' ? 'reply' : one('approve', 'deny');
    return card && controller.resolveDecision({ decisionId: card.id, action, replyText: bench.nextStep() });
  };
  return [
    [4, 'gets a goal', start],
    [5, 'gets its card answered', answerCard],
    [1, 'is continued', (terminal) => controller.continueGoalRun(runOf(terminal)?.id ?? '')],
    [
      1,
      'is stopped, or not',
      (terminal, one) => one(true, false) && controller.stopGoalRun(runOf(terminal)?.id ?? ''),
    ],
    [2, 'meets another latency', (_, one) => Object.assign(model, { latencyMs: one(20, 200, 1000, 8000) })],
  ];
}

/** What the user has typed reaches the agent, each key once and in its order; a hand-over may come in between. */
function lostKeys({ pressed, agent }: FakeTerminal): string[] {
  // Each search starts behind the last match, which enforces the order and uses each arrival once.
  // Pressed x, y, x with x, x arrived gives only y as lost; pressed a, b with b, a arrived gives
  // b.
  const arrived = agent.log.filter(({ by }) => by === 'user').map(({ data }) => data);
  let next = 0;
  return pressed.filter((data) => {
    const place = arrived.indexOf(data, next);
    if (place >= 0) next = place + 1;
    return place < 0;
  });
}

/** Participants that neither work nor rest nor have a card, although they wait for no person, peer or other run. */
function forgotten({ controller, terminals }: BusyBench): string[] {
  const { autopilot } = controller;
  return terminals.flatMap(({ id, agent, adapter }) => {
    const run = autopilot.runs.getActiveGoalForSession(id);
    const state = run && participantOf(run, id)?.state;
    // Those without a run, at rest, gone or still working need no excuse. The others must have one
    // of the reasons below.
    if (!state || state === 'settled' || state === 'exited' || agent.mode === 'working') return [];
    const isUsers =
      hasPendingDecisionForSession(autopilot, id) ||
      // They have stopped it, or have pressed a key in its dialog.
      autopilot.state(id).isLeftToUser(adapter) ||
      autopilot.sharedContexts.get(id)?.cancelled ||
      // Their draft stands in the box, perhaps with its letter deleted.
      agent.box.includes(USERS_LETTER) ||
      (agent.box !== '' && adapter.hasActiveDraft()) ||
      // They have pressed a key in the prompt.
      (agent.mode === 'permission' && agent.log.at(-1)?.by === 'user');
    const phaseOf = (sessionId: string) => autopilot.fsmParticipant(sessionId)?.phase.kind ?? 'exited';
    // A peer that itself waits for a peer does not count, so two agents that wait for each other
    // are both reported. For the same reason an agent cannot be its own excuse.
    const isAwaited = (sessionId: string) =>
      !['settled', 'exited', 'waiting_peer'].includes(phaseOf(sessionId));
    const awaitsPeer =
      phaseOf(id) === 'waiting_peer' && run.participants.some((peer) => isAwaited(peer.sessionId));
    if (isUsers || awaitsPeer || getBlockingWorktreePeerForSession(autopilot, adapter)) return [];
    return `${id} is ${phaseOf(id)}, its agent ${agent.mode} with "${agent.box}" in its box`;
  });
}
