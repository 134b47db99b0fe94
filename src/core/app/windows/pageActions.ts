import type { CodingAreaEvents } from '../../../shared/contract/events';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { WorkspaceSession } from '../../../shared/workspace';

type ActionEvent = 'onActivateProject' | 'onFocusSession' | 'onCompanionSessionsMigrated' | 'onAppMenuAction';
type SendAction = <K extends ActionEvent>(event: K, payload: CodingAreaEvents[K]) => void;

/**
 * What one window's page is asked to do. A page can act only once it has subscribed, so until it reports
 * ready the requests wait here.
 */
export class PageActions {
  #ready = false;
  #activateProjectId = '';
  #focusSessionId = '';
  #companionSessions = new Map<string, WorkspaceSession>();
  #menuActions: string[] = [];

  constructor(
    private readonly persona: WorkbenchPersona,
    private readonly send: SendAction,
  ) {}

  queueOrSendMenuAction(action: string): void {
    this.#menuActions.push(action);
    this.#deliver();
  }

  /** Only the project asked for last becomes the active one. */
  queueOrSendActivateProject(projectId: string | undefined): void {
    this.#activateProjectId = projectId || this.#activateProjectId;
    this.#deliver();
  }

  queueOrSendFocusSession(sessionId: string): void {
    this.#focusSessionId = sessionId || this.#focusSessionId;
    this.#deliver();
  }

  /** A session handed over twice keeps its place and takes the newer record. */
  queueOrSendCompanionSessions(sessions: WorkspaceSession[]): void {
    for (const session of sessions) this.#companionSessions.set(session.id, session);
    this.#deliver();
  }

  pageReady(): void {
    this.#ready = true;
    this.#deliver();
  }

  /** The page reloads or shows another one: what comes now waits for its subscription. */
  pageGone(): void {
    this.#ready = false;
  }

  #deliver(): void {
    if (!this.#ready) return;
    if (this.#activateProjectId) this.send('onActivateProject', this.#activateProjectId);
    if (this.#focusSessionId) this.send('onFocusSession', this.#focusSessionId);
    if (this.#companionSessions.size > 0) {
      const sessions = [...this.#companionSessions.values()];
      this.send('onCompanionSessionsMigrated', { persona: this.persona, sessions });
    }
    for (const action of this.#menuActions) this.send('onAppMenuAction', action);
    this.#activateProjectId = '';
    this.#focusSessionId = '';
    this.#companionSessions.clear();
    this.#menuActions = [];
  }
}
