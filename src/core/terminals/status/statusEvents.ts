import type { UserDecision } from '../../../shared/autopilot/decisions';
import type { WorkbenchPersona } from '../../../shared/persona';
import { settingAt } from '../../../shared/settings/keyPaths';
import type { Settings } from '../../../shared/settings/records';
import type { PtyExitEvent, PtyStatus, PtyStatusEvent } from '../../../shared/terminals/records';
import type { Desktop } from '../../desktop/types';
import type { DetectedStatus } from '../monitor/detectedStatus';
import type { TerminalWindows } from '../session/output';

export interface StatusEventsParts {
  windows: TerminalWindows;
  getSettings(): Settings;
  /** The window that shows a session; undefined when nobody knows. */
  personaOf(sessionId: string): WorkbenchPersona | undefined;
  notify: Desktop['notify'];
  focusSession(persona: WorkbenchPersona | undefined, sessionId: string): void;
  onSessionsChanged(): void;
}

type DecisionWords = 'sessionTitle' | 'kind' | 'goalTag' | 'promptQuestion' | 'autopilotReason';

/** Tells the windows, and where nobody looks the desktop, what happens in the terminals. */
export class StatusEvents {
  desktopNotifyEnabled = true;

  constructor(private readonly parts: StatusEventsParts) {}

  emitStatus(sessionId: string, title: string, change: DetectedStatus, shouldNotify: boolean): void {
    const { status, reason, exitCode, promptId } = change;
    // Without a text the window would go on showing the question before.
    const isUnexplained = status === 'needs_attention' && !change.snippet;
    const snippet = isUnexplained ? 'Answer in terminal' : change.snippet;
    const notify = shouldNotify && this.isAlertAllowed(status);
    const persona = this.parts.personaOf(sessionId);
    this.sendStatus(persona, { sessionId, status, reason, snippet, exitCode, notify, promptId });
    this.parts.onSessionsChanged();

    if (!notify || this.isWatched(persona)) return;
    const heading = status === 'exited' ? 'Error · ' : 'Agent Error · ';
    this.showNotification(heading + title, snippet || reason, () =>
      this.parts.focusSession(this.parts.personaOf(sessionId) ?? persona, sessionId),
    );
  }

  /** Without a persona every window is told. */
  sendStatus(persona: WorkbenchPersona | undefined, event: PtyStatusEvent): void {
    const { windows } = this.parts;
    if (persona) windows.toPersona(persona, 'onPtyStatus', event);
    else windows.broadcastToAllWindows('onPtyStatus', event);
  }

  sendExit(persona: WorkbenchPersona | undefined, event: PtyExitEvent): void {
    const { windows } = this.parts;
    if (persona) windows.toPersona(persona, 'onPtyExit', event);
    else windows.broadcastToAllWindows('onPtyExit', event);
  }

  /** Only ends with an error alert; a question of an agent reaches its window without noise. */
  isAlertAllowed(status: PtyStatus): boolean {
    const isEnd = status === 'exited' || status === 'agent_exited';
    return isEnd && this.setting('notify_on_error') !== false;
  }

  /** The Autopilot has left a decision to the user. */
  notifyAutopilotDecision(decision: Pick<UserDecision, 'sessionId' | DecisionWords>): void {
    const { sessionId, sessionTitle, kind, goalTag, promptQuestion, autopilotReason } = decision;
    const persona = this.parts.personaOf(sessionId);
    const tag = goalTag ? `[${goalTag}] ` : '';
    const need = kind === 'permission' ? 'Permission Needed' : 'Answer Needed';
    this.showNotification(
      `${tag}Autopilot ${need} · ${sessionTitle}`,
      promptQuestion || autopilotReason,
      () => this.parts.focusSession(persona, sessionId),
    );
  }

  private showNotification(title: string, body: string, onClick: () => void): void {
    if (!this.desktopNotifyEnabled) return;
    this.parts.notify({ title, body, silent: this.setting('sound_enabled') !== true, onClick });
  }

  /** Whether the user has the session's window before them. */
  private isWatched(persona: WorkbenchPersona | undefined): boolean {
    const { windows } = this.parts;
    const owners = persona ? [windows.getPersonaWindow(persona)] : windows.getLiveWindows();
    return owners.some((window) => window?.focused);
  }

  private setting(name: string) {
    return settingAt(this.parts.getSettings(), 'notifications', name);
  }
}
