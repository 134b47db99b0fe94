import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type Environment, readVariable } from '../../../shared/environment';
import type { Launch } from './launch';
import { createPrivateFolder } from './privateFolder';
import { developmentSessionFolder } from './startupProfile';

/** Where the browser keeps its own data, such as what pages store. */
export function browserProfileFolder({ env, isPackaged, tmpDir }: Launch, userData: string): string {
  if (runsBesideOthers(env)) {
    // A second browser on the same profile ends at once.
    const own = createPrivateFolder(`${developmentSessionFolder(tmpDir, userData)}-${process.pid}`);
    process.once('exit', () => rmSync(own, { recursive: true, force: true }));
    return own;
  }
  const ordinary = join(userData, 'browser');
  if (isPackaged) return ordinary;
  try {
    return createPrivateFolder(developmentSessionFolder(tmpDir, userData));
  } catch (error) {
    console.warn('[Start] The browser keeps its data in the user-data folder:', error);
    return ordinary;
  }
}

/** Several instances on one user-data folder were asked for. */
export function runsBesideOthers(env: Environment): boolean {
  return readVariable(env, 'KEST_ALLOW_MULTI_INSTANCE') === '1';
}

/** Where the backend keeps projects and downloads; terminals are told the same folder. */
export function backendDataFolder({ env, repoRoot, profile }: Launch, userData: string): string {
  if (profile.isolateBackend) return join(userData, 'backend');
  return readVariable(env, 'KEST_DATA_DIR') || join(repoRoot, 'artifacts');
}

export function hasProjects(backendData: string): boolean {
  return existsSync(join(backendData, 'studio-state.json'));
}
