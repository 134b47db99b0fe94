import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { WorkbenchPersona } from '../../shared/persona';
import { createFakeDesktop, type FakeWindow } from '../desktop/fake';
import { ProviderManager } from '../models/providerManager';
import { SettingsNews } from '../requests/settings/settingsNews';
import { SessionStore } from '../settings/sessionStore';
import { GuardedRequests } from './trust/guardedRequests';
import { PersonaWindows } from './windows/personaWindows';

/** Windows without a browser over files of their own, for tests of what pages may ask. */
export class TestWorkbench {
  readonly folder = mkdtempSync(join(tmpdir(), 'workbench-test-'));
  readonly store = new SessionStore({ userDataDir: this.folder });
  readonly desktop = createFakeDesktop();
  readonly requests = new GuardedRequests((from) => from.isMain);
  readonly windows = new PersonaWindows({
    desktop: this.desktop,
    memory: this.store,
    describe: (persona) => ({ url: `file:///index.html?persona=${persona}`, bridge: '' }),
    serve: (window) => this.requests.serve(window),
    onClosed: () => {},
    onLost: () => {},
  });
  readonly models = new ProviderManager({
    store: this.store,
    userDataDir: this.folder,
    appRoot: process.cwd(),
    ambientEnv: {},
    openPage: () => {},
    onChanged: () => {},
  });
  readonly news = new SettingsNews(this.store, this.windows, this.models);

  async open(persona: WorkbenchPersona): Promise<FakeWindow> {
    const { window } = await this.windows.createWindow(persona);
    const opened = this.desktop.windows().find((candidate) => candidate === window);
    if (!opened) throw new Error(`No window of ${persona}`);
    return opened;
  }

  async dispose(): Promise<void> {
    await this.store.written();
    rmSync(this.folder, { recursive: true });
  }
}
