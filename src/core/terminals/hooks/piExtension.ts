import type * as Http from 'node:http';
import { writeHookBody } from './hookBody';
import { postToHook } from './postToHook';

/** What pi hands to an extension, as far as this one uses it. */
export interface PiExtensions {
  on?(event: string, handler: (event?: PiEvent, context?: PiContext) => Promise<void> | void): void;
}

export interface PiContext {
  isIdle?(): boolean;
  sessionManager?: { getSessionId?(): string; getSessionFile?(): string | undefined };
}

export interface PiEvent {
  toolName?: unknown;
  /** Before a run begins. */
  prompt?: unknown;
  /** At the end of a run: all its messages. */
  messages?: PiMessage[];
}

interface PiMessage {
  role: string;
  content: string | { type: string; text?: string }[];
  /** What has ended the answer early. */
  errorMessage?: string;
}

/** A busy computer may take seconds for the first post. */
const POST_MS = 30_000;
/** pi waits for the last one. */
const LAST_POST_MS = 1200;
const SETTLE_MS = 300;

const EVENTS = {
  session_start: 'SessionStart',
  before_agent_start: 'UserPromptSubmit',
  agent_start: 'UserPromptSubmit',
  tool_execution_start: 'PreToolUse',
  tool_execution_end: 'PostToolUse',
  agent_settled: 'Stop',
  session_shutdown: 'SessionEnd',
};

/** Runs inside pi and tells the application what the agent does. It never delays pi and hides its own faults. */
export function reportLifecycle(http: typeof Http, pi: PiExtensions): void {
  const { KEST_HOOK_URL: url, KEST_SESSION_ID: sessionId, KEST_HOOK_TOKEN: token } = process.env;
  if (!url || !sessionId || !token || typeof pi.on !== 'function') return;
  const post = (explicitEvent: string, payload: object) => {
    const body = writeHookBody({ sessionId, token, agentType: 'pi', explicitEvent, payload, at: Date.now() });
    const waitMs = explicitEvent === 'SessionEnd' ? LAST_POST_MS : POST_MS;
    return postToHook(http, url, body, waitMs).catch(() => {});
  };
  // More runs may follow before pi has settled; the last one's answer is the turn's.
  let answer: string | undefined;
  let hasSettled = false;
  pi.on('agent_end', (event, context) => {
    answer = lastAnswer(event?.messages ?? []);
    hasSettled = false;
    // Before 0.80 pi does not tell that it has.
    setTimeout(() => {
      if (!hasSettled && context?.isIdle?.()) void post('Stop', { last_assistant_message: answer });
    }, SETTLE_MS);
  });
  pi.on('agent_settled', () => {
    hasSettled = true;
  });
  for (const [name, explicitEvent] of Object.entries(EVENTS)) {
    pi.on(name, (event, context) => {
      const posted = post(explicitEvent, {
        session_id: name === 'session_start' ? context?.sessionManager?.getSessionId?.() : undefined,
        transcript_path: context?.sessionManager?.getSessionFile?.(),
        prompt: name === 'before_agent_start' ? event?.prompt : undefined,
        tool_name: name.startsWith('tool_') ? event?.toolName : undefined,
        last_assistant_message: name === 'agent_settled' ? answer : undefined,
      });
      // pi ends right after this one, and the post with it, unless it is asked to wait.
      if (explicitEvent === 'SessionEnd') return posted;
    });
  }
}

function lastAnswer(messages: PiMessage[]): string | undefined {
  const message = messages.findLast(({ role }) => role === 'assistant');
  if (typeof message?.content === 'string') return message.content;
  const text = message?.content.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n');
  return text || message?.errorMessage;
}
