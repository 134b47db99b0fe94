import type { EventName } from '../../../shared/contract/codingArea';
import type { CodingAreaEvents } from '../../../shared/contract/events';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { AppWindow, Bounds, Desktop, WindowOptions } from '../../desktop/types';
import type { Caller, Payload, WindowEventsOut } from '../requests';
import { PageActions } from './pageActions';
import { MIN_WINDOW_SIZE, placeWindow } from './windowPlacement';

export interface PersonaWindow extends Caller {
  actions: PageActions;
}

/** What the workspace file knows of personas. */
export interface PersonaMemory {
  getLastActivePersona(): WorkbenchPersona | undefined;
  setLastActivePersona(persona: WorkbenchPersona): void;
  findSessionPersona(sessionId: string): WorkbenchPersona | undefined;
}

export interface PersonaWindowsParts {
  desktop: Pick<Desktop, 'open' | 'screens'>;
  memory: PersonaMemory;
  describe(
    persona: WorkbenchPersona,
    projectId?: string,
  ): Pick<WindowOptions, 'url' | 'title' | 'icon' | 'bridge'>;
  /** Answers the page's requests from now on. */
  serve(window: PersonaWindow): void;
  onClosed(persona: WorkbenchPersona): void;
  /** The browser failed. The persona's next window stands where this one stood. */
  onLost(persona: WorkbenchPersona): void;
}

/** The workbench's windows: at most one for each persona. */
export class PersonaWindows implements WindowEventsOut {
  /** In the order in which they were opened. */
  #open: PersonaWindow[] = [];
  #opening = new Map<WorkbenchPersona, Promise<PersonaWindow>>();
  #mainWindow: PersonaWindow | undefined;
  #lostPlaces = new Map<WorkbenchPersona, Partial<Bounds>>();

  constructor(private readonly parts: PersonaWindowsParts) {}

  get open(): readonly PersonaWindow[] {
    return this.#open;
  }

  get isOpening(): boolean {
    return this.#opening.size > 0;
  }

  getLiveWindows(): AppWindow[] {
    return this.#open.map(({ window }) => window);
  }

  getPersonaWindow(persona: WorkbenchPersona): AppWindow | undefined {
    return this.get(persona)?.window;
  }

  get(persona: WorkbenchPersona): PersonaWindow | undefined {
    return this.#open.find((open) => open.persona === persona);
  }

  find(window: AppWindow): PersonaWindow | undefined {
    return this.#open.find((open) => open.window === window);
  }

  /** Opens the persona's window or raises it. */
  async createWindow(persona: WorkbenchPersona, projectId?: string): Promise<PersonaWindow> {
    const known = this.get(persona) ?? this.#opening.get(persona);
    if (!known) return this.#openWindow(persona, projectId);
    const open = await known;
    open.actions.queueOrSendActivateProject(projectId);
    this.#becomeMain(open);
    await open.window.show();
    return open;
  }

  getPrimaryOrFocusedWindow(): PersonaWindow | undefined {
    return this.#open.find(({ window }) => window.focused) ?? this.#mainWindow ?? this.#open[0];
  }

  /** The window the user works in, brought to the front; the last active persona's when none is open. */
  async raisePrimaryWindow(): Promise<PersonaWindow> {
    const primary = this.getPrimaryOrFocusedWindow();
    return this.createWindow(primary?.persona ?? this.parts.memory.getLastActivePersona() ?? 'kest-arm');
  }

  /** Shows the pane of a terminal session in the window that owns it. */
  async focusPersonaSessionWindow(persona: WorkbenchPersona | undefined, sessionId: string): Promise<void> {
    const owner = persona ?? this.parts.memory.findSessionPersona(sessionId);
    const target = await (owner ? this.createWindow(owner) : this.raisePrimaryWindow());
    target.actions.queueOrSendFocusSession(sessionId);
  }

  toPersona<K extends EventName>(persona: WorkbenchPersona, event: K, ...payload: Payload<K>): void {
    const window = this.getPersonaWindow(persona);
    if (window) tell(window, event, payload);
  }

  broadcastToAllWindows<K extends EventName>(event: K, ...payload: Payload<K>): void {
    for (const window of this.getLiveWindows()) tell(window, event, payload);
  }

  toOthers<K extends EventName>(caller: Caller, event: K, ...payload: Payload<K>): void {
    for (const window of this.getLiveWindows()) if (window !== caller.window) tell(window, event, payload);
  }

  #openWindow(persona: WorkbenchPersona, projectId?: string): Promise<PersonaWindow> {
    const opening = this.#build(persona, projectId).finally(() => this.#opening.delete(persona));
    this.#opening.set(persona, opening);
    return opening;
  }

  async #build(persona: WorkbenchPersona, projectId?: string): Promise<PersonaWindow> {
    const bounds = this.#lostPlaces.get(persona) ?? (await this.#place());
    this.#lostPlaces.delete(persona);
    const window = await this.parts.desktop.open({
      ...this.parts.describe(persona, projectId),
      bounds,
      minSize: MIN_WINDOW_SIZE,
    });
    const send = <K extends EventName>(event: K, payload: CodingAreaEvents[K]) =>
      tell(window, event, [payload]);
    const opened: PersonaWindow = { persona, window, actions: new PageActions(persona, send) };
    opened.actions.queueOrSendActivateProject(projectId);
    this.#open.push(opened);
    this.#becomeMain(opened);
    this.#follow(opened);
    this.parts.serve(opened);
    console.log(`[Window ${persona}] Opened "${window.title}" at ${JSON.stringify(bounds)}`);
    return opened;
  }

  async #place() {
    const beside = await this.#open[0]?.window.bounds().catch(() => undefined);
    const screens = await this.parts.desktop.screens().catch(() => []);
    return placeWindow(screens, beside);
  }

  #follow(opened: PersonaWindow): void {
    const { window, persona, actions } = opened;
    window.on('focus', () => this.#becomeMain(opened));
    window.on('navigated', () => {
      actions.pageGone();
      window.suppressAccelerators(false);
    });
    window.on('closed', () => {
      this.#open = this.#open.filter((open) => open !== opened);
      if (this.#mainWindow === opened) this.#mainWindow = this.#open[0];
      this.parts.onClosed(persona);
    });
    window.on('lost', () => {
      this.#lostPlaces.set(persona, window.lastBounds);
      this.parts.onLost(persona);
    });
    window.on('console', ({ level, text, source, line }) => {
      console.log(`[Window ${persona}] ${level}: ${text} (${source}:${line})`);
    });
    window.on('crashed', () => console.error(`[Window ${persona}] The page's process ended`));
    window.on('load-failed', ({ url }) => console.error(`[Window ${persona}] Could not load ${url}`));
  }

  #becomeMain(window: PersonaWindow): void {
    this.#mainWindow = window;
    this.parts.memory.setLastActivePersona(window.persona);
  }
}

/** A window that closes meanwhile misses the event, as it should. */
function tell(window: AppWindow, event: EventName, payload: unknown[]): void {
  window.send(event, ...payload).catch(() => {});
}
