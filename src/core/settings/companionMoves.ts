import type { WorkbenchPersona } from '../../shared/persona';
import type { WorkspaceSession } from '../../shared/workspace';

/**
 * Sessions that one persona's window gave to the other persona. Each waits until a window of its new persona has
 * saved it, and is announced to that window once.
 */
export class CompanionMoves {
  readonly #pendingMigratedByPersona = perPersona();
  readonly #notifiableMigratedByPersona = perPersona();

  recordMigratedToOther(to: WorkbenchPersona, sessions: WorkspaceSession[]): void {
    for (const session of sessions) {
      this.#pendingMigratedByPersona[to].set(session.id, session);
      this.#notifiableMigratedByPersona[to].set(session.id, session);
    }
  }

  /** The sessions that `held` does not contain; the others have arrived. */
  waitingFor(persona: WorkbenchPersona, held: ReadonlySet<string>): WorkspaceSession[] {
    for (const id of held) this.#pendingMigratedByPersona[persona].delete(id);
    return [...this.#pendingMigratedByPersona[persona].values()];
  }

  forget(persona: WorkbenchPersona, sessionIds: Iterable<string>): void {
    for (const id of sessionIds) {
      this.#pendingMigratedByPersona[persona].delete(id);
      this.#notifiableMigratedByPersona[persona].delete(id);
    }
  }

  takeUnannounced(persona: WorkbenchPersona): WorkspaceSession[] {
    const sessions = [...this.#notifiableMigratedByPersona[persona].values()].map((session) => ({
      ...session,
    }));
    this.#notifiableMigratedByPersona[persona].clear();
    return sessions;
  }
}

function perPersona(): Record<WorkbenchPersona, Map<string, WorkspaceSession>> {
  return { 'kest-arm': new Map(), 'kest-desktop': new Map() };
}
