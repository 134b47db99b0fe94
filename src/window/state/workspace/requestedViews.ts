import type { EnrichedProject } from '../../../shared/projects/records';
import { afterChange } from '../afterChange';
import { isWorkspaceLoadedAtom, sessionsAtom } from '../cells';
import type { WindowContext } from '../context';
import { type Projects, projectListOf, projectsAtom } from '../projects/projects';
import type { Sessions } from '../sessions/sessions';

/**
 * Shows what the core asks for: a project, or a session whose desktop notification was clicked. A request that
 * comes before the workspace has loaded, or before its session has arrived, waits.
 */
export class RequestedViews {
  private sessionId: string | undefined;
  private projectId: string | undefined;

  constructor(
    private readonly window: WindowContext,
    private readonly projects: Projects,
    private readonly sessions: Sessions,
  ) {}

  /** Returns what ends it. */
  watch(): () => void {
    return afterChange(this.window.store, [isWorkspaceLoadedAtom, sessionsAtom], () => this.show());
  }

  readonly showSession = (sessionId: string): void => {
    this.sessionId = sessionId;
    this.show();
  };

  readonly showProject = (projectId: string): void => {
    this.projectId = projectId;
    this.show();
  };

  private show(): void {
    if (!this.window.store.get(isWorkspaceLoadedAtom)) return;
    if (this.projectId) void this.openProject(this.projectId);
    this.projectId = undefined;
    if (!this.sessionId || !this.sessions.find(this.sessionId)) return;
    this.sessions.handleSelectSession(this.sessionId);
    this.sessionId = undefined;
  }

  private async openProject(projectId: string): Promise<void> {
    const project = this.listed(projectId) ?? (await this.readListed(projectId));
    if (!project) return;
    this.sessions.showTerminals();
    this.sessions.handleOpenProjectCodingWorkspace(project);
  }

  private listed(projectId: string): EnrichedProject | undefined {
    return this.window.store.get(projectsAtom).find(({ id }) => id === projectId);
  }

  /** The other window may have made the project a moment ago. */
  private async readListed(projectId: string): Promise<EnrichedProject | undefined> {
    const all = projectListOf(await this.window.backend.get('/api/projects').catch(() => undefined));
    if (all) this.projects.applyAllProjectsSnapshot(all);
    return this.listed(projectId);
  }
}
