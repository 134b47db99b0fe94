/*
 * Tests the state machine from outside, by sending events and looking at the states, phases and
 * effects that come back. The `Machine` helper keeps the state between events and fills in the
 * current epochs, so a test reads as a course of events. Most tests play one such course; one
 * checks the queue around the reducer, and the last sends random events and checks invariants
 * after every step. No terminals, timers or models are needed, because the machine takes the time
 * as an argument and returns effects instead of carrying them out.
 */
import { expect, test } from 'vitest';
import type { ControllerEffect, ControllerEvent, GoalEvents, Verdict } from './events';
import { CONTROLLER_SESSION, findWorktreeLeaseHolder } from './lease';
import { GoalRunFsmQueue, reduceControllerEvent } from './machine';
import { brokenInvariants, randomEvent, seededRandom } from './randomEvents.fixture';
import { createEmptyControllerState } from './state';

class Machine {
  state = createEmptyControllerState();
  effects: ControllerEffect[] = [];
  /**
   * Stays at 0 in these tests, so no watchdog or timeout comes due by the passing of time.
   */
  now = 0;

  send(event: ControllerEvent): this {
    // The effects are replaced and not collected: `effects` and `asked` show what the last event
    // alone has caused.
    ({ state: this.state, effects: this.effects } = reduceControllerEvent(this.state, event, this.now));
    return this;
  }

  /**
   * The participants share the worktree '/shop', so a second run started this way competes with
   * the first. `more` is spread last and may override anything, the participants included.
   */
  start(runId: string, ids: string[], more: Partial<GoalEvents['GoalStarted']> = {}): this {
    const participants = ids.map((sessionId) => ({
      sessionId,
      worktreeRoot: '/shop',
      initialStatus: 'waiting_input' as const,
    }));
    return this.send({ type: 'GoalStarted', runId, participants, ...more });
  }

  /**
   * If a session has taken part in several runs, the one added last counts.
   */
  of(sessionId: string) {
    return [...this.state.runs.values()].flatMap((run) => run.participants.get(sessionId) ?? []).at(-1);
  }

  /**
   * Reads the epoch at the time of the call. A test that needs a late event takes the stamp early
   * and keeps it.
   */
  stamp(sessionId: string) {
    return { sessionId, epoch: this.of(sessionId)?.epoch ?? 0 };
  }

  judge(sessionId: string, verdict: Verdict): this {
    return this.send({ type: 'ReviewVerdict', ...this.stamp(sessionId), verdict });
  }

  /** The agent works, ends its turn and is reviewed. */
  turn(sessionId: string): this {
    this.send({ type: 'TerminalRunning', sessionId }).send({ type: 'TerminalIdle', sessionId });
    // The stamp is taken after the turn has ended, because that end began the settling under a new
    // epoch.
    return this.send({ type: 'SettleTimerFired', ...this.stamp(sessionId) });
  }

  phases(...ids: string[]) {
    return ids.map((id) => this.of(id)?.phase.kind);
  }

  get run() {
    return this.state.runs.get('G1');
  }

  get asked() {
    return this.effects.map(({ type }) => type);
  }
}

test('a goal goes from its first review to its completion', () => {
  const machine = new Machine().start('G1', ['a']);
  // The participant starts with epoch 1 and the review raises it to 2.
  expect(machine.effects.at(-1)).toMatchObject({ type: 'RunReview', epoch: 2, trigger: 'periodic_check' });
  machine.judge('a', { action: 'answer', answer: 'Begin' });
  expect(machine.of('a')?.phase).toMatchObject({ kind: 'delivering', step: 'waiting_enter' });
  machine.send({ type: 'EnterDelayFired', ...machine.stamp('a'), failed: false });
  // The text was typed, Enter followed, and now work is seen. Without this the next event would
  // not be the end of a turn.
  machine.send({ type: 'ConfirmTimerFired', ...machine.stamp('a'), workObserved: true });
  expect(machine.send({ type: 'TerminalIdle', sessionId: 'a' }).asked).toEqual([
    'CancelParticipantTimers',
    'ScheduleSettleTimer',
  ]);
  machine.send({ type: 'SettleTimerFired', ...machine.stamp('a') }).judge('a', { action: 'none' });
  // The only member has settled, so the machine has begun a completion check by itself. The
  // verdict must name the revision of that check or it is refused.
  const atGoalRev = machine.run?.completionCheck?.atGoalRev ?? 0;
  machine.send({ type: 'CompletionVerdict', runId: 'G1', atGoalRev, status: 'completed' });
  expect(machine.run?.status).toBe('completed');
});

test('a key of the user voids the review, and nothing starts until the draft is gone', () => {
  const machine = new Machine().start('G1', ['a']);
  // The stamp of the running review, taken before the key is pressed.
  const late = machine.stamp('a');
  const { state } = machine.send({ type: 'UserInput', sessionId: 'a', inputKind: 'draft_started' });
  machine.send({ type: 'ReviewVerdict', ...late, verdict: { action: 'answer', answer: 'x' } });
  // `toBe` compares identity: a refused event gives back the very same state object, not an equal
  // copy.
  expect(machine.state).toBe(state);
  expect(machine.send({ type: 'SweepTick' }).phases('a')).toEqual(['idle']);
  expect(machine.send({ type: 'UserInput', sessionId: 'a', inputKind: 'draft_cleared' }).asked).toContain(
    'RunReview',
  );
});

test('two runs take turns in one worktree, members of one run do not, and gates keep all out', () => {
  const machine = new Machine().start('G1', ['a', 'b']).start('G2', ['c']);
  // 'a' and 'b' are reviewed side by side as members of G1, while 'c' of G2 finds the worktree
  // held.
  expect(machine.phases('a', 'b', 'c')).toEqual(['reviewing', 'reviewing', 'waiting_worktree']);
  // Once both have settled, G1 holds the worktree no longer and the review of 'c' begins.
  machine.judge('a', { action: 'none' }).judge('b', { action: 'none' });
  // The answer for 'c' is typed but not yet entered when 'a' begins to work, so it is taken back
  // and 'c' waits again.
  machine.judge('c', { action: 'answer', answer: 'x' }).send({ type: 'TerminalRunning', sessionId: 'a' });
  expect(machine.effects).toContainEqual({ type: 'ClearPendingSubmit', sessionId: 'c' });
  expect(machine.phases('a', 'b', 'c')).toEqual(['working', 'reviewing', 'waiting_worktree']);
  machine.send({ type: 'AdvancedPhaseChanged', runId: 'G1', phase: 'verifying_gates' });
  // 'a' belongs to G1 itself, yet the gates of its own run keep it out.
  expect(findWorktreeLeaseHolder(machine.state, '/shop', 'a')?.sessionId).toBe(CONTROLLER_SESSION);
});

test('who asks a busy peer waits for that answer and for nothing else', () => {
  const machine = new Machine().start('G1', ['a', 'b']).send({ type: 'TerminalRunning', sessionId: 'b' });
  machine
    .judge('a', { action: 'ask_agent', targetSessionId: 'b' })
    .send({ type: 'TerminalIdle', sessionId: 'b' });
  // The end of b's ordinary turn does not count as the answer. It frees 'b', and the question is
  // delivered now.
  expect(machine.phases('a', 'b')).toEqual(['waiting_peer', 'delivering']);
  machine.send({ type: 'TerminalRunning', sessionId: 'b' });
  // This turn does answer the question, so 'a' is reviewed again and 'b' goes idle without
  // settling.
  machine.send({ type: 'TerminalIdle', sessionId: 'b', clarificationCorrelated: true });
  expect(machine.phases('a', 'b')).toEqual(['reviewing', 'idle']);
});

test('agents that wait for each other are woken once', () => {
  const machine = new Machine().start('G1', ['a', 'b']);
  const bothWait = () =>
    machine.judge('a', { action: 'wait' }).judge('b', { action: 'wait' }).phases('a', 'b');
  // When the second one begins to wait as well, nobody is left to make progress, so both are
  // reviewed again.
  expect(bothWait()).toEqual(['reviewing', 'reviewing']);
  // Nothing has moved the goal on since then, so they are left waiting. Another wake here would
  // repeat without end.
  expect(bothWait()).toEqual(['waiting_peer', 'waiting_peer']);
});

// In the first case the default limit of 3 is not reached, so it is the repeated text that asks
// the user. In the second the one allowed answer is used up by 'first', and a different text asks
// the user too. In the third the one allowed step is used up, which ends the whole run while the
// member's phase stays 'reviewing'.
test.each<[string, Partial<GoalEvents['GoalStarted']>, string, string, string]>([
  ['the same answer again', {}, 'first', 'waiting_user', 'running'],
  ['the limit of answers', { answerLimit: 1 }, 'second', 'waiting_user', 'running'],
  ['the ceiling of steps', { stepCeiling: 1 }, 'second', 'reviewing', 'limit_reached'],
])('%s stops the typing', (_, limits, answer, phase, status) => {
  const machine = new Machine().start('G1', ['a'], limits).judge('a', { action: 'answer', answer: 'first' });
  machine.turn('a').judge('a', { action: 'answer', answer });
  expect([...machine.phases('a'), machine.run?.status]).toEqual([phase, status]);
});

test('a decision is closed by what happens in the terminal, but not a second time by its answer', () => {
  const decision = { sessionId: 'a', decisionId: 'd' };
  // Makes a new machine for each expectation, since the first event closes the decision.
  const asking = () =>
    new Machine()
      .start('G1', ['a'])
      .send({ type: 'ParticipantEscalated', ...decision, decisionKind: 'permission' });
  expect(asking().send({ type: 'SessionExited', sessionId: 'a' }).effects[0]).toMatchObject({
    status: 'expired',
  });
  // Neither answer gives a 'ResolveDecision' effect, because the user's answer has closed the
  // decision already. Denying cancels the timers as well.
  expect(asking().send({ type: 'UserDecisionResolved', ...decision, action: 'reply' }).asked).toEqual([]);
  expect(asking().send({ type: 'UserDecisionResolved', ...decision, action: 'deny' }).asked).toEqual([
    'CancelParticipantTimers',
  ]);
});

test('the third "continue" without a step between blocks the run', () => {
  const machine = new Machine().start('G1', ['a']);
  const statuses = [1, 2, 3].map(() => {
    // Read after the member has settled, so that it is the revision of the check just begun; the
    // continue before has raised it.
    const atGoalRev = machine.judge('a', { action: 'none' }).run?.goalRev ?? 0;
    return machine.send({ type: 'CompletionVerdict', runId: 'G1', atGoalRev, status: 'continue' }).run
      ?.status;
  });
  // No command comes between, so the count goes 1, 2, 3, and 3 is above the limit of 2.
  expect(statuses).toEqual(['running', 'running', 'blocked']);
});

test('an event that is sent while effects are handled waits for its turn', () => {
  const seen: (string | undefined)[] = [];
  const queue = new GoalRunFsmQueue(() => {
    // Keeps the handler from sending again when it is called for the second event.
    if (seen.length > 0) return;
    // This inner call returns before its event is applied, so it still sees 'running'. The outer
    // call returns when the queue is empty and sees 'stopped', which is why 'running' comes first
    // in `seen`.
    seen.push(
      queue.dispatch({ type: 'GoalFinalized', runId: 'G1', status: 'stopped' }).runs.get('G1')?.status,
    );
  });
  const participants = [{ sessionId: 'a', worktreeRoot: '/', initialStatus: 'completed' as const }];
  seen.push(queue.dispatch({ type: 'GoalStarted', runId: 'G1', participants }).runs.get('G1')?.status);
  expect(seen).toEqual(['running', 'stopped']);
});

test('random events break no invariant and change no state that they are given', () => {
  // A fixed seed gives the same events on every run, so a failure can be repeated.
  const random = seededRandom(7);
  let state = createEmptyControllerState();
  for (let step = 0; step < 3000; step += 1) {
    const event = randomEvent(state, random);
    // Every hundredth step works with a deep copy, which makes 30 in all; cloning at each step
    // would slow the test down.
    const copy = step % 100 === 0 ? structuredClone(state) : state;
    const next = reduceControllerEvent(state, event, step * 100);
    // Shows two things at once: the reducer has left the given state as it was, and it gives the
    // same result for an equal state, event and time.
    if (copy !== state) expect([state, next]).toEqual([copy, reduceControllerEvent(copy, event, step * 100)]);
    expect(brokenInvariants(state, next.state), event.type).toEqual([]);
    state = next.state;
  }
  // Makes sure that the random events did start goals. Otherwise the invariants would hold for an
  // almost empty state and prove little.
  expect(state.runOrder.length).toBeGreaterThan(10);
});
