import type { AutopilotWiring } from '../autopilot/autopilotWiring';
import type { OwnConversations } from '../launch/ownConversations';
import type { AgentHookEvent } from '../monitor/signals/hookEvent';
import type { AgentResultService } from '../results/agentResultService';
import type { ResultCapture } from '../results/resultCapture';
import type { LiveSessions, PtySession } from '../session/ptySession';

/** Codex tells of a turn's end in a report and in an event, at about the same time and in any order. */
const REPORT_WAIT_MS = 700;

/** Applies what an agent tool tells of itself to the terminal that it runs in. */
export class HookIntake {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly capture: ResultCapture,
    private readonly results: AgentResultService,
    private readonly autopilot: Pick<AutopilotWiring, 'promptTold' | 'replyTold'>,
    private readonly conversations: Pick<OwnConversations, 'note'>,
  ) {}

  handleAgentHook(hook: AgentHookEvent): void {
    const session = this.sessions.get(hook.sessionId);
    if (session?.agentType !== hook.agentType || this.take(session, hook)) return;
    const { generation } = session;
    setTimeout(() => {
      const isSameAgent = this.sessions.isLive(session) && session.generation === generation;
      if (isSameAgent && session.toldReply === undefined) this.take(session, hook);
    }, REPORT_WAIT_MS).unref();
  }

  /** False for what tools say in conversations of their own beside the user's: it is not the agent's. */
  private take(session: PtySession, hook: AgentHookEvent): boolean {
    if (!session.monitor.onHookEvent(hook)) return false;
    const { results } = this;
    const { event, cliSessionId, codexReply, reply } = hook;
    if (cliSessionId) {
      const isOther = session.cliSessionId !== undefined && session.cliSessionId !== cliSessionId;
      if (isOther) results.invalidateHandoff(session);
      if (isOther && event === 'SessionStart') session.beginConversation();
      session.cliSessionId = cliSessionId;
    }
    this.conversations.note(session, hook);
    const prompt = hook.prompt ?? codexReply?.prompt;
    if (prompt?.trim()) this.autopilot.promptTold(session, prompt);
    if (codexReply) results.captureCodexNotification(session, codexReply.prompt, codexReply.text);
    if (event === 'UserPromptSubmit' && session.status() === 'running') {
      session.runsOwnCommand = false;
      session.toldReply = undefined;
    }
    if (event === 'SessionEnd') results.invalidateHandoff(session);
    if (event === 'Stop' || event === 'UserPromptSubmit') results.noteHandoffLifecycle(session, event);
    if (event === 'Stop') {
      // Only a command that has set the agent to work ends a turn. The event of its beginning may have been lost.
      const command = session.runsOwnCommand ? session.dashboardInstruction?.text : undefined;
      if (command?.startsWith('/')) this.autopilot.promptTold(session, command);
      session.pendingSubmit = false;
      session.runsOwnCommand = false;
      session.toldReply = reply;
      if (reply) this.autopilot.replyTold(session, reply);
      this.capture.scheduleResultCapture(session);
    }
    return true;
  }
}
