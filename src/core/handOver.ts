// Every start runs this first, before it looks at packages and sources; so it is built into a file of its own.
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runsBesideOthers } from './app/launch/dataFolders';
import { giveUp } from './app/launch/giveUp';
import { readLaunch } from './app/launch/launch';
import { openUserDataFolder } from './app/launch/userData';
import { handOverLaunch } from './desktop/singleInstance';

const { profile, env, args } = readLaunch(dirname(fileURLToPath(import.meta.url)));
const staysHere = profile.isWholeNewLaunch || runsBesideOthers(env);

/** Whether an instance that runs on the user-data folder has taken this launch. */
export const isHandedOver =
  !staysHere && (await handOverLaunch(openUserDataFolder(profile, env), [...args]).catch(giveUp));
