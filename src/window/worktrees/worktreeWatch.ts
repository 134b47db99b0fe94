import { atom } from 'jotai';
import { findCheckout, normalizeFsPath } from '../../shared/git/worktreePaths';
import type {
  CompanionWorktreeSession,
  WorktreeOverview,
  WorktreeOverviewEntry,
} from '../../shared/git/worktrees';
import type { WindowContext } from '../state/context';
import { activeProjectAtom } from '../state/projects/projects';
import { projectTerminalGroupsAtom } from '../state/sessions/sessionLists';

const REFRESH_INTERVAL_MS = 30_000;

/** The worktrees of each project that the window shows, by the project's path as paths are compared. */
export const worktreeOverviewsAtom = atom<ReadonlyMap<string, WorktreeOverview>>(
  new Map<string, WorktreeOverview>(),
);
/** The terminals of the other persona's window. */
export const companionSessionsAtom = atom<CompanionWorktreeSession[]>([]);

/** The projects with terminals and the active one, as one text, so that only another set is a change. */
const watchedPathsAtom = atom((get) => {
  const used = get(projectTerminalGroupsAtom).filter(({ sessions }) => sessions.length > 0);
  const paths = [...used.map(({ project }) => project.path), get(activeProjectAtom)?.path];
  return [...new Set(paths.filter(Boolean))].sort().join('\n');
});

/** The worktree in which a terminal of a project works, and whether its name says anything. */
export function worktreeOfFolder(
  overviews: ReadonlyMap<string, WorktreeOverview>,
  projectPath: string,
  folder: string,
): { facts: WorktreeOverviewEntry; showName: boolean } | undefined {
  const overview = overviews.get(normalizeFsPath(projectPath));
  const facts = overview?.isGitRepo ? findCheckout(folder, overview.worktrees) : undefined;
  return overview && facts && { facts, showName: overview.worktrees.length > 1 };
}

/** Keeps the overviews fresh while somebody looks at the window. */
export class WorktreeWatch {
  private newestLoad = 0;

  constructor(private readonly window: Pick<WindowContext, 'store' | 'core'>) {}

  /** Returns what ends it. */
  start(): () => void {
    const { store, core } = this.window;
    const tick = () => {
      if (document.visibilityState === 'visible') void this.load();
    };
    const timer = setInterval(tick, REFRESH_INTERVAL_MS);
    window.addEventListener('focus', tick);
    const stops = [
      store.sub(watchedPathsAtom, () => void this.load()),
      core.onCompanionWorktreeSessions(({ sessions }) => store.set(companionSessionsAtom, sessions)),
    ];
    void this.load();
    return () => {
      this.newestLoad += 1;
      clearInterval(timer);
      window.removeEventListener('focus', tick);
      for (const stop of stops) stop();
    };
  }

  /** Looks at the disk itself, after something changed there. */
  readonly refresh = (): void => void this.load(true);

  private async load(force = false): Promise<void> {
    const { store, core } = this.window;
    this.newestLoad += 1;
    const load = this.newestLoad;
    const paths = store.get(watchedPathsAtom).split('\n').filter(Boolean);
    const answers = await Promise.all(
      paths.map((path) => core.getWorktreeOverview(path, force).catch(() => undefined)),
    );
    if (load !== this.newestLoad) return;
    const overviews = new Map<string, WorktreeOverview>();
    for (const [index, path] of paths.entries()) {
      const overview = answers[index];
      if (overview) overviews.set(normalizeFsPath(path), overview);
    }
    store.set(worktreeOverviewsAtom, overviews);
    const companions = answers.findLast(Boolean)?.companionSessions;
    if (companions) store.set(companionSessionsAtom, companions);
  }
}
