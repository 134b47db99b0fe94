import type { ResultSnapshot } from '../../shared/terminals/results';
import type { PtySession } from './PtySession';

/** What the terminals tell the service that captures the agents' replies and hands them on. */
export interface ReplyService {
  /** The hand-over whose answer is awaited in this terminal has lost its ground. */
  invalidateHandoff(session: PtySession): void;
  noteHandoffLifecycle(session: PtySession, event: 'Stop' | 'UserPromptSubmit'): void;
  captureCodexNotification(session: PtySession, prompt: string, text: string): void;
  captureDashboardTurn(session: PtySession, readWorkSeq: () => number): Promise<ResultSnapshot | undefined>;
  latestReply(sessionId: string, generation: string): ResultSnapshot | undefined;
  forget(sessionId: string): void;
}

export const NO_REPLIES: ReplyService = {
  invalidateHandoff: () => {},
  noteHandoffLifecycle: () => {},
  captureCodexNotification: () => {},
  captureDashboardTurn: async () => undefined,
  latestReply: () => undefined,
  forget: () => {},
};
