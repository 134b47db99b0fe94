import { atom } from 'jotai';
import { say } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { WindowContext } from '../context';
import type { Companions } from '../sessions/companions';
import { doesProjectMatchPersona } from '../sessions/sessionProject';
import {
  activeProjectAtom,
  allProjectsAtom,
  noteWhetherSorted,
  type Projects,
  projectListOf,
} from './projects';

/** The project whose name is being changed here, since the hub page cannot do it. */
export const localSettingsProjectAtom = atom<EnrichedProject | null>(null);

/** Changes of projects that are made in this window or in its hub page. */
export class ProjectChanges {
  constructor(
    private readonly window: WindowContext,
    private readonly projects: Projects,
    private readonly companions: Companions,
  ) {}

  /** Shows the list that a change has led to, and tells the other window. */
  adopt(all: EnrichedProject[], deletedProjectId?: string): void {
    const { store, core } = this.window;
    this.projects.nextTurn();
    this.projects.applyAllProjectsSnapshot(all);
    noteWhetherSorted(store, all);
    this.projects.keepActive();
    this.companions.reconcileSessionsWithProjects(all, deletedProjectId);
    core.notifyProjectsChanged();
  }

  /** Has the other persona's window show a project that belongs to it. */
  handOver(project: EnrichedProject | undefined): void {
    if (project && !doesProjectMatchPersona(project, this.window.persona)) {
      this.projects.routeProjectToCompanionWindow(project);
    }
  }

  /** Answers why the project keeps its stack, or nothing. */
  async handleChangeActiveProjectLang(lang: string): Promise<string | undefined> {
    const { store, backend, hub } = this.window;
    const id = store.get(activeProjectAtom)?.id;
    if (!id) return undefined;
    const answer = await backend.ask('POST /api/projects/change-lang', { id, lang: lang.toLowerCase() });
    const all = projectListOf(answer);
    if (!all) return errorOf(answer);
    this.adopt(all);
    hub.reloadProjects();
    this.handOver(all.find((project) => project.id === id));
    return undefined;
  }

  /** Answers why the project keeps its name, or nothing. */
  async rename({ id }: EnrichedProject, name: string, description: string): Promise<string | undefined> {
    const { store, backend, hub } = this.window;
    const answer = await backend.post('/api/projects/rename', { id, name, description }).catch(failure);
    if (!isPlainObject(answer) || !answer.ok) return errorOf(answer);
    const renamed = (project: EnrichedProject) =>
      project.id === id ? { ...project, name, description } : project;
    this.adopt(store.get(allProjectsAtom).map(renamed));
    hub.reloadProjects();
    return undefined;
  }
}

const failure = (error: unknown) => ({ error: error instanceof Error ? error.message : '' });

function errorOf(answer: unknown): string {
  const error = isPlainObject(answer) ? answer.error : undefined;
  return typeof error === 'string' && error ? error : say('Could not save project settings.');
}
