import type { AgentType } from '../../../../shared/terminals/records';

export type AgentHookEventName =
  | 'SessionStart'
  | 'UserPromptSubmit'
  | 'PreToolUse'
  | 'PostToolUse'
  | 'PermissionRequest'
  | 'Notification'
  | 'Stop'
  | 'SessionEnd';

/** A lifecycle event that an agent tool posted, after the endpoint checked and normalised it. */
export interface AgentHookEvent {
  sessionId: string;
  /** The type registered for the launch, never what the poster says. */
  agentType: AgentType;
  event: AgentHookEventName;
  /** The tool's own session: `session_id`, `conversationId` or, for Codex notifications, `thread-id`. */
  cliSessionId?: string;
  /** In which the tool keeps its conversation, once something was said in it. */
  conversationFile?: string;
  codexReply?: { prompt: string; text: string };
  /** With UserPromptSubmit: the prompt as the tool got it. */
  prompt?: string;
  /** With the end of a turn: the agent's last words in it. */
  reply?: string;
  /** With the end of a session: the tool itself goes on, with another one. */
  beginsAnother?: boolean;
  /** The poster's clock, in milliseconds. */
  at: number;
}
