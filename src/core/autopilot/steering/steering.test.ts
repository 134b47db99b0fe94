/*
 * Plays scenes between a user, a fake agent and the steering on a bench where time is passed by
 * hand, and checks which reviews begin and what the books say afterwards. Most scenes start from
 * atWork, press keys or change what the agent shows, and let time pass so that the timers fire.
 * The list `started` gets one line for a review, such as 'turn a end_of_turn', so an empty list
 * means that the terminal was left alone. The waits are chosen around the limits in the code, so
 * changing a limit can break a scene.
 */
import { describe, expect, test } from 'vitest';
import { createUserDecision } from '../state/decisions';
import { Bench } from '../testing/bench';
import type { FakeTerminal, TerminalOptions } from '../testing/fakeTerminal';
import { steeringAlone } from '../testing/steeringAlone';
import { correctTurnSummary } from './turnEnd';
import { correctUserInstruction } from './userInput';

const MINUTE = 60_000;

/** One agent in a run, at work on what the user has asked for. */
async function atWork(options?: TerminalOptions) {
  const bench = new Bench(steeringAlone);
  const { autopilot, started, startRun } = bench.controller;
  const a = await bench.open('a', options);
  const run = startRun(a);
  a.press('Add a cart', '\r');
  await bench.pass();
  // Taken once and read to the end of a scene, which works as long as the context is changed in
  // place and not replaced. Decisions and phase are functions instead, as they must be looked up
  // anew.
  const context = autopilot.sharedContexts.get('a');
  const decisions = () => [...autopilot.pendingDecisions.values()];
  const phase = () => autopilot.fsmParticipant('a')?.phase.kind;
  const escalate = (kind: 'permission' | 'question') =>
    createUserDecision(autopilot, a.adapter, {
      kind,
      triggerSource: 'agent_question',
      promptQuestion: 'Which?',
    });
  return { bench, autopilot, started, a, run, context, s: autopilot.state('a'), decisions, phase, escalate };
}

describe('statuses', () => {
  test('a finished turn is booked with its evidence, and reviewed once after it has settled', async () => {
    const { bench, started, a, run, context } = await atWork();
    expect(context?.workSummary).toBe('In progress: Add a cart');
    a.agent.finish('The cart stands. All 12 unit tests passed.');
    // One second is less than the settle time, so the review is still waiting when the same end is
    // reported again below.
    await bench.pass(1000);
    expect(started).toEqual([]);
    bench.controller.onStatus(a.adapter, 'completed', '', false);
    await bench.pass(5000);
    expect(started).toEqual(['turn a end_of_turn']);
    // An array given to toMatchObject must match in length too, so this also proves that the
    // second report has booked nothing.
    expect(context?.results).toMatchObject([{ outcome: 'completed', verified: true }]);
    expect(context?.workSummary).toMatch(/^Add a cart -> .*The cart stands/);
    expect(run.participants[0]?.verifiedResults).toHaveLength(1);
  });

  test.each([
    ['Esc', '\x1b'],
    ['Ctrl-C', '\x03'],
  ])('after %s nothing is reviewed, and a short new task counts as finished', async (_, key) => {
    const { bench, started, a, context, phase } = await atWork();
    a.press(key);
    await bench.pass(5000);
    // The sweep must not take the stopped turn for one whose end was missed: the phase stays
    // 'settled'.
    bench.sweep();
    expect([started, context?.cancelled, phase()]).toEqual([[], true, 'settled']);
    a.press('Say hi', '\r');
    await bench.pass();
    a.agent.finish('Hi.');
    await bench.pass(3000);
    expect(context?.results.at(-1)?.outcome).toBe('completed');
    // One entry in all: the stopped turn had no review, and the new task had its own.
    expect(started).toEqual(['turn a end_of_turn']);
  });

  test('a permission is taken over only in a run', async () => {
    const { bench, started, a } = await atWork();
    const outsider = await bench.open('b');
    for (const { agent } of [a, outsider]) agent.askPermission('npm test');
    await bench.pass();
    expect(started).toEqual(['permission a']);
    // The prompt that is being reviewed raises no alert for the user, while the agent outside the
    // run still calls for them.
    expect([a.alerts, outsider.alerts]).toEqual([[], ['Do you want to proceed?']]);
  });

  test('an exit ends all that was open', async () => {
    const { bench, autopilot, a, run, s, escalate } = await atWork();
    // The number is noted before the exit. The exit changes hands, so whoever began under it no
    // longer owns the terminal.
    const [decision, seq] = [escalate('question'), s.inputSeq];
    a.exitAgent();
    await bench.pass();
    expect(decision).toMatchObject({ status: 'expired', resolutionSummary: 'Agent agent_exited' });
    expect(run.participants[0]?.state).toBe('exited');
    expect(autopilot.stillOwns(a.adapter, s, seq)).toBe(false);
  });
});

describe('the books', () => {
  /** As the terminals do once a turn has ended. */
  function capture({ session }: FakeTerminal, summary: string): void {
    const { generation, monitor } = session;
    session.lastCapturedResult = {
      summary,
      at: new Date().toISOString(),
      generation,
      workSeq: monitor.getWorkSeq(),
    };
  }

  // Terminal a is in a run and b is not; the books must be the same for both.
  test.each(['a', 'b'])('each turn is booked with its own answer, finished or stopped (%s)', async (id) => {
    const { bench, autopilot, a } = await atWork();
    const terminal = id === 'a' ? a : await bench.open('b');
    const turn = async (name: string, end: () => void) => {
      terminal.press(`Do ${name}`, '\r');
      await bench.pass();
      end();
      await bench.pass();
      // Captured after the end has been reported, so while turn two is booked, the last captured
      // answer is still that of turn one. Its generation is the same, and its workSeq alone shows
      // that it is old.
      capture(terminal, `${name} was answered`);
    };
    const finish = (name: string) => turn(name, () => terminal.agent.finish(`${name} stands.`));
    await finish('one');
    await finish('two');
    const context = autopilot.sharedContexts.get(id);
    expect(context?.workSummary).toBe('Do two -> two stands.');
    // Two stops in a row leave captured answers that belong to no finished turn. Turn five must
    // not be booked with one of them.
    await turn('three', () => terminal.press('\x1b'));
    await turn('four', () => terminal.press('\x1b'));
    await finish('five');
    expect(context?.results.at(-1)?.summary).toBe('five stands.');
  });

  test('an agent that is launched anew has no past', async () => {
    const { bench, a, context } = await atWork();
    a.press('/exit', '\r');
    a.exitAgent();
    await bench.pass();
    a.relaunchAgent();
    await bench.pass();
    // The relaunch empties the results, and the mark stays until the new agent works. With no
    // instruction known, the work line is first unknown and then the bare reply, without a task
    // and an arrow before it.
    expect([context?.results, context?.needsRevalidation]).toEqual([[], true]);
    a.agent.work();
    await bench.pass();
    expect(context?.workSummary).toMatch(/^Unknown/);
    a.agent.finish('Its first prompt was in the command.');
    await bench.pass();
    expect(context?.workSummary).toBe('Its first prompt was in the command.');
  });

  test('an instruction of two lines is one, and a line that was begun submits nothing', async () => {
    const { bench, a, context, phase } = await atWork();
    a.agent.finish('The cart stands.');
    await bench.pass();
    // Escape and Return in one chunk break the line without submitting. The text is still a draft
    // four seconds later, and the next Enter sends both lines as one instruction, joined by a
    // space.
    a.press('Add a shop', '\x1b\r');
    await bench.pass(4000);
    expect([phase(), a.session.pendingSubmit, context?.activeDraft]).toEqual(['idle', false, true]);
    a.press('Keep it small', '\r');
    expect(context?.instructions.map(({ text }) => text)).toEqual(['Add a cart', 'Add a shop Keep it small']);
  });

  test('a line is booked as the tool got it, and not as the next from its queue', async () => {
    const { bench, autopilot, a, context } = await atWork();
    a.agent.finish('The cart stands.');
    await bench.pass();
    // Ctrl-A jumps to the start of the line, so the order of the keys gives another text than the
    // one submitted. The tool's own report puts it right.
    a.press('the old cart', '\x01', 'do not delete ', '\r');
    correctUserInstruction(autopilot, 'a', 'do not delete the old cart');
    await bench.pass();
    a.press('Add a shop', '\r');
    // This report does not fit what was typed last, so it must not replace 'Add a shop'.
    correctUserInstruction(autopilot, 'a', 'An earlier one');
    const booked = ['Add a cart', 'do not delete the old cart', 'Add a shop'];
    expect(context?.instructions.map(({ text }) => text)).toEqual(booked);
  });

  test('the work line quotes what the agent says, and nothing else that shows', async () => {
    const { bench, autopilot, a, context } = await atWork();
    a.agent.finish('✔ You approved it');
    await bench.pass();
    correctTurnSummary(autopilot, 'a', 'The cart stands.');
    await bench.pass(5000);
    // An Enter on an empty line sets no task: the quoted reply and the confirmed delivery both
    // stay.
    a.press('\r');
    await bench.pass(5000);
    expect(context?.workSummary).toBe('Add a cart -> The cart stands.');
    expect(context?.instructions.at(-1)?.delivery).toBe('confirmed');

    a.press('/context', '\r');
    a.agent.work();
    await bench.pass();
    // What a command of the tool prints is not the agent's answer, so the line keeps naming the
    // request.
    a.agent.show('done', '  ⎿  ⛶ ⛶ 17.2k/400k tokens');
    await bench.pass();
    expect(context?.workSummary).toBe('User requested: /context');

    a.agent.takesPromptBack = true;
    a.press('Add a shop', '\r');
    await bench.pass();
    a.press('\x1b');
    await bench.pass();
    expect(context?.workSummary).toBe('Cancelled by user');
  });

  test('an Enter that picks from a dialog is no instruction, one that sends a recalled text is', async () => {
    const { bench, a, context } = await atWork();
    a.agent.showDialog(' Pick a colour', ' ❯ 1. Red', '   2. Blue');
    await bench.pass();
    a.press('\r');
    await bench.pass();
    expect(context?.instructions.map(({ text }) => text)).toEqual(['Add a cart']);
    a.agent.finish('Red it is.');
    await bench.pass();
    // Up recalls an earlier prompt, so Enter submits a text that was not typed key by key. It is
    // booked as a second instruction, though it reads like the first.
    a.press('\x1b[A', '\r');
    await bench.pass();
    expect(context?.instructions.map(({ text }) => text)).toEqual(['Add a cart', 'Add a cart']);
  });
});

describe('the person at the terminal', () => {
  test('a key calls the review off and closes the card; looking around does neither', async () => {
    const { bench, started, a, escalate } = await atWork();
    a.agent.finish('Done.');
    await bench.pass();
    a.press('x');
    bench.keepSweeping();
    await bench.pass(5 * MINUTE);
    expect(started).toEqual([]);
    const decision = escalate('question');
    // Page Up, Shift+Tab and a cursor position report, which the terminal sends by itself. None of
    // them is an answer, so the card stays open.
    a.press('\x1b[5~\x1b[Z', '\x1b[12;3R');
    expect(decision.status).toBe('pending');
    a.press('y');
    expect(decision.status).toBe('resolved_in_terminal');
  });

  test('a command of the tool pauses the steering only for a moment', async () => {
    const { bench, started, a } = await atWork();
    a.agent.finish('Done.');
    await bench.pass();
    a.press('/model', '\r');
    // Longer than KEY_HOLD_MS, which is 3 s. The review is a periodic check because the key has
    // cleared the timer of the one due at the end of the turn.
    await bench.pass(4000);
    expect(started).toEqual(['turn a periodic_check']);
  });

  test('after a stop, a command that sets the agent to work lets the run go on, one of the tool does not', async () => {
    const { bench, autopilot, started, a, context } = await atWork();
    a.press('\x1b');
    await bench.pass();
    a.press('/model', '\r');
    a.agent.show('idle', '❯ /model', '  ⎿  Kept the model');
    await bench.pass(5000);
    bench.sweep();
    expect([started, context?.cancelled]).toEqual([[], true]);
    a.press('/compact', '\r');
    a.agent.show('working', '❯ /compact');
    // The tool works here for its own command, so isStillStopped holds, noteWork returns early and
    // the stop stays in force.
    await bench.pass();
    a.agent.show('done', '  ⎿  Compacted');
    await bench.pass(5000);
    expect([started, context?.workSummary]).toEqual([[], 'Cancelled by user']);
    a.press('/fix the login', '\r');
    correctUserInstruction(autopilot, 'a', '/fix the login');
    // From here on the work is the agent's. isStillStopped turns false, so noteWork opens the
    // books and drops the key that kept the Autopilot out.
    a.session.runsOwnCommand = false;
    a.agent.show('working', '❯ /fix the', '  login');
    await bench.pass();
    a.agent.finish('The login works.');
    await bench.pass(3000);
    expect([started, context?.cancelled]).toEqual([['turn a end_of_turn'], false]);
  });

  test('who answers a permission has stopped nothing, also where the tool does not tell that a command has begun a turn', async () => {
    const { bench, started, a } = await atWork();
    a.agent.finish('Done.');
    await bench.pass();
    a.press('/fix the login', '\r');
    a.agent.work();
    await bench.pass();
    a.agent.askPermission('npm test');
    await bench.pass();
    a.press('1');
    // Two seconds exceed the 1.5 s of STOP_MS, after which a turn that went on counts as not
    // stopped by the key.
    await bench.pass(2000);
    a.agent.finish('The login works.');
    await bench.pass(3000);
    expect(started.at(-1)).toBe('turn a end_of_turn');
  });

  test('after a stop, a look around with a shell command lets nothing go on until the agent has a task again', async () => {
    const { bench, started, a } = await atWork();
    a.press('\x1b');
    await bench.pass();
    a.press('!git status', '\r');
    await bench.pass();
    a.agent.show('idle', 'nothing to commit');
    bench.keepSweeping();
    // A minute of sweeps finds an idle agent again and again, and the stop must outlast them all.
    // Only the new prompt below lifts it.
    await bench.pass(MINUTE);
    expect(started).toEqual([]);
    a.press('Go on', '\r');
    await bench.pass();
    a.agent.finish('Done.');
    await bench.pass(3000);
    expect(started).toEqual(['turn a end_of_turn']);
  });

  test.each([
    ['a plain shell', 'shell', []],
    ['the shell that an agent has left', 'claude', 'exit'],
    ['a login', 'claude', [' Paste your API key here >']],
    ['sudo', 'claude', ['[sudo] password for anna:']],
  ] as const)('what is typed at %s is not recorded', async (_, agentType, screen) => {
    const { bench, autopilot, a, context } = await atWork({ agentType });
    // The third column is either the word 'exit', which makes the agent leave, or the lines of a
    // dialog. An empty list leaves the screen as it is.
    if (screen === 'exit') a.exitAgent();
    else if (screen.length > 0) a.agent.showDialog(...screen);
    await bench.pass();
    a.press('hunter2', '\r');
    correctUserInstruction(autopilot, 'a', 'hunter2');
    expect(context?.instructions.at(-1)?.kind).toBe('unknown_user_input');
    // Searches the whole context as text, so the input may not turn up in any field, even though
    // the tool has reported it too.
    expect(JSON.stringify(context)).not.toContain('hunter2');
  });

  test('a closed terminal is forgotten, but not at the end of the application', async () => {
    const { bench, autopilot, a, run } = await atWork();
    const b = await bench.open('b');
    b.close();
    // Terminal b was closed before this flag was set and is forgotten. Terminal a closes after it
    // and keeps its context and its place in the run.
    autopilot.shuttingDown = true;
    a.close();
    expect([...autopilot.sharedContexts.keys()]).toEqual(['a']);
    expect(run.participants[0]?.state).toBe('working');
  });
});

describe('the sweep', () => {
  test('frees a participant from a card that is gone, and from a review that nobody serves', async () => {
    const { bench, autopilot, a, phase, escalate } = await atWork();
    a.agent.finish('Done.');
    await bench.pass(3000);
    // Changed by hand, so the state machine hears nothing of it. The sweep has to notice that the
    // participant waits for a card that is no longer pending.
    escalate('question').status = 'expired';
    bench.sweep();
    expect(phase()).not.toBe('waiting_user');
    const epoch = autopilot.beginFsmReview('a', 'turn', 'periodic_check');
    // A review that nobody serves is given up after LOST_REVIEW_MS, which is 500. At 499 ms the
    // epoch is unchanged; one more makes 500 < 500 false, and the participant is freed.
    await bench.pass(499);
    bench.sweep();
    expect(autopilot.getFsmEpoch('a')).toBe(epoch);
    await bench.pass(1);
    bench.sweep();
    expect(phase()).toBe('idle');
  });

  test('an open question keeps every review away; a permission card goes with its prompt', async () => {
    const { bench, started, a, escalate } = await atWork();
    a.agent.finish('Done.');
    await bench.pass();
    const question = escalate('question');
    bench.sweep();
    expect(started).toEqual([]);
    question.status = 'expired';
    const permission = escalate('permission');
    // One sweep does both: it closes the card, whose prompt is not on the screen, and then starts
    // the review that the card would have held up.
    bench.sweep();
    expect([permission.status, started]).toEqual(['resolved_in_terminal', ['turn a periodic_check']]);
  });
});

describe('the watchdog', () => {
  async function watched(verdict: Record<string, unknown>) {
    const scene = await atWork();
    // The verdict is spread last, so a scene can also replace the summary.
    scene.bench.model.answer = () => ({ summary: 'As seen', ...verdict });
    scene.bench.keepSweeping();
    return scene;
  }

  test('asks after five minutes; at the second stall in a row the user is asked', async () => {
    const { bench, a, decisions } = await watched({ status: 'stalled' });
    await bench.pass(4.9 * MINUTE);
    expect(bench.model.requests).toEqual([]);
    await bench.pass(MINUTE);
    expect(bench.model.requests[0]?.userText).toContain('Latest dispatched instruction: Add a cart');
    expect(decisions()).toEqual([]);
    // The first stall is just counted, and the second raises the card. Two requests in almost 26
    // minutes show that the model is not asked again while the card is open.
    await bench.pass(20 * MINUTE);
    expect(decisions()).toMatchObject([{ promptQuestion: 'a appears stalled (As seen)', status: 'pending' }]);
    expect([bench.model.requests.length, a.agent.typedByAutopilot]).toEqual([2, []]);
    a.agent.finish('It was only slow.');
    await bench.pass();
    expect(decisions()).toMatchObject([{ status: 'resolved_in_terminal' }]);
  });

  test('a turn whose end was missed is reviewed', async () => {
    const { bench, started, a } = await watched({ status: 'actually_idle' });
    await bench.pass(5 * MINUTE + 3000);
    expect([a.adapter.status(), started]).toEqual(['waiting_input', ['turn a end_of_turn']]);
  });

  test('it does not take the mark from a draft of the user', async () => {
    const { bench, a } = await watched({ status: 'actually_idle' });
    a.press('and then');
    // Five minutes bring the check, and the three seconds more leave room for its answer.
    await bench.pass(5 * MINUTE + 3000);
    expect([a.adapter.rawStatus(), a.adapter.hasActiveDraft()]).toEqual(['waiting_input', true]);
  });

  test.each([
    [false, ['attention a'], []],
    [true, [], ['tui_dialog']],
  ])('a blocked prompt with humanOnly %s', async (humanOnly, reviews, sources) => {
    const { bench, started, decisions } = await watched({ status: 'blocked_prompt', humanOnly });
    await bench.pass(5 * MINUTE + 3000);
    expect([started, decisions().map(({ triggerSource }) => triggerSource)]).toEqual([reviews, sources]);
  });

  test('a key during the call voids the verdict', async () => {
    const { bench, a, run } = await watched({ status: 'actually_idle' });
    // Half a second past the mark the model has been asked but has not answered yet. The key
    // raises inputSeq in between, so the verdict changes neither the status nor the record of the
    // run.
    await bench.pass(5 * MINUTE + 500);
    a.press('x');
    await bench.pass(3000);
    expect(bench.model.requests).toHaveLength(1);
    expect([a.adapter.status(), run.participants[0]?.healthCheck]).toEqual(['running', undefined]);
  });
});
