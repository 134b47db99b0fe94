/*
 * Decides what is stored when the window of a persona saves its sessions, and what it gets back on
 * loading. A save cleans the sessions, adds those that arrived from the other persona, works out
 * what the other one then holds, and writes both workbenches and a merged shared one. What was
 * chosen for single sessions, which moves are pending and which ids were closed live in memory
 * beside the records. The chosen values go over whatever a window sends or the file holds.
 */
import { otherPersona, PERSONAS, type WorkbenchPersona } from '../../shared/persona';
import {
  GOAL_MAX_CHARS,
  type WorkspaceSaveOptions,
  type WorkspaceSession,
  type WorkspaceState,
} from '../../shared/workspace';
import { CompanionMoves } from './companionMoves';
import { companionWorkspace } from './companionWorkspace';
import { asWorkspace, idList, idsOf, sessionList } from './savedWorkspace';
import { SessionChoices } from './sessionChoices';
import type { WorkspaceRecords } from './workspaceRecords';

/**
 * Undefined means that the settings do not say; then the value of the workspace counts.
 */
export interface AlertSwitches {
  sound?: boolean;
  desktop?: boolean;
}

/** The saved workbench of each persona, and the way of sessions from one to the other. */
export class Workspaces {
  readonly recentlyClosedIds = new RecentlyClosed();
  readonly #moves = new CompanionMoves();
  readonly #choices = new SessionChoices();

  /**
   * The switches are asked for at every save, so that a change in the settings counts from the
   * next one; when this object is built, the store has no settings yet.
   */
  constructor(
    private readonly records: WorkspaceRecords,
    private readonly alertSwitches: () => AlertSwitches,
  ) {}

  load(persona?: WorkbenchPersona): WorkspaceState | null {
    const own = persona && this.records.of(persona);
    const state = own ?? this.records.shared;
    if (!state) return null;
    const goal = this.globalGoal;
    const keepsOwnGoal = own !== undefined && this.records.goal === undefined && goal === '';
    return {
      ...state,
      autopilotGlobalGoal: keepsOwnGoal ? own.autopilotGlobalGoal : goal,
      sessions: state.sessions.map((session) => this.#choices.laidOver(session)),
    };
  }

  save(sent: WorkspaceState, persona?: WorkbenchPersona, options?: WorkspaceSaveOptions): void {
    const received = asWorkspace(sent);
    if (!received) throw new Error('A workspace needs a list of sessions');
    // Must come before anything is stored: a shared workspace that is already there would make
    // this look like a later save.
    const goal = this.#goalOfSave(received);
    const discarded = new Set(idList(options?.discardedSessionIds));
    for (const id of discarded) this.sessionClosed(id);

    const state = this.#sanitize(received, goal);
    if (!persona) {
      this.records.shared = state;
      return;
    }
    const other = otherPersona(persona);
    const companions = sessionList(options?.migratedCompanionSessions);
    // Sessions given away must stop waiting for this persona, or the next step would add them to
    // it again.
    this.#moves.forget(persona, idsOf(companions));
    const own = this.#withArrivals(state, persona);
    const ownIds = idsOf(own.sessions);
    this.#moves.forget(other, ownIds);

    // Reads the shared workspace before it is replaced below. With a, b and c stored only there, a
    // first save of a alone leaves b and c to the other persona.
    const theirs = companionWorkspace(this.records.of(other), this.records.shared, {
      own,
      given: companions
        .filter(({ id }) => !ownIds.has(id) && !discarded.has(id))
        .map(this.#choices.sanitizeSession),
      discarded,
      sanitize: this.#choices.sanitizeSession,
    });
    this.#moves.recordMigratedToOther(other, theirs.moved);
    this.records.store({ [persona]: own, ...(theirs.state && { [other]: theirs.state }) });
    this.records.shared = together(own, theirs.state, persona);
  }

  findSessionPersona(sessionId: string): WorkbenchPersona | undefined {
    return PERSONAS.find((persona) => this.sessionsOf(persona).some((session) => session.id === sessionId));
  }

  sessionsOf(persona: WorkbenchPersona): WorkspaceSession[] {
    return this.records.of(persona)?.sessions ?? [];
  }

  /**
   * Touches memory alone; a session that is stored stays in the file until a save drops it.
   */
  sessionClosed(sessionId: string): void {
    this.recentlyClosedIds.add(sessionId);
    this.#choices.forget(sessionId);
    for (const persona of PERSONAS) this.#moves.forget(persona, [sessionId]);
  }

  takeMovedSessions(persona: WorkbenchPersona): WorkspaceSession[] {
    return this.#moves.takeUnannounced(persona);
  }

  get globalGoal(): string {
    // An empty goal that was recorded counts as set and hides the one in the shared workspace.
    const goal = this.records.goal ?? this.records.shared?.autopilotGlobalGoal;
    return typeof goal === 'string' ? trimGoal(goal) : '';
  }

  set globalGoal(goal: string) {
    // No cut to the limit here: the store has refused longer goals already.
    const autopilotGlobalGoal = goal.trim();
    this.records.goal = autopilotGlobalGoal;
    this.records.changeAll((state) => ({ ...state, autopilotGlobalGoal }));
  }

  setSessionEnabled(sessionId: string, autopilotEnabled: boolean): void {
    // Remembered before the file is touched, so the choice holds even when storing it throws.
    this.#choices.sessionAutopilotEnabled.set(sessionId, autopilotEnabled);
    this.#changeSession(sessionId, { autopilotEnabled });
  }

  setSessionGoal(sessionId: string, goal: string): void {
    const autopilotGoal = goal.trim();
    this.#choices.sessionAutopilotGoals.set(sessionId, autopilotGoal);
    this.#changeSession(sessionId, { autopilotGoal });
  }

  storedTexts(): ReadonlyMap<string, string> {
    const sessions = this.records.all().flatMap((state) => state.sessions);
    // The shared workspace comes first and a later entry replaces an earlier one, so the persona's
    // own text wins. Empty text is skipped and leaves an earlier one standing.
    return new Map(sessions.flatMap(({ id, scrollback }) => (scrollback ? [[id, scrollback]] : [])));
  }

  storedSessionGoals(): Record<string, string> {
    const goals = new Map<string, string>();
    for (const { id, autopilotGoal } of this.records.all().flatMap((state) => state.sessions)) {
      if (typeof autopilotGoal === 'string') goals.set(id, autopilotGoal);
    }
    return Object.fromEntries(goals);
  }

  /** Those set since the core started: they hold also while the file cannot be read. */
  get chosenSessionGoals(): Record<string, string> {
    return Object.fromEntries(this.#choices.sessionAutopilotGoals);
  }

  /** Only the first save of a new workbench brings the goal along; from then on it is set on its own. */
  #goalOfSave(state: WorkspaceState): string {
    if (this.records.goal !== undefined || this.records.shared) return this.globalGoal;
    if (typeof state.autopilotGlobalGoal !== 'string') return '';
    this.records.goal = trimGoal(state.autopilotGlobalGoal);
    return this.globalGoal;
  }

  /**
   * For the alerts the settings win, then what the window sent, then true: off in the settings and
   * on in the window gives off.
   */
  #sanitize(state: WorkspaceState, autopilotGlobalGoal: string): WorkspaceState {
    const { sound, desktop } = this.alertSwitches();
    return {
      ...state,
      soundEnabled: sound ?? state.soundEnabled ?? true,
      desktopNotifyEnabled: desktop ?? state.desktopNotifyEnabled ?? true,
      autopilotGlobalGoal,
      sessions: state.sessions.map(this.#choices.sanitizeSession),
    };
  }

  /** Adds the sessions that were given to this persona and that its window does not know yet. */
  #withArrivals(state: WorkspaceState, persona: WorkbenchPersona): WorkspaceState {
    // If the window sends c with no active session while b waits, the result is c, b with b
    // active.
    const waiting = this.#moves.waitingFor(persona, idsOf(state.sessions)).map(this.#choices.sanitizeSession);
    return {
      ...state,
      activeSessionId: state.activeSessionId || (waiting[0]?.id ?? null),
      sessions: [...state.sessions, ...waiting],
    };
  }

  /**
   * A session can be stored in the shared workspace and with its persona, so every copy is
   * changed; an unknown id changes none.
   */
  #changeSession(sessionId: string, change: Partial<WorkspaceSession>): void {
    this.records.changeAll((state) => ({
      ...state,
      sessions: state.sessions.map((session) =>
        session.id === sessionId ? { ...session, ...change } : session,
      ),
    }));
  }
}

/**
 * Blanks at the ends are cut first, so they do not count towards the limit.
 */
const trimGoal = (goal: string) => goal.trim().slice(0, GOAL_MAX_CHARS);

/** Both workbenches as one, with the dock that each persona arranged for itself. */
function together(
  own: WorkspaceState,
  theirs: WorkspaceState | undefined,
  persona: WorkbenchPersona,
): WorkspaceState {
  // A session that both hold is taken from the one that is saving.
  const ownIds = idsOf(own.sessions);
  const arm = persona === 'kest-arm' ? own : theirs;
  const desktop = persona === 'kest-desktop' ? own : theirs;
  return {
    ...own,
    sessions: [...own.sessions, ...(theirs?.sessions ?? []).filter((session) => !ownIds.has(session.id))],
    dockLayout: arm?.dockLayout ?? own.dockLayout,
    hostDockLayout: desktop?.hostDockLayout ?? own.hostDockLayout,
  };
}

const LIMIT = 500;

/** Ids of the sessions that were closed last. An id that is already there keeps its place. */
class RecentlyClosed {
  readonly #ids = new Set<string>();

  add(sessionId: string): void {
    this.#ids.add(sessionId);
    if (this.#ids.size <= LIMIT) return;
    // A set keeps the order of insertion, so the first id is the oldest: adding a 501st drops it.
    for (const oldest of this.#ids) {
      this.#ids.delete(oldest);
      break;
    }
  }

  delete(sessionId: string): void {
    this.#ids.delete(sessionId);
  }

  has(sessionId: string): boolean {
    return this.#ids.has(sessionId);
  }
}
