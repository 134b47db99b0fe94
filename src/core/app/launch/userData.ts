import { accessSync, constants, mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Environment } from '../../../shared/environment';
import { createPrivateFolder } from './privateFolder';
import type { StartupProfile } from './startupProfile';

/** The folder of everything that this launch keeps. Says why and ends the process when it cannot be used. */
export function openUserDataFolder(profile: StartupProfile, env: Environment): string {
  try {
    const folder = createUserDataFolder(profile, defaultUserDataFolder('Pelm', env));
    accessSync(folder, constants.W_OK);
    return folder;
  } catch (error) {
    console.error(`[Start] The user-data folder cannot be used: ${error}`);
    process.exit(1);
  }
}

/**
 * Creates the folder that a launch's profile names. Throws when that fails: such a launch exists to keep off
 * the user's real data, so it must not go on in the default folder.
 */
export function createUserDataFolder(profile: StartupProfile, defaultFolder: string): string {
  if (!profile.resolvedUserDataPath || profile.resolvedUserDataPath === profile.customUserDataOverride) {
    // Other programs are told this folder and work in others.
    const folder = resolve(profile.resolvedUserDataPath || defaultFolder);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return folder;
  }
  return createPrivateFolder(profile.resolvedUserDataPath);
}

export function defaultUserDataFolder(productName: string, env: Environment): string {
  const home = homedir();
  switch (process.platform) {
    case 'darwin':
      return join(home, 'Library', 'Application Support', productName);
    case 'win32':
      return join(env.APPDATA || join(home, 'AppData', 'Roaming'), productName);
    default:
      return join(env.XDG_CONFIG_HOME || join(home, '.config'), productName);
  }
}
