/*
 * Checks what reaches the core for an answer, and what is left on the card afterwards. Each test
 * types a text through changeCard on a fresh test window, answers, and then reads the recorded
 * calls and the atoms.
 */
import { expect, test } from 'vitest';
import type { GoalDecisionAction } from '../../../shared/autopilot/decisions';
import { QUESTION } from '../gallery/samples';
import { testAutopilot } from '../testAutopilot';
import {
  answerEscalation,
  answerGoalDecision,
  cardInputsAtom,
  changeCard,
  inputOf,
  lostAnswerAtom,
} from './answers';

const CARD = { place: 'drawer', decisionId: QUESTION.id } as const;

/**
 * The outcome serves both kinds of request. The pending list decides whether a refused card still
 * waits: with QUESTION in it the card keeps the refusal, with an empty list the answer counts as
 * lost.
 */
function card(text: string, outcome: () => object = () => ({ ok: true }), pending = [QUESTION]) {
  const desk = testAutopilot({
    resolveAutopilotDecision: outcome,
    resolveAutopilotGoalDecision: outcome,
    listAutopilotDecisions: () => pending,
  });
  changeCard(desk.store, CARD, { text });
  return { ...desk, input: () => inputOf(desk.store.get(cardInputsAtom), CARD) };
}

// The third column is what the request holds besides id and action. {} means it goes out without
// the typed text, null that nothing goes out.
test.each<[GoalDecisionAction, string, object | null]>([
  ['continue', ' ', {}],
  ['continue', ' Go on ', { note: 'Go on' }],
  ['steer', ' Mend it ', { note: 'Mend it' }],
  ['steer', ' ', null],
  ['request_changes', '', null],
  ['retry_gates', 'Half a thought', {}],
  ['stop_goal', 'Half a thought', {}],
])('%s with the note "%s" sends %j', async (action, text, sent) => {
  const { window, called, input } = card(text);
  await answerGoalDecision(window, CARD, action);
  expect(called('resolveAutopilotGoalDecision')).toEqual(
    sent ? [[{ decisionId: CARD.decisionId, action, ...sent }]] : [],
  );
  // A sent answer removes the card's entry, so the text reads as blank again; a refused one leaves
  // the hint.
  expect(input()).toMatchObject(
    sent ? { text: '' } : { feedback: expect.stringContaining('Enter an instruction') },
  );
});

test('a reply goes out trimmed and once, a blank one not at all', async () => {
  const { window, called } = card(' SQLite ');
  // The second call finds the card busy. The later third one finds no text, because success has
  // removed the entry, so one request remains of three.
  await Promise.all([answerEscalation(window, CARD, 'reply'), answerEscalation(window, CARD, 'reply')]);
  await answerEscalation(window, CARD, 'reply');
  expect(called('resolveAutopilotDecision')).toEqual([
    [{ decisionId: CARD.decisionId, action: 'reply', replyText: 'SQLite' }],
  ]);
});

test('a failed reply stays on its card, with the reason', async () => {
  // The rejection comes back as feedback, and the text is kept for another try.
  const { window, store, input } = card('SQLite', () => Promise.reject(new Error('The core is gone.')));
  await answerEscalation(window, CARD, 'reply');
  expect(input()).toEqual({ text: 'SQLite', isBusy: false, feedback: 'The core is gone.' });
  expect(store.get(lostAnswerAtom)).toBeNull();
});

test('when the card goes with the refusal, reason and text stay in its place', async () => {
  // The refusal carries no error of its own, so the general message for a stale decision is
  // expected.
  const { window, store } = card('SQLite', () => ({ ok: false, stale: true }), []);
  await answerEscalation(window, CARD, 'reply');
  const error = 'This request changed or was already handled in the terminal.';
  expect(store.get(lostAnswerAtom)).toEqual({ place: 'drawer', error, text: 'SQLite' });
});
