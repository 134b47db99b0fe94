import type { WorkspaceSession } from '../../shared/workspace';

const SCROLLBACK_LIMIT = 150_000;

/**
 * Autopilot switches and goals that were set for sessions since the core started. They win over what windows
 * send and over what is stored.
 */
export class SessionChoices {
  readonly sessionAutopilotEnabled = new Map<string, boolean>();
  readonly sessionAutopilotGoals = new Map<string, string>();

  forget(sessionId: string): void {
    this.sessionAutopilotEnabled.delete(sessionId);
    this.sessionAutopilotGoals.delete(sessionId);
  }

  /** The session as a window is to see it. */
  laidOver(session: WorkspaceSession): WorkspaceSession {
    return {
      ...session,
      autopilotEnabled: this.sessionAutopilotEnabled.get(session.id) ?? session.autopilotEnabled,
      autopilotGoal: this.sessionAutopilotGoals.get(session.id) ?? session.autopilotGoal,
    };
  }

  /** The session as it is stored. */
  readonly sanitizeSession = (session: WorkspaceSession): WorkspaceSession => {
    const { initialPrompt: _, scrollback, ...kept } = this.laidOver(session);
    return {
      ...kept,
      autopilotEnabled: kept.autopilotEnabled === true,
      ...(typeof scrollback === 'string' &&
        scrollback && { scrollback: scrollback.slice(-SCROLLBACK_LIMIT) }),
    };
  };
}
