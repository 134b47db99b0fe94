import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { WorkbenchPersona } from '../shared/persona';
import { chooseAppPage, pageAddress } from './app/appPage';
import { verifyTrustedIpcEvent } from './app/backendAccess';
import { GuardedRequests } from './app/guardedRequests';
import { readLaunch } from './app/launch';
import { PersonaWindows } from './app/personaWindows';
import { createUserDataFolder, defaultUserDataFolder } from './app/userData';
import { createDesktop } from './desktop/desktop';

const programFolder = dirname(fileURLToPath(import.meta.url));
const launch = readLaunch(programFolder);
const userData = createUserDataFolder(launch.profile, defaultUserDataFolder('Pelm', launch.env));

const desktop = createDesktop();
const page = await chooseAppPage(
  join(launch.repoRoot, 'dist', 'window', 'index.html'),
  launch.developmentUrl,
);
const bridge = readFileSync(join(launch.repoRoot, 'dist', 'bridge', 'codingArea.js'), 'utf8');
let last: WorkbenchPersona | undefined;
const windows = new PersonaWindows({
  desktop,
  memory: {
    getLastActivePersona: () => last,
    setLastActivePersona: (p) => {
      last = p;
    },
    findSessionPersona: () => undefined,
  },
  describe: (persona, projectId) => ({ url: pageAddress(page, persona, projectId), bridge, title: persona }),
  serve: (window) => requests.serve(window),
  onClosed: () => {},
});
const requests = new GuardedRequests((from) => verifyTrustedIpcEvent(from, windows, page));
requests.add({ getWindowPersona: ({ persona }) => persona });
await desktop.start({
  profileDir: join(userData, 'browser'),
  className: 'Pelm',
  remoteDebuggingPort: Number(launch.profile.remoteDebuggingPort) || undefined,
});
await windows.createWindow('kest-arm');
console.log('open', Date.now());
desktop.on('all-closed', async () => {
  await desktop.quit();
  process.exit(0);
});
