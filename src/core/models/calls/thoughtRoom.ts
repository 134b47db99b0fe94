import type { AssistantMessage } from '@earendil-works/pi-ai';
import { readJsonAnswer } from '../answers/jsonAnswer';
import { textOfAnswer, toolCallsOf } from './messages';
import type { ModelCall } from './records';

const MOST_ROOM = 8000;
const LEAST_ROOM = 1000;

export interface Thinker {
  /** Whether it is known to think. */
  thinks: boolean;
  /** The most that it may write. */
  maxTokens: number;
}

/**
 * The limit of a call is meant for the answer, but services count a model's thoughts within it. So these get room of
 * their own: at once when the model is known to think, else once its thoughts have left none for the answer.
 */
export function withRoomForThoughts(call: ModelCall, model: Thinker): ModelCall {
  return async (context, { wantsJson = false, ...options }) => {
    const ask = (room: number) => {
      const most = Math.max(options.maxTokens, model.maxTokens);
      return call(context, { ...options, maxTokens: Math.min(options.maxTokens + room, most) });
    };
    let room = model.thinks ? MOST_ROOM : 0;
    let answer = await ask(room);
    if (room === 0 && isCut(answer, wantsJson)) {
      model.thinks = true;
      room = MOST_ROOM;
      answer = await ask(room);
    }
    // A small context window, or what is left of a quota, may have room for less.
    while (room > 0 && refusesLength(answer)) {
      room = room > LEAST_ROOM ? room / 2 : 0;
      answer = await ask(room);
    }
    const isLacking = answer.stopReason === 'length' && !saysAnything(answer, wantsJson);
    return isLacking ? withFailure(answer) : answer;
  };
}

/** A text alone is as long as its caller wants it; half a tool call is none. */
function isCut(answer: AssistantMessage, wantsJson: boolean): boolean {
  if (answer.stopReason !== 'length') return false;
  return answer.content.some(({ type }) => type !== 'text') || !saysAnything(answer, wantsJson);
}

function saysAnything(answer: AssistantMessage, wantsJson: boolean): boolean {
  if (toolCallsOf(answer).length > 0) return true;
  const text = textOfAnswer(answer);
  return wantsJson ? readJsonAnswer(text) !== undefined : text !== '' && !text.startsWith('<think>');
}

/** Too many requests within a minute, status 429, would only become more. */
function refusesLength({ stopReason, errorMessage = '' }: AssistantMessage): boolean {
  return stopReason === 'error' && /^(?!429).*tokens/is.test(errorMessage);
}

function withFailure(answer: AssistantMessage): AssistantMessage {
  const errorMessage = 'The model used up its tokens before it answered.';
  return { ...answer, stopReason: 'error', errorMessage };
}
