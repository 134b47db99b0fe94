import type { HookRequestBody } from './hookClient';

/** What pi hands to an extension, as far as this one uses it. */
export interface PiExtensions {
  on?(event: string, handler: (event?: { toolName?: unknown }) => Promise<void> | void): void;
}

const ANSWER_WAIT_MS = 1200;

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
export function reportLifecycle(pi: PiExtensions): void {
  const { KEST_HOOK_URL: url, KEST_SESSION_ID: sessionId, KEST_HOOK_TOKEN: token } = process.env;
  if (!url || !sessionId || !token || typeof pi.on !== 'function') return;
  const post = async (explicitEvent: string, payload: object) => {
    const body: HookRequestBody = {
      sessionId,
      token,
      agentType: 'pi',
      explicitEvent,
      payload,
      at: Date.now(),
    };
    await fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(ANSWER_WAIT_MS),
    }).catch(() => {});
  };
  for (const [name, explicitEvent] of Object.entries(EVENTS)) {
    pi.on(name, (event) => {
      const toolName = name.startsWith('tool_') ? event?.toolName : undefined;
      const posted = post(explicitEvent, typeof toolName === 'string' ? { tool_name: toolName } : {});
      // pi ends right after this one, and the post with it, unless it is asked to wait.
      if (explicitEvent === 'SessionEnd') return posted;
    });
  }
}
