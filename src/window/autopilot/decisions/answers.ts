/*
 * Keeps the input of every card in one atom and sends the answers. Both answer functions read the
 * typed text from the store, build a request and pass it to send, which locks the card, waits, and
 * then clears the input, puts the refusal on the card, or moves it to lostAnswerAtom if the card
 * is gone.
 */
import { atom } from 'jotai';
import type { DecisionAction, GoalDecisionAction } from '../../../shared/autopilot/decisions';
import { t } from '../../../shared/language';
import { type AutopilotWindow, decisionsAtom, goalDecisionsAtom, type Store } from '../state/lists';
import { handleResolveAutopilotDecision, handleResolveAutopilotGoalDecision } from '../state/requests';
import { ACTIONS } from './goalActions';

export type CardPlace = 'dialog' | 'drawer';

/** A decision has a card in each place, and they share nothing. */
export interface Card {
  place: CardPlace;
  decisionId: string;
}

interface CardInput {
  /**
   * Kept as typed; typedOn trims it only when an answer is made.
   */
  text: string;
  isBusy: boolean;
  /** Why the last answer was refused. */
  feedback: string;
}

/**
 * One object stands for all cards without an entry, so it must not be changed in place; changeCard
 * copies it.
 */
const UNTOUCHED: CardInput = { text: '', isBusy: false, feedback: '' };

/** Outside the cards, so that a typed text outlives the closing of its place. */
export const cardInputsAtom = atom<Record<string, CardInput>>({});

/**
 * The decision "failure" in the drawer has the key "drawer:failure", apart from "dialog:failure".
 */
const keyOf = ({ place, decisionId }: Card) => `${place}:${decisionId}`;

export const inputOf = (inputs: Record<string, CardInput>, card: Card) => inputs[keyOf(card)] ?? UNTOUCHED;

export function changeCard(store: Store, card: Card, change: Partial<CardInput>): void {
  store.set(cardInputsAtom, (all) => ({ ...all, [keyOf(card)]: { ...inputOf(all, card), ...change } }));
}

/** A refused answer whose card has gone with the refusal. Without a word it would look like one that has arrived. */
export const lostAnswerAtom = atom<{ place: CardPlace; error: string; text: string } | null>(null);

export async function answerEscalation(window: AutopilotWindow, card: Card, action: DecisionAction) {
  const replyText = action === 'reply' ? typedOn(window.store, card) : undefined;
  // Only a blank reply gives an empty string here; other actions give undefined and go on.
  if (replyText === '') return;
  const request = { decisionId: card.decisionId, action, ...(replyText && { replyText }) };
  await send(window.store, card, () => handleResolveAutopilotDecision(window, request));
}

export const lacksNote = (store: Store, card: Card, action: GoalDecisionAction) =>
  ACTIONS[action].note === 'required' && !typedOn(store, card);

export async function answerGoalDecision(window: AutopilotWindow, card: Card, action: GoalDecisionAction) {
  const { store } = window;
  if (lacksNote(store, card, action))
    return changeCard(store, card, { feedback: t('autopilot.advanced.decision.enterInstructionHint') });
  // An action that takes no note leaves the typed text out: retry_gates with "Half a thought"
  // sends only id and action.
  const note = ACTIONS[action].note && typedOn(store, card);
  const request = { decisionId: card.decisionId, action, ...(note && { note }) };
  await send(store, card, () => handleResolveAutopilotGoalDecision(window, request));
}

const typedOn = (store: Store, card: Card) => inputOf(store.get(cardInputsAtom), card).text.trim();

async function send(store: Store, card: Card, request: () => Promise<{ ok: boolean; error?: string }>) {
  // The check and the lock below run before the first await, so a second call in the same tick
  // already finds the card busy.
  if (inputOf(store.get(cardInputsAtom), card).isBusy) return;
  store.set(lostAnswerAtom, null);
  changeCard(store, card, { isBusy: true, feedback: '' });
  // Nothing here catches a rejection, so a request has to report failure as ok: false, or the card
  // would stay busy.
  const answer = await request();
  if (!answer.ok) {
    const error = answer.error || t('autopilot.decision.stale');
    // Looks at the lists as they are after the request, when the decision may have left them.
    if (stillWaits(store, card)) return changeCard(store, card, { isBusy: false, feedback: error });
    store.set(lostAnswerAtom, { place: card.place, error, text: typedOn(store, card) });
  }
  // Must come after the text was read for the lost answer, as it drops the whole entry, lock
  // included.
  store.set(cardInputsAtom, ({ [keyOf(card)]: _answered, ...others }) => others);
}

const stillWaits = (store: Store, { decisionId }: Card) =>
  [...store.get(decisionsAtom), ...store.get(goalDecisionsAtom)].some(({ id }) => id === decisionId);
