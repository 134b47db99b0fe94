import { assistantMessage, textOfAnswer } from '../models/calls/messages';
import type { ConversationMessage } from '../models/calls/records';

const MAX_TURNS = 12;

/** The last turns: the newest with its tool calls and results, of the others only question and final words. */
export function trimHistory(messages: readonly ConversationMessage[]): ConversationMessage[] {
  const starts = messages.flatMap(({ role }, at) => (role === 'user' ? [at] : [])).slice(-MAX_TURNS);
  return starts.flatMap((start, index) => {
    const end = starts[index + 1];
    const turn = messages.slice(start, end);
    return end === undefined ? turn.map(forAnyModel) : [...turn.slice(0, 1), ...finalWords(turn)];
  });
}

function finalWords(turn: ConversationMessage[]): ConversationMessage[] {
  const replies = turn.filter((message) => message.role === 'assistant').filter(textOfAnswer);
  return replies.slice(-1).map((reply) => assistantMessage(textOfAnswer(reply), reply.timestamp));
}

/** The next question may go to another model, which would refuse this one's thoughts and signatures. */
function forAnyModel(message: ConversationMessage): ConversationMessage {
  if (message.role !== 'assistant') return message;
  const calls = message.content.filter((part) => part.type === 'toolCall');
  return assistantMessage(textOfAnswer(message), message.timestamp, calls);
}
