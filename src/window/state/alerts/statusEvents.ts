/*
 * Takes in each status event of a terminal and spreads it over the window's state: the prompt now
 * shown, an alert with its sound if it is a failure, and the last status of the session. Answers
 * to permission prompts go the other way, using the prompt number that an earlier event left in
 * the store.
 */
import { say } from '../../../shared/language';
import type { PermissionDecision, PtyStatus, PtyStatusEvent } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { activeSessionIdAtom, soundEnabledAtom, workbenchViewAtom } from '../cells';
import type { WindowContext } from '../context';
import type { Sessions } from '../sessions/sessions';
import { sectionOf, settingsAtom } from '../settings';
import { playStatusAlertSound } from './alertSound';
import { addAlert, notificationsAtom } from './alerts';
import { promptsAfter, promptsAtom } from './prompts';

/** What the terminals report: each status is kept with its session, and failures become alerts. */
export class StatusEvents {
  constructor(
    private readonly window: WindowContext,
    private readonly sessions: Sessions,
  ) {}

  /**
   * An arrow function in a field, so that it keeps its instance when passed on as a bare callback.
   */
  readonly pushStatusNotification = (event: PtyStatusEvent): void => {
    const { sessionId, status, snippet } = event;
    const session = this.sessions.find(sessionId);
    // An event for a session that the window does not have leaves no trace, not even a prompt.
    if (!session) return;
    this.window.store.set(promptsAtom, (prompts) => promptsAfter(prompts, event));
    if (event.notify && this.isAlertNotificationAllowed(status)) this.alert(session, event);
    // An event without a snippet, or with an empty one, leaves the session's earlier snippet in
    // place.
    this.sessions.update(sessionId, { lastStatus: status, ...(snippet && { lastPromptSnippet: snippet }) });
  };

  /** Answers the question that the user has seen; false when the terminal asks another one meanwhile. */
  async answerPermission(sessionId: string, decision: PermissionDecision): Promise<boolean> {
    const { core, store } = this.window;
    const prompt = store.get(promptsAtom).get(sessionId);
    // Without a prompt the core is not asked at all, and a rejected request also counts as false.
    return prompt !== undefined && core.respondPermission(sessionId, decision, prompt.id).catch(() => false);
  }

  private isAlertNotificationAllowed(status: PtyStatus): boolean {
    const notifications = sectionOf(this.window.store.get(settingsAtom), 'notifications');
    // Only an explicit false switches alerts off; a missing setting leaves them on.
    return (status === 'exited' || status === 'agent_exited') && notifications.notify_on_error !== false;
  }

  private alert(session: WorkspaceSession, event: PtyStatusEvent): void {
    const { store } = this.window;
    if (store.get(soundEnabledAtom)) playStatusAlertSound(event.status);
    // Read from the start only if the user can be looking at it: the coding area is shown, this
    // session is the active one and the window has the focus.
    const seen =
      store.get(workbenchViewAtom) === 'coding-area' &&
      store.get(activeSessionIdAtom) === session.id &&
      document.hasFocus();
    const facts = { now: Date.now(), seen, fallbackMessage: say('Terminal or agent exited with an error') };
    store.set(notificationsAtom, (alerts) => addAlert(alerts, session, event, facts));
  }
}
