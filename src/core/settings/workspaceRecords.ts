import { normalizeWorkbenchPersona, PERSONAS, type WorkbenchPersona } from '../../shared/persona';
import { isPlainObject } from '../../shared/settings/plainObjects';
import type { WorkspaceState } from '../../shared/workspace';
import type { KeyValueFile } from '../files/keyValueFile';
import { asWorkspace } from './savedWorkspace';

type PersonaWorkspaces = Partial<Record<WorkbenchPersona, WorkspaceState>>;

/** What the workspace file holds of the two workbenches. */
export class WorkspaceRecords {
  constructor(private readonly file: KeyValueFile) {}

  /**
   * Both workbenches as one. So they were stored before each persona had a window of its own; a persona that has
   * saved nothing yet still begins with it.
   */
  get shared(): WorkspaceState | undefined {
    return asWorkspace(this.file.get('workspace'));
  }

  set shared(state: WorkspaceState) {
    this.file.set('workspace', state);
  }

  of(persona: WorkbenchPersona): WorkspaceState | undefined {
    return asWorkspace(this.#byPersona()[persona]);
  }

  store(workspaces: PersonaWorkspaces): void {
    this.file.set('workspaceByPersona', { ...this.#byPersona(), ...workspaces });
  }

  /** Every stored workspace: the shared one first, then that of each persona. */
  all(): WorkspaceState[] {
    return [this.shared, ...PERSONAS.map((persona) => this.of(persona))].filter(
      (state) => state !== undefined,
    );
  }

  changeAll(change: (state: WorkspaceState) => WorkspaceState): void {
    const shared = this.shared;
    if (shared) this.shared = change(shared);
    const changed: PersonaWorkspaces = {};
    for (const persona of PERSONAS) {
      const state = this.of(persona);
      if (state) changed[persona] = change(state);
    }
    this.store(changed);
  }

  get lastActivePersona(): WorkbenchPersona | undefined {
    const stored = this.file.get('lastActivePersona');
    return typeof stored === 'string' && stored.trim() ? normalizeWorkbenchPersona(stored) : undefined;
  }

  set lastActivePersona(persona: WorkbenchPersona) {
    // Told at every change of focus: the file is written only for news.
    if (this.file.get('lastActivePersona') !== persona) this.file.set('lastActivePersona', persona);
  }

  /** The global goal, unless none was ever set. */
  get goal(): string | undefined {
    const stored = this.file.get('autopilotGlobalGoal');
    return typeof stored === 'string' ? stored : undefined;
  }

  set goal(goal: string) {
    this.file.set('autopilotGlobalGoal', goal);
  }

  /** Moves what was saved under the personas' former names to their present ones. */
  migrateLegacyPersonaKeys(): void {
    const workspaces = { ...this.#byPersona() };
    for (const persona of PERSONAS) {
      const former = persona.replace('kest-', 'varnet-');
      if (!workspaces[former] || workspaces[persona]) continue;
      workspaces[persona] = workspaces[former];
      delete workspaces[former];
      this.file.set('workspaceByPersona', workspaces);
    }
  }

  #byPersona(): Record<string, unknown> {
    const stored = this.file.get('workspaceByPersona');
    return isPlainObject(stored) ? stored : {};
  }
}
