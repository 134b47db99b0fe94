import type { AgentHookEvent } from './monitor/hookEvent';
import type { LiveSessions } from './PtySession';
import type { ResultCapture } from './ResultCapture';
import type { AgentResultService } from './results/AgentResultService';

/** Applies what an agent tool tells of itself to the terminal that it runs in. */
export class HookIntake {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly capture: ResultCapture,
    private readonly results: AgentResultService,
  ) {}

  handleAgentHook(hook: AgentHookEvent): void {
    const session = this.sessions.get(hook.sessionId);
    if (session?.agentType !== hook.agentType) return;
    // Tools run conversations of their own beside the user's: what these say is not the agent's.
    if (!session.monitor.onHookEvent(hook)) return;

    const { results } = this;
    const { event, cliSessionId, codexReply, reply } = hook;
    if (cliSessionId) {
      if (session.cliSessionId && session.cliSessionId !== cliSessionId) results.invalidateHandoff(session);
      session.cliSessionId = cliSessionId;
    }
    if (codexReply) results.captureCodexNotification(session, codexReply.prompt, codexReply.text);
    if (event === 'SessionEnd') results.invalidateHandoff(session);
    if (event === 'Stop' || event === 'UserPromptSubmit') results.noteHandoffLifecycle(session, event);
    if (event === 'Stop') {
      session.pendingSubmit = false;
      session.toldReply = reply;
      this.capture.scheduleResultCapture(session);
    }
  }
}
