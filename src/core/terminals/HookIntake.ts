import type { AgentHookEvent } from './monitor/hookEvent';
import type { LiveSessions } from './PtySession';
import type { ResultCapture } from './ResultCapture';
import type { ReplyService } from './replyService';

/** Applies what an agent tool tells of itself to the terminal that it runs in. */
export class HookIntake {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly capture: ResultCapture,
    private readonly replies: () => ReplyService,
  ) {}

  handleAgentHook(hook: AgentHookEvent): void {
    const session = this.sessions.get(hook.sessionId);
    if (session?.agentType !== hook.agentType) return;
    // Tools run conversations of their own beside the user's: what these say is not the agent's.
    if (!session.monitor.onHookEvent(hook)) return;

    const replies = this.replies();
    const { event, cliSessionId, codexReply } = hook;
    if (cliSessionId) {
      if (session.cliSessionId && session.cliSessionId !== cliSessionId) replies.invalidateHandoff(session);
      session.cliSessionId = cliSessionId;
    }
    if (codexReply) replies.captureCodexNotification(session, codexReply.prompt, codexReply.text);
    if (event === 'SessionEnd') replies.invalidateHandoff(session);
    if (event === 'Stop' || event === 'UserPromptSubmit') replies.noteHandoffLifecycle(session, event);
    if (event === 'Stop') {
      session.pendingSubmit = false;
      this.capture.schedule(session);
    }
  }
}
