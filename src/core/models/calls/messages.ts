import { randomUUID } from 'node:crypto';
import type { AssistantMessage, ToolCall as CallPart } from '@earendil-works/pi-ai';
import { isJsonObject, parseJsonObject } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { ConversationMessage, ToolCall, ToolCallResult } from './records';

export const TIMED_OUT = 'Model request timed out or was aborted.';

export function userMessage(text: string, timestamp = Date.now()): ConversationMessage {
  return { role: 'user', content: [{ type: 'text', text }], timestamp };
}

/** An earlier answer of which only text and tool calls were kept, for the history of a loop. */
export function assistantMessage(
  text: string,
  timestamp = Date.now(),
  calls: CallPart[] = [],
): AssistantMessage {
  const nothing = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 };
  return {
    role: 'assistant',
    content: [
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...calls.map(({ type, id, name, arguments: given }) => ({ type, id, name, arguments: given })),
    ],
    api: '',
    provider: '',
    model: '',
    usage: { ...nothing, totalTokens: 0, cost: { ...nothing, total: 0 } },
    stopReason: calls.length > 0 ? 'toolUse' : 'stop',
    timestamp,
  };
}

export function toolResultMessage(call: ToolCall, result: ToolCallResult): ConversationMessage {
  return {
    role: 'toolResult',
    toolCallId: call.id,
    toolName: call.name,
    content: [{ type: 'text', text: result.content }],
    isError: result.isError ?? false,
    timestamp: Date.now(),
  };
}

export function textOfAnswer({ content }: AssistantMessage): string {
  const texts = content.flatMap((part) => (part.type === 'text' ? [part.text] : []));
  return withoutThoughts(texts.join(' ')).trim();
}

/** Some servers leave the thoughts in the text, at times without the mark of their beginning. */
function withoutThoughts(text: string): string {
  const end = /(?<!`)<\/think>/.exec(text);
  if (!end) return text;
  const [start, last] = [text.indexOf('{'), text.lastIndexOf('}')];
  const isWithinJson = start < end.index && end.index < last && parseJsonObject(text.slice(start, last + 1));
  return isWithinJson ? text : text.slice(end.index + end[0].length);
}

/** With an id for each call, by which its result is found. */
export function withCallIds(answer: AssistantMessage): AssistantMessage {
  const content = answer.content.map((part) =>
    part.type === 'toolCall' && !part.id ? { ...part, id: randomUUID() } : part,
  );
  return { ...answer, content };
}

export function toolCallsOf({ content }: AssistantMessage): ToolCall[] {
  return content
    .filter((part) => part.type === 'toolCall')
    .filter(({ name }) => typeof name === 'string')
    .map(({ id, name, arguments: given }) => ({
      id,
      name,
      arguments: isPlainObject(given) ? given : {},
    }));
}

/** Why the call failed; nothing when it brought an answer. */
export function failureOf(
  { stopReason, errorMessage }: Pick<AssistantMessage, 'stopReason' | 'errorMessage'>,
  unexplained = 'Model request failed.',
): string | undefined {
  if (stopReason !== 'error' && stopReason !== 'aborted') return undefined;
  // Time-outs and broken connections say no more than this, and callers take "aborted" for their user's stop.
  if (/^(?:request (?:was )?)?aborted\.?$/i.test(errorMessage ?? '')) return TIMED_OUT;
  if (errorMessage) return inPlainWords(errorMessage);
  return stopReason === 'aborted' ? TIMED_OUT : unexplained;
}

/** A refusal comes as the status and the provider's JSON, of which people need only the message. */
function inPlainWords(failure: string): string {
  const start = failure.indexOf('{');
  const body = start < 0 ? undefined : parseJsonObject(failure.slice(start));
  const error = isJsonObject(body?.error) ? body.error : body;
  const message = error?.message ?? error?.error;
  // A router's own message says only that the provider behind it has failed; the reason is in its metadata.
  if (typeof message !== 'string' || !message || error?.metadata) return failure;
  return failure.slice(0, start) + inPlainWords(message);
}
