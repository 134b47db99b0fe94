/*
 * Translates what the agent tools post into one common set of events. A table lists the names that
 * tools use for each event, and its keys also serve as the list of events to hook. Reading a post
 * picks one name, looks it up and then takes from the payload what suits that event, such as a
 * prompt or a reply. Details of an unexpected type are left undefined, while an unknown name
 * discards the post.
 */
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { AgentType } from '../../../shared/terminals/records';
import type { AgentHookEvent, AgentHookEventName } from '../monitor/signals/hookEvent';

/** The names by which the agent tools call each event. */
const ACCEPTED_NAMES: Record<AgentHookEventName, string[]> = {
  SessionStart: ['SessionStart', 'session_start'],
  UserPromptSubmit: ['UserPromptSubmit', 'PreInvocation', 'before_agent_start', 'agent_start', 'AgentStart'],
  PreToolUse: ['PreToolUse', 'tool_execution_start'],
  PostToolUse: ['PostToolUse', 'PostInvocation', 'tool_execution_end'],
  PermissionRequest: ['PermissionRequest'],
  Notification: ['Notification'],
  Stop: ['Stop', 'agent_settled', 'agent-turn-complete', 'turn-ended', 'turn-complete'],
  SessionEnd: ['SessionEnd', 'session_shutdown'],
};

/** In the order in which they are told to tools that want a list. */
export const HOOK_EVENTS = Object.keys(ACCEPTED_NAMES) as AgentHookEventName[];

export interface HookOwner {
  sessionId: string;
  agentType: AgentType;
}

/** The event that a post tells of; undefined when it names none that counts. */
export function readHookEvent(
  { sessionId, agentType }: HookOwner,
  body: Record<string, unknown>,
): AgentHookEvent | undefined {
  const payload = isPlainObject(body.payload) ? body.payload : {};
  // In order of precedence. The first one that is not empty decides even if it is unknown: an
  // explicit `Nap` is not rescued by a valid name in the payload.
  const names = [
    body.explicitEvent,
    payload.hook_event_name,
    payload.hookEventName,
    payload.type,
    payload.event,
  ];
  const name = String(names.find(Boolean) ?? '').trim();
  const event = HOOK_EVENTS.find((known) => ACCEPTED_NAMES[known].includes(name));
  if (!event) return undefined;
  return {
    sessionId,
    agentType,
    event,
    cliSessionId: [payload.session_id, payload.conversationId, payload['thread-id']].find(isText),
    conversationFile: [payload.transcript_path].find(isText),
    codexReply: agentType === 'codex' && event === 'Stop' ? readCodexReply(payload) : undefined,
    prompt: event === 'UserPromptSubmit' ? readPrompt(payload) : undefined,
    reply: event === 'Stop' ? readReply(payload) : undefined,
    beginsAnother: event === 'SessionEnd' ? /^(?:clear|resume)$/.test(String(payload.reason)) : undefined,
    at: typeof body.at === 'number' && Number.isFinite(body.at) ? body.at : Date.now(),
  };
}

function readCodexReply(payload: Record<string, unknown>): AgentHookEvent['codexReply'] {
  const messages = payload['input-messages'];
  const prompt: unknown = Array.isArray(messages) ? messages.at(-1) : undefined;
  const text = payload['last-assistant-message'];
  // Both or nothing, so a reply is never paired with a missing prompt.
  return isText(prompt) && isText(text) ? { prompt, text } : undefined;
}

/** Claude Code marks what was pasted. */
function readPrompt({ prompt }: Record<string, unknown>): string | undefined {
  // Removes the tags and a line break right after each, but keeps the text between them:
  // `<pasted_content>\nabc</pasted_content>` becomes `abc`.
  return isText(prompt) ? prompt.replace(/<\/?pasted_content\b[^>]*>\n?/g, '') : undefined;
}

function readReply(payload: Record<string, unknown>): string | undefined {
  const told = [payload.last_assistant_message, payload['last-assistant-message']];
  // Skips a reply of mere white space in favour of the other spelling; the chosen text is returned
  // untrimmed.
  return told.filter(isText).find((text) => text.trim());
}

const isText = (value: unknown): value is string => typeof value === 'string';
