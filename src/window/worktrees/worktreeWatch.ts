import { atom } from 'jotai';
import { findCheckout, normalizeFsPath } from '../../shared/git/worktreePaths';
import type {
  CompanionWorktreeSession,
  WorktreeOverview,
  WorktreeOverviewEntry,
} from '../../shared/git/worktrees';
import type { WindowContext } from '../state/context';
import { restOfPress } from '../state/presses';
import { activeProjectAtom } from '../state/projects/projects';
import { projectTerminalGroupsAtom } from '../state/sessions/sessionLists';

const REFRESH_INTERVAL_MS = 30_000;
/** One round through all projects gives way to presses for so long at most. */
const LONGEST_WAIT_MS = 10_000;

/** The worktrees of each project that the window shows, by the project's path as paths are compared. */
export const worktreeOverviewsAtom = atom<ReadonlyMap<string, WorktreeOverview>>(
  new Map<string, WorktreeOverview>(),
);
/** The terminals of the other persona's window. */
export const companionSessionsAtom = atom<CompanionWorktreeSession[]>([]);

/** The active project, then the others with terminals, as one text, so that only another list is a change. */
const watchedPathsAtom = atom((get) => {
  const used = get(projectTerminalGroupsAtom).filter(({ sessions }) => sessions.length > 0);
  const others = used.map(({ project }) => project.path).sort();
  return [...new Set([get(activeProjectAtom)?.path, ...others])].filter(Boolean).join('\n');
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

  /**
   * One project after the other, the active one first. While git starts for a project, the core has no time for keys,
   * so it gets as much time again for them, and for what somebody has just opened.
   */
  private async load(force = false): Promise<void> {
    const { store, core } = this.window;
    this.newestLoad += 1;
    const load = this.newestLoad;
    const paths = store.get(watchedPathsAtom).split('\n').filter(Boolean);
    const overviews = new Map<string, WorktreeOverview>();
    let patience = force ? 0 : LONGEST_WAIT_MS;
    for (const path of paths) {
      const began = performance.now();
      const answer = await core.getWorktreeOverview(path, force).catch(() => undefined);
      if (load !== this.newestLoad) return;
      if (answer) {
        const { companionSessions, ...overview } = answer;
        overviews.set(normalizeFsPath(path), overview);
        store.set(companionSessionsAtom, companionSessions);
      }
      if (path === paths[0]) this.show(new Map([...store.get(worktreeOverviewsAtom), ...overviews]));
      const wait = Math.min(restOfPress(), patience);
      patience -= wait;
      await new Promise((resolve) => setTimeout(resolve, Math.max(wait, performance.now() - began)));
    }
    if (load === this.newestLoad) this.show(overviews);
  }

  /** Most looks say nothing new, and are to draw nothing. */
  private show(overviews: ReadonlyMap<string, WorktreeOverview>): void {
    const { store } = this.window;
    const textOf = (all: ReadonlyMap<string, WorktreeOverview>) => JSON.stringify([...all].sort());
    if (textOf(overviews) !== textOf(store.get(worktreeOverviewsAtom)))
      store.set(worktreeOverviewsAtom, overviews);
  }
}
