/*
 * Builds a real PtyManager for tests, with a fake desktop in place of the application's windows
 * and a temporary folder as home. Events that the manager sends go through the window callbacks
 * into fake windows, which record them, and the helpers at the end read those records. A test
 * opens a persona's window before it expects events there, creates sessions, waits with shows or
 * eventually, and finally calls close. The settings and saved sessions are shared with the manager
 * by reference, so a test can change them while it runs.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { WorkbenchPersona } from '../../../shared/persona';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { PtyCreateRequest, PtyStatusEvent } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { createFakeDesktop, type FakeWindow } from '../../desktop/fake';
import { AutopilotLog } from '../autopilot/autopilotLog';
import { PtyManager, type PtyManagerParts } from '../ptyManager';
import { ScriptedAutopilot, scriptedModels, withoutChat } from './scriptedAutopilot';

/**
 * Upper limit for one wait, not a delay: a condition that holds sooner ends the wait within about
 * one polling step.
 */
const PATIENCE_MS = 60_000;

/** Terminals as the application has them, with real programs in them and recording windows around them. */
export class TestTerminals {
  /**
   * Field initializers run from top to bottom and before the constructor body, so userData can
   * build on home, and the manager can use them all.
   */
  readonly desktop = createFakeDesktop();
  readonly home = mkdtempSync(join(tmpdir(), 'terminals-'));
  readonly userData = join(this.home, 'user data');
  /**
   * A deep copy, so that a test that changes a setting does not change the defaults for the next
   * one.
   */
  readonly settings = structuredClone(DEFAULT_SETTINGS_JSON);
  /** The sessions of the saved workspace. */
  readonly saved: WorkspaceSession[] = [];
  readonly manager: PtyManager;
  private readonly windows = new Map<WorkbenchPersona, FakeWindow>();

  /**
   * Read before the constructor body puts the temporary folder into HOME.
   */
  private readonly usualHome = process.env.HOME;

  constructor(parts: Partial<PtyManagerParts> = {}) {
    // Shells must not read the start-up files of whoever runs the tests.
    process.env.HOME = this.home;
    // The optional call drops the event when a persona has no open window.
    const tell = (window: FakeWindow | undefined, name: string, payload: unknown[]) =>
      void window?.send(name, ...payload);
    this.manager = new PtyManager({
      userDataDir: this.userData,
      sharesUserData: false,
      repoRoot: this.home,
      backendDataDir: join(this.userData, 'backend'),
      getBackendUrl: () => 'http://127.0.0.1:1',
      store: {
        getSettings: () => this.settings,
        findSessionPersona: () => undefined,
        getScopedSessions: () => this.saved,
      },
      windows: {
        getLiveWindows: () => this.desktop.windows(),
        getPersonaWindow: (persona) => this.window(persona),
        toPersona: (persona, event, ...payload) => tell(this.window(persona), event, payload),
        broadcastToAllWindows: (event, ...payload) => {
          for (const window of this.desktop.windows()) tell(window, event, payload);
        },
      },
      notify: (notice) => this.desktop.notify(notice),
      focusPersonaSession: () => {},
      onWorktreeSessionsChanged: () => {},
      models: scriptedModels,
      autopilotLog: new AutopilotLog(join(this.userData, 'autopilot-report.jsonl')),
      // A new ScriptedAutopilot comes from each call of the inner function, so scripted state is
      // not shared through this factory.
      createAutopilot: () => withoutChat(() => new ScriptedAutopilot()),
      ...parts,
    });
  }

  /**
   * Opening a persona a second time replaces its entry in the map, and later persona events go to
   * the newer window. The older one still gets broadcasts for as long as the desktop lists it.
   */
  async open(persona: WorkbenchPersona): Promise<FakeWindow> {
    const window = await this.desktop.open({ url: `app://${persona}`, bridge: '' });
    this.windows.set(persona, window);
    return window;
  }

  /**
   * The request is spread last, so a test can override any default, even the id or the persona.
   * Without overrides the session is a plain shell in the temporary home.
   */
  create(id: string, request: Partial<PtyCreateRequest> = {}) {
    const persona = 'kest-arm';
    return this.manager.createSession({
      id,
      title: id,
      agentType: 'shell',
      cwd: this.home,
      persona,
      ...request,
    });
  }

  async close(): Promise<void> {
    // Sessions end and the autopilot's writing is awaited before the folder goes, since both may
    // still use files below it.
    await this.manager.killAll();
    await this.manager.autopilot.written();
    process.env.HOME = this.usualHome;
    rmSync(this.home, { recursive: true, force: true });
  }

  /**
   * Treats a closed window like one that was never opened, though its entry stays in the map.
   */
  private window(persona: WorkbenchPersona): FakeWindow | undefined {
    const window = this.windows.get(persona);
    return window?.closed ? undefined : window;
  }
}

export function outputOf(window: FakeWindow, sessionId: string): string {
  return window.streamed.get(`onPtyData ${sessionId}`) ?? '';
}

/** Waits until the window got this output of the terminal. */
export async function shows(window: FakeWindow, sessionId: string, expected: string | RegExp): Promise<void> {
  const isShown = () => {
    const output = outputOf(window, sessionId);
    return typeof expected === 'string' ? output.includes(expected) : expected.test(output);
  };
  const describe = () => `${expected} in ${JSON.stringify(outputOf(window, sessionId).slice(-600))}`;
  await eventually(isShown, describe);
}

export async function eventually(isSo: () => boolean, describe = () => String(isSo)): Promise<void> {
  // The condition is tested before the deadline, so one that already holds returns without
  // sleeping. The description is built only on failure and therefore shows the state at that
  // moment.
  for (const end = Date.now() + PATIENCE_MS; !isSo(); await sleep(10)) {
    if (Date.now() > end) throw new Error(`Waited for ${describe()}`);
  }
}

export function statusesOf(window: FakeWindow, sessionId: string): PtyStatusEvent[] {
  // Recorded arguments are untyped, so the first one is narrowed by isStatusEvent before its
  // sessionId is read. The order of sending is kept.
  const events = window.sent.filter(({ name }) => name === 'onPtyStatus').map(({ args }) => args[0]);
  return events.filter(isStatusEvent).filter((event) => event.sessionId === sessionId);
}

const isStatusEvent = (event: unknown): event is PtyStatusEvent => isPlainObject(event) && 'status' in event;
