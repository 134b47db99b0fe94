export const MAX_GOAL_CHAT_MESSAGES = 60;
export const MAX_GOAL_CHAT_CHARS = 2000;

export interface GoalChatMessage {
  id: string;
  role: 'user' | 'assistant';
  at: string;
  text: string;
  /** The tools that the model used for this reply. */
  activities?: string[];
  proposals?: GoalChatProposal[];
  reviewer?: string;
  latencyMs?: number;
}

/** What the model suggests doing. Nothing is done before the user has confirmed it. */
export interface GoalChatProposal {
  id: string;
  kind: 'steer_agent' | 'update_goal' | 'resume_goal' | 'stop_goal';
  title: string;
  summary: string;
  sessionId?: string;
  sessionTitle?: string;
  text?: string;
  updateMode?: 'append' | 'replace';
  reason: string;
  status: 'pending' | 'executed' | 'cancelled' | 'failed';
  executedAt?: string;
  resultNote?: string;
}

export interface GoalChatSendRequest {
  goalRunId: string;
  text: string;
  locale?: string;
}

export interface GoalChatConfirmRequest {
  goalRunId: string;
  messageId: string;
  proposalId: string;
  decision: 'confirm' | 'cancel';
  editedText?: string;
}
