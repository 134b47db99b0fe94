/*
 * Fills the cells of the board's tabs from the backend, with one fetcher for each kind of answer,
 * and empties those that belong to a project when another becomes active. Requests about targets
 * and logs remember the project they were made for, and their answers are kept only if it is still
 * shown. The board's twin and inventory are asked for without a project and so survive a change.
 * The fetchers are handed out by tab, and a refresh runs those of one tab together.
 */
import type { PrimitiveAtom } from 'jotai';
import { isSameJson } from '../../../../shared/jsonValues';
import type { DockTab } from '../../../../shared/workspace';
import { dockStateAtom } from '../../../frame/docks/dockCells';
import type { WindowContext } from '../../../state/context';
import { type DockProject, dockProjectAtom } from '../../cells';
import { withSign } from '../../frame/StatusLine';
import type { Announce } from '../../handoff/handOff';
import { Fetcher } from '../../polling';
import {
  deployErrorAtom,
  deployLangAtom,
  deployRightModeAtom,
  diagReportAtom,
  diagTargetAppAtom,
  inventoryAskedAtAtom,
  inventoryDataAtom,
  inventoryLoadingAtom,
  lastSeenAppsAtom,
  selectedLogTargetIdAtom,
  statusMessageAtoms,
  targetLogsAtom,
  targetsStatusAtom,
  twinDataAtom,
  twinLoadingAtom,
} from './cells';

/**
 * A board refers back to its window, but as the value of a weak entry it does not keep that window
 * alive.
 */
const boards = new WeakMap<WindowContext, Board>();

/** Both zones of a window share one; it lives as long as the window. */
export function boardOf(window: WindowContext): Board {
  const board = boards.get(window) ?? new Board(window);
  boards.set(window, board);
  return board;
}

/** What the board's tabs work with: it fills their cells from the backend and keeps them with the active project. */
export class Board {
  readonly store: WindowContext['store'];

  readonly targets = new Fetcher(
    (signal) => this.fetchTargets(signal),
    () => this.project.projectPath,
  );
  /**
   * Both parts are needed, since the logs are asked for by project and by target.
   */
  readonly logs = new Fetcher(
    (signal) => this.fetchLogs(signal),
    () => `${this.project.projectPath} ${this.store.get(selectedLogTargetIdAtom)}`,
  );
  /**
   * An answer that reports a failure is kept too; only a request without an answer leaves the old
   * twin.
   */
  readonly twin = new Fetcher(async (signal) => {
    const answer = await this.window.backend.ask('GET /api/board/twin', {}, signal);
    if (!answer.unanswered) this.keep(twinDataAtom, answer);
  });
  readonly inventory = new Fetcher(async (signal) => {
    // Taken before the request, so that a start or stop during the wait counts as later than this
    // inventory.
    const askedAt = Date.now();
    const answer = await this.window.backend.ask('GET /api/board/inventory', {}, signal);
    // With requests made at 100 and 200, if the second is answered first, the answer to the first
    // is dropped here.
    if (answer.unanswered || askedAt < this.store.get(inventoryAskedAtAtom)) return;
    this.keep(inventoryDataAtom, answer);
    this.store.set(inventoryAskedAtAtom, askedAt);
    // A good answer without a list means that nothing is there; a failed one without a list says
    // nothing, and the last seen applications stay.
    const apps = answer.categories?.managed_apps ?? (answer.ok ? [] : undefined);
    // Set even when the list is the same, because the newer time alone can overrule a target's
    // older start.
    if (apps) this.store.set(lastSeenAppsAtom, { askedAt, apps });
  });

  constructor(readonly window: WindowContext) {
    this.store = window.store;
    // The subscription reports a change without the former value, so it is remembered here for
    // comparison.
    let before = this.project;
    this.store.set(deployLangAtom, before.projectLang);
    this.store.sub(dockProjectAtom, () => {
      this.follow(before, this.project);
      before = this.project;
    });
  }

  /**
   * Read anew each time. Code that waits for an answer must hold the project from before the
   * request and pass that to shows.
   */
  get project(): DockProject {
    return this.store.get(dockProjectAtom);
  }

  /** An answer that comes late must not stand under the name of another project. */
  shows({ projectId, projectPath }: DockProject): boolean {
    // Target and language are left out: changing them does not make an answer about the project
    // wrong.
    return projectId === this.project.projectId && projectPath === this.project.projectPath;
  }

  /** Writes the status line of the zone that holds the tab. */
  announcer(tab: DockTab): Announce {
    // The placement is looked up for each message, so a tab that moves during a long deploy has
    // its later messages in the new zone.
    return (text, tone) =>
      this.store.set(statusMessageAtoms[this.store.get(dockStateAtom).placement[tab]], withSign(text, tone));
  }

  /** The fetchers for what a tab shows. */
  fetchersOf(tab: DockTab): Fetcher[] {
    if (tab === 'preview') return [];
    if (tab === 'output') return [this.twin];
    // Logs are fetched only while the deploy tab shows them.
    const showsLogs = tab === 'deploy' && this.store.get(deployRightModeAtom) === 'logs';
    return [this.inventory, this.targets, ...(showsLogs ? [this.logs] : [])];
  }

  /** For a press on a tab's refresh button, which waits meanwhile. The polls leave it alone. */
  async refresh(tab: 'deploy' | 'output'): Promise<void> {
    const loading = tab === 'deploy' ? inventoryLoadingAtom : twinLoadingAtom;
    this.store.set(loading, true);
    await Promise.all(this.fetchersOf(tab).map((fetcher) => fetcher.now()));
    this.store.set(loading, false);
  }

  private follow(before: DockProject, { projectLang, targetId }: DockProject): void {
    const { store } = this;
    // The store already holds the new project here, so asking about the former one tells whether
    // it was replaced.
    const isAnotherProject = !this.shows(before);
    if (projectLang !== before.projectLang) store.set(deployLangAtom, projectLang);
    // An empty choice makes the log selection fall back to the first listed target.
    if (isAnotherProject || targetId !== before.targetId) store.set(selectedLogTargetIdAtom, targetId ?? '');
    if (!isAnotherProject) return;
    // Without polled rows the targets come from the list of projects until the next status
    // arrives.
    store.set(targetsStatusAtom, []);
    store.set(targetLogsAtom, null);
    store.set(deployErrorAtom, null);
    store.set(diagTargetAppAtom, '');
    store.set(diagReportAtom, null);
  }

  private async fetchTargets(signal: AbortSignal): Promise<void> {
    const { project } = this;
    if (!project.projectId) return;
    const answer = await this.window.backend.ask('GET /api/targets/status', scopeOf(project), signal);
    // After a failed answer the rows stay as they were last told.
    if (answer.ok && this.shows(project)) this.keep(targetsStatusAtom, answer.targets);
  }

  private async fetchLogs(signal: AbortSignal): Promise<void> {
    const { project } = this;
    const targetId = this.store.get(selectedLogTargetIdAtom);
    if (!targetId) return;
    const values = { target_id: targetId, ...scopeOf(project) };
    const answer = await this.window.backend.ask('GET /api/targets/logs', values, signal);
    // The selection may have changed during the wait even within the same project, and these logs
    // would then belong to the wrong target.
    if (!answer.ok || !this.shows(project) || targetId !== this.store.get(selectedLogTargetIdAtom)) return;
    this.keep(targetLogsAtom, { targetId, build: answer.build_log, run: answer.run_log });
  }

  /** An answer that says nothing new draws nothing. */
  private keep<T>(cell: PrimitiveAtom<T>, value: NoInfer<T>): void {
    // Jotai tells subscribers only of a value that is not identical, so the known object itself is
    // handed back.
    this.store.set(cell, (known) => (isSameJson(known, value) ? known : value));
  }
}

/** How the routes for targets are told the project. */
export const scopeOf = ({ projectId, projectPath }: DockProject) => ({
  ...(projectId && { project_id: projectId }),
  project_dir: projectPath,
});
