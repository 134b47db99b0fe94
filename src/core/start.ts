import { delimiter, dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { lastingNode } from '../node/process/lastingNode';
import { askThroughProxy } from '../node/throughProxy';
import { browserProfileFolder, runsBesideOthers } from './app/launch/dataFolders';
import { giveUp } from './app/launch/giveUp';
import { readLaunch } from './app/launch/launch';
import { migrateLegacyVarnetUserData } from './app/launch/legacyMigration';
import { openUserDataFolder } from './app/launch/userData';
import { createDesktop } from './desktop/desktop';
import { claimInstance } from './desktop/singleInstance';
import { usersFolders } from './models/agentTools/launchPath';

// Whoever ends all programs called "node" does not mean this one.
process.title = 'pelm';
process.execPath = lastingNode();
// Work that nobody waits for may fail; it must not take the terminals with it.
process.on('unhandledRejection', (error) => console.error('[Core]', error));
// The terminal of the start may be closed: then nobody reads what is told, and the pages still have to save.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

export const launch = readLaunch(dirname(fileURLToPath(import.meta.url)));

// Builds, programs and gates inherit it, and are to find the tools of their projects, not those of the application.
const { PATH } = process.env;
if (PATH) process.env.PATH = usersFolders({ appRoot: launch.repoRoot }, PATH).join(delimiter);

export const userData = openUserDataFolder(launch.profile, launch.env);

/** Hears of later launches; this one ends here when it is such a launch itself. */
export const instance = runsBesideOthers(launch.env)
  ? undefined
  : ((await claimInstance(userData, [...launch.args]).catch(giveUp)) ?? process.exit());
if (!launch.profile.resolvedUserDataPath) await migrateLegacyVarnetUserData(userData);

/** Resolves when the system tells the application to end, be it before the services are there. */
export const toldToEnd = new Promise<void>((resolve) => {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => resolve());
});

export const desktop = createDesktop();
export const browserStarted = desktop
  .start({
    profileDir: browserProfileFolder(launch, userData),
    className: 'Pelm',
    background: '#fbfbfb',
    remoteDebuggingPort: Number(launch.profile.remoteDebuggingPort) || undefined,
  })
  .catch(giveUp);

// Before anything asks the network.
await askThroughProxy();
