import { atom } from 'jotai';
import { otherPersona, type WorkbenchPersona } from '../../../shared/persona';
import type {
  EnrichedProject,
  EnrichedProjectsPayload,
  ProjectTargetSpec,
} from '../../../shared/projects/records';
import { sessionsAtom } from '../cells';
import type { WindowContext } from '../context';
import { doesProjectMatchPersona } from '../sessions/sessionProject';

/** Every project that the backend knows, in its order. */
export const allProjectsAtom = atom<EnrichedProject[]>([]);
/** The projects of this window's persona. */
export const projectsAtom = atom<EnrichedProject[]>([]);
/** Turns on with the first list of the backend: until then a missing project says nothing. */
export const hasProjectListAtom = atom(false);
/** The backend lives, but its list of projects, at this path, is damaged and waits for the user. */
export const unreadableProjectStoreAtom = atom<string | null>(null);
export const isProjectStoreUnreadableAtom = atom((get) => get(unreadableProjectStoreAtom) !== null);
export const activeProjectIdAtom = atom('');
/** For which a goal is being written. */
export const goalProjectIdAtom = atom('');
export const activeTargetIdsAtom = atom<Record<string, string>>({});
/** There are sessions and no project to check them against. */
export const restoredWithoutProjectsAtom = atom(false);

export function noteWhetherSorted(store: WindowContext['store'], all: readonly EnrichedProject[]): void {
  store.set(restoredWithoutProjectsAtom, all.length === 0 && store.get(sessionsAtom).length > 0);
}

export const activeProjectAtom = atom((get): EnrichedProject | undefined => {
  const projects = get(projectsAtom);
  return projects.find((project) => project.id === get(activeProjectIdAtom)) ?? projects[0];
});

export const activeTargetAtom = atom((get): ProjectTargetSpec | undefined => {
  const project = get(activeProjectAtom);
  if (!project) return undefined;
  const chosen = get(activeTargetIdsAtom)[project.id];
  return project.targets.find((target) => target.id === chosen) ?? project.targets[0];
});

/**
 * The window's copy of the project list. A list that was asked for before a change is out of date: whoever asks notes
 * the turn first and compares it when the answer comes.
 */
export class Projects {
  private turn = 0;
  private fingerprint: string | undefined;

  constructor(private readonly window: WindowContext) {}

  get currentTurn(): number {
    return this.turn;
  }

  /** From now on every list that is still under way is out of date. */
  nextTurn(): void {
    this.turn += 1;
  }

  /** Shows a list and answers the window's own part of it. */
  applyAllProjectsSnapshot(all: EnrichedProject[]): EnrichedProject[] {
    const { store, hub } = this.window;
    store.set(hasProjectListAtom, true);
    const fingerprint = fingerprintOf(all);
    const changed = this.fingerprint !== undefined && this.fingerprint !== fingerprint;
    this.fingerprint = fingerprint;
    if (changed) hub.reloadProjects();
    // A poll mostly brings what is there already; the screens then have nothing to redraw.
    const own = filterProjectsForWindow(all, this.window.persona);
    if (!sameProjects(store.get(allProjectsAtom), all)) {
      store.set(allProjectsAtom, all);
      store.set(projectsAtom, own);
    }
    return own;
  }

  /** Keeps the active project when the window still has it, else takes the first one. */
  keepActive(preferred = this.window.store.get(activeProjectIdAtom)): void {
    const projects = this.window.store.get(projectsAtom);
    const kept = projects.find((project) => project.id === preferred) ?? projects[0];
    this.window.store.set(activeProjectIdAtom, kept?.id ?? '');
  }

  /** Asks the core for the window in which this project is shown. */
  routeProjectToCompanionWindow(project: EnrichedProject): void {
    const persona = otherPersona(this.window.persona);
    this.window.core.openPersonaWindow(persona, { projectId: project.id }).catch(() => {});
  }
}

export const filterProjectsForWindow = (all: readonly EnrichedProject[], persona: WorkbenchPersona) =>
  all.filter((project) => doesProjectMatchPersona(project, persona));

/**
 * The project list of a backend answer. An answer that admits that the project store cannot be read is none: its
 * empty list is no evidence that a project is gone.
 */
export function projectListOf(answer: unknown): EnrichedProject[] | undefined {
  const payload = answer as Partial<EnrichedProjectsPayload> | null | undefined;
  if (!payload?.ok || payload.store_unreadable || !Array.isArray(payload.projects)) return undefined;
  return payload.projects;
}

function fingerprintOf(projects: readonly EnrichedProject[]): string {
  return projects
    .map((p) =>
      [p.id, p.name, p.lang, p.project_type, p.target_profile, p.path].map((v) => v ?? '').join(':'),
    )
    .join('|');
}

function sameProjects(a: readonly EnrichedProject[], b: readonly EnrichedProject[]): boolean {
  return a.length === b.length && JSON.stringify(a) === JSON.stringify(b);
}
