import { atom } from 'jotai';
import type { DockLayout, WorkspaceSaveOptions, WorkspaceState } from '../../../shared/workspace';
import {
  activeSessionIdAtom,
  boardDockCells,
  type DockCells,
  desktopNotifyEnabledAtom,
  enabledPanelsAtom,
  hostDockCells,
  isWorkspaceLoadedAtom,
  layoutModeAtom,
  sessionsAtom,
  soundEnabledAtom,
  visiblePaneIdsAtom,
} from '../cells';
import type { WindowContext } from '../context';
import { globalGoalAtom } from '../goals';
import { hasProjectListAtom, restoredWithoutProjectsAtom } from '../projects/projects';
import { closedSessionIdsAtom } from '../sessions/sessions';

const SAVE_DELAY_MS = 800;
/** What agents merely report comes often and matters little after a new start. */
const SAVE_REPORTS_DELAY_MS = 30_000;

/** Writes the window's workbench back: a moment after the last change, and at once when the page goes away. */
export class WorkspaceSaver {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private reportsTimer: ReturnType<typeof setTimeout> | undefined;
  private isLeaving = false;

  constructor(private readonly window: WindowContext) {}

  /** Watches everything that is saved. Returns what ends it. */
  watch(): () => void {
    const { store } = this.window;
    const docks = [boardDockCells, hostDockCells].flatMap((cells) => [
      cells.panelPlacement,
      cells.bottomDockOpen,
      cells.rightDockOpen,
      cells.activeBottomPanel,
      cells.activeRightPanel,
    ]);
    const watched = [
      ...[arrangementAtom, layoutModeAtom, activeSessionIdAtom, visiblePaneIdsAtom, soundEnabledAtom],
      ...[desktopNotifyEnabledAtom, enabledPanelsAtom, globalGoalAtom, restoredWithoutProjectsAtom],
      ...[isWorkspaceLoadedAtom, hasProjectListAtom, ...docks],
    ];
    const stops = [
      ...watched.map((cell) => store.sub(cell, () => this.saveSoon())),
      store.sub(sessionsAtom, () => {
        this.reportsTimer ??= setTimeout(() => this.persistCurrentState(), SAVE_REPORTS_DELAY_MS);
      }),
    ];
    // On a reload nothing later than the first event reaches the core; a page can also end without that one.
    globalThis.addEventListener('beforeunload', this.leave);
    globalThis.addEventListener('pagehide', this.leave);
    return () => {
      this.stopTimers();
      for (const stop of stops) stop();
      globalThis.removeEventListener('beforeunload', this.leave);
      globalThis.removeEventListener('pagehide', this.leave);
    };
  }

  private readonly leave = (): void => {
    if (this.isLeaving) return;
    this.isLeaving = true;
    this.persistCurrentState();
    // A page that stays after all saves again when it goes.
    setTimeout(() => {
      this.isLeaving = false;
    });
  };

  saveSoon(delay = SAVE_DELAY_MS): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.persistCurrentState(), delay);
  }

  private stopTimers(): void {
    clearTimeout(this.timer);
    clearTimeout(this.reportsTimer);
    this.reportsTimer = undefined;
  }

  /** Saves now. While no list of projects could be read at all, restored sessions are saved only with options. */
  persistCurrentState(options?: WorkspaceSaveOptions): void {
    const { store, core } = this.window;
    this.stopTimers();
    if (!store.get(isWorkspaceLoadedAtom)) return;
    const isUnchecked = store.get(restoredWithoutProjectsAtom) && !store.get(hasProjectListAtom);
    if (isUnchecked && !options) return;
    const closed = store.get(closedSessionIdsAtom);
    const discardedSessionIds = [...new Set([...(options?.discardedSessionIds ?? []), ...closed])];
    if (closed.size > 0) store.set(closedSessionIdsAtom, new Set<string>());
    const saveOptions = discardedSessionIds.length > 0 ? { ...options, discardedSessionIds } : options;
    core.saveWorkspace(this.state(), saveOptions).catch(() => {});
  }

  private state(): WorkspaceState {
    const { store, widgets } = this.window;
    // Reading and sending all terminals takes a while. The core knows the text of those that live, and has that of the
    // others stored, so only the last save has it all.
    const texts = this.isLeaving ? widgets.serializeAllTermWraps() : undefined;
    const goal = store.get(globalGoalAtom);
    return {
      version: 1,
      layoutMode: store.get(layoutModeAtom),
      activeSessionId: store.get(activeSessionIdAtom),
      visiblePaneIds: store.get(visiblePaneIdsAtom),
      soundEnabled: store.get(soundEnabledAtom),
      desktopNotifyEnabled: store.get(desktopNotifyEnabledAtom),
      ...(goal ? { autopilotGlobalGoal: goal } : {}),
      sessions: store
        .get(sessionsAtom)
        .map((session) => ({ ...session, scrollback: texts && (texts[session.id] ?? session.scrollback) })),
      dockLayout: this.dockLayout(boardDockCells),
      hostDockLayout: this.dockLayout(hostDockCells),
    };
  }

  private dockLayout(cells: DockCells): DockLayout {
    const { store } = this.window;
    return {
      panelPlacement: store.get(cells.panelPlacement),
      bottomDockOpen: store.get(cells.bottomDockOpen),
      rightDockOpen: store.get(cells.rightDockOpen),
      activeBottomTab: store.get(cells.activeBottomPanel),
      activeRightTab: store.get(cells.activeRightPanel),
      terminalsVisible: store.get(enabledPanelsAtom).terminals,
    };
  }
}

const REPORTED = new Set(['lastStatus', 'lastPromptSnippet', 'scrollback']);

/** The sessions without what their terminals report all the time. */
const arrangementAtom = atom((get) =>
  JSON.stringify(get(sessionsAtom), (name, value) => (REPORTED.has(name) ? undefined : value)),
);
