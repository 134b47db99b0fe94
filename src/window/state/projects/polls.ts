import { atom } from 'jotai';
import type { EnrichedProject } from '../../../shared/projects/records';
import { DEFAULT_MDNS_HOST } from '../../../shared/settings/defaults';
import type { WindowContext } from '../context';
import { backendReadyAtom, backendUrlAtom } from './backendClient';
import {
  activeProjectAtom,
  activeTargetAtom,
  allProjectsAtom,
  noteWhetherSorted,
  type Projects,
  projectListOf,
  unreadableProjectStoreAtom,
} from './projects';

const POLL_MS = 2500;
/** A poll may wait behind a build; after this it is given up. */
const GIVE_UP_MS = 100_000;
/** So many failed polls in a row, and the backend may have died: asking the core for its address starts it anew. */
const FAILURES_BEFORE_ASKING = 4;

export interface BoardConnectionSnapshot {
  connected: boolean;
  usbAny: boolean;
  sshTarget: string;
}

export const boardConnectionAtom = atom<BoardConnectionSnapshot>({
  connected: false,
  usbAny: false,
  sshTarget: DEFAULT_MDNS_HOST,
});

export interface HostRunnerState {
  running: boolean;
  pid: number | null;
}

export const hostRunnerByProjectAtom = atom<Record<string, HostRunnerState>>({});

/** The key of everything that is kept per project folder and target. */
export function normalizeDesktopDraftProjectKey(projectPath: string | undefined, targetId?: string): string {
  const path = (projectPath ?? '').trim().replaceAll('\\', '/').replace(/\/+$/, '') || '__unbound__';
  return targetId ? `${path}::${targetId}` : path;
}

const activeTargetKeyAtom = atom((get) =>
  normalizeDesktopDraftProjectKey(get(activeProjectAtom)?.path, get(activeTargetAtom)?.id),
);

export const hostRunnerLiveAtom = atom(
  (get): HostRunnerState =>
    get(hostRunnerByProjectAtom)[get(activeTargetKeyAtom)] ?? { running: false, pid: null },
);

/** One kind of request, open once at most. */
class Poll {
  private open: AbortController | undefined;

  constructor(private readonly request: (signal: AbortSignal) => Promise<void>) {}

  /** For the timer: an answer may be long in coming. */
  tick(): void {
    if (!this.open) this.now();
  }

  now(): void {
    this.stop();
    const open = new AbortController();
    const limit = setTimeout(() => open.abort(), GIVE_UP_MS);
    this.open = open;
    void this.request(open.signal).finally(() => {
      clearTimeout(limit);
      if (this.open === open) this.open = undefined;
    });
  }

  stop(): void {
    this.open?.abort();
    this.open = undefined;
  }
}

/** Follows the backend: the projects, the board of a board window, the running program of a desktop window. */
export class Polls {
  private failures = 0;
  private tick: ReturnType<typeof setInterval> | undefined;
  /** The state that the last list belongs to: who names it is answered only when there is news. */
  private known = { state: '', turn: -1 };
  private readonly forProjects = new Poll((signal) => this.pollProjects(signal));
  private readonly forBoard = new Poll((signal) => this.pollBoard(signal));
  private readonly forProgram = new Poll((signal) => this.syncHostState(signal));

  constructor(
    private readonly window: WindowContext,
    private readonly projects: Projects,
    private readonly onProjects: (all: EnrichedProject[]) => void,
  ) {}

  /** Runs while the backend's address is known; starts anew when it changes. Returns what ends it. */
  start(): () => void {
    const { store } = this.window;
    const restart = () => {
      this.stop();
      if (!store.get(backendReadyAtom)) return;
      this.pollHardwareAndProjects();
      this.tick = setInterval(() => this.look(), POLL_MS);
    };
    const stops = [store.sub(backendReadyAtom, restart), store.sub(backendUrlAtom, restart)];
    if (!this.isForBoard) stops.push(store.sub(activeTargetKeyAtom, () => this.forProgram.now()));
    restart();
    return () => {
      this.stop();
      for (const stop of stops) stop();
    };
  }

  private get isForBoard(): boolean {
    return this.window.persona === 'kest-arm';
  }

  private stop(): void {
    clearInterval(this.tick);
    for (const poll of [this.forProjects, this.forBoard, this.forProgram]) poll.stop();
  }

  /** Asks for everything at once. */
  pollHardwareAndProjects(): void {
    if (!this.window.store.get(backendReadyAtom)) return;
    this.known.state = '';
    this.forProjects.now();
    if (this.isForBoard) this.forBoard.now();
    else this.forProgram.now();
  }

  private look(): void {
    // While nothing is new, the list that is here sorts the terminals that have come or outlived their grace.
    if (this.known.state) this.onProjects(this.window.store.get(allProjectsAtom));
    this.forProjects.tick();
    if (!this.isForBoard) this.forProgram.tick();
  }

  private async pollProjects(signal: AbortSignal): Promise<void> {
    const turn = this.projects.currentTurn;
    const known = this.known.turn === turn ? this.known.state : '';
    const answer = await this.window.backend.get('/api/projects', { known }, signal).catch(() => undefined);
    if (signal.aborted) return;
    // The answer may have come because the board is another.
    if (this.isForBoard) this.forBoard.now();
    const all = projectListOf(answer);
    const { store_unreadable: isUnreadable, store_path: path = '', state = '' } = Object(answer);
    this.window.store.set(unreadableProjectStoreAtom, isUnreadable === true ? String(path) : null);
    if (!all) {
      this.known.state = '';
      this.noteFailure();
      return;
    }
    // The hub page shows what became of its own last try.
    if (this.failures > 0) this.window.hub.reloadProjects();
    this.failures = 0;
    if (turn !== this.projects.currentTurn) return;
    this.known = { state: String(state), turn };
    this.projects.applyAllProjectsSnapshot(all);
    noteWhetherSorted(this.window.store, all);
    this.projects.keepActive();
    this.onProjects(all);
  }

  private noteFailure(): void {
    this.failures += 1;
    if (this.failures % FAILURES_BEFORE_ASKING !== 0) return;
    this.window.core
      .getStudioBackendUrl()
      .then((url) => url && this.window.store.set(backendUrlAtom, url))
      .catch(() => {});
  }

  private async pollBoard(signal: AbortSignal): Promise<void> {
    const answer = await this.window.backend
      .get('/api/setup/live-connection', undefined, signal)
      .catch(() => undefined);
    if (signal.aborted) return;
    if (!answer) {
      // The next list then comes at once, and the board is asked for again.
      this.known.state = '';
      return;
    }
    const { ethernet_ssh: ssh, usb } = answer as {
      ethernet_ssh?: { connected?: boolean; ssh_target?: string };
      usb?: Record<string, unknown>;
    };
    const connected = ssh?.connected === true;
    this.window.store.set(boardConnectionAtom, (known) => {
      const next = {
        connected,
        usbAny: usb?.x21_xds110_jtag_connected === true || usb?.x20_cp2105_uart_connected === true,
        sshTarget: (connected && ssh?.ssh_target) || DEFAULT_MDNS_HOST,
      };
      return JSON.stringify(known) === JSON.stringify(next) ? known : next;
    });
  }

  private async syncHostState(signal: AbortSignal): Promise<void> {
    const { store, backend } = this.window;
    const projectPath = store.get(activeProjectAtom)?.path;
    if (!projectPath || !store.get(backendReadyAtom)) return;
    const targetId = store.get(activeTargetAtom)?.id ?? '';
    const query = { project_dir: projectPath, target_id: targetId };
    const answer = await backend.ask('GET /api/host/state', query, signal);
    if (!answer.ok || signal.aborted) return;
    const key = normalizeDesktopDraftProjectKey(projectPath, targetId);
    handleHostRunningChange(store, key, { running: answer.running, pid: answer.pid });
  }
}

export function handleHostRunningChange(
  store: WindowContext['store'],
  key: string,
  state: HostRunnerState,
): void {
  store.set(hostRunnerByProjectAtom, (known) => {
    const current = known[key];
    const same = current?.running === state.running && current.pid === state.pid;
    return same ? known : { ...known, [key]: state };
  });
}
