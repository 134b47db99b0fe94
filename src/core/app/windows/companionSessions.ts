import type { CompanionWorktreeSession } from '../../../shared/git/worktrees';
import { otherPersona, type WorkbenchPersona } from '../../../shared/persona';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { SessionStore } from '../../settings/sessionStore';
import type { PersonaWindows } from './personaWindows';

export interface LiveSession {
  id: string;
  /** The folder that the terminal was started in. */
  cwd: string;
  persona?: WorkbenchPersona;
  lastStatus?: PtyStatus;
}

type Store = Pick<SessionStore, 'getScopedSessions' | 'isSessionRecentlyClosed' | 'findSessionPersona'>;

/** What each window knows of the other persona's terminals, to show who else works in a worktree. */
export class CompanionSessions {
  #noticeDue = false;

  constructor(
    private readonly windows: Pick<PersonaWindows, 'open' | 'getPersonaWindow' | 'toPersona'>,
    private readonly store: Store,
    private readonly liveSessions: () => LiveSession[],
  ) {}

  /** Live terminals, and what the other window, while it is open, still has to start. */
  collectCompanionSessionsFor(persona: WorkbenchPersona): CompanionWorktreeSession[] {
    const { store, windows } = this;
    const companion = otherPersona(persona);
    const isCompanions = ({ id, persona: own }: LiveSession) =>
      (own ?? store.findSessionPersona(id)) === companion;
    const saved = windows.getPersonaWindow(companion) ? store.getScopedSessions(companion) : [];
    const sessions: LiveSession[] = [
      ...saved.filter(({ id }) => !store.isSessionRecentlyClosed(id)).filter(isCompanions),
      ...this.liveSessions().filter(isCompanions),
    ];
    const byId = new Map<string, CompanionWorktreeSession>();
    for (const { id, cwd, lastStatus = 'starting' } of sessions) {
      if (id && cwd) byId.set(id, { id, cwd, lastStatus });
    }
    return [...byId.values()];
  }

  /** However many changes one piece of work makes, each window is told once after it. */
  notifyCompanionWorktreeSessions(): void {
    if (this.#noticeDue) return;
    this.#noticeDue = true;
    queueMicrotask(() => {
      this.#noticeDue = false;
      for (const { persona } of this.windows.open) {
        const sessions = this.collectCompanionSessionsFor(persona);
        this.windows.toPersona(persona, 'onCompanionWorktreeSessions', { sessions });
      }
    });
  }
}
