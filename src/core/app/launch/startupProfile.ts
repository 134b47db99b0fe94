import { createHash, randomBytes } from 'node:crypto';
import { join, resolve } from 'node:path';
import { type Environment, readVariable } from '../../../shared/environment';
import { hasWholeNewFlag, parseRemoteDebuggingPort } from './launchArguments';

/** Which user-data folder a launch uses, and whether its backend is its own. Decided once per process. */
export interface StartupProfile {
  isWholeNewLaunch: boolean;
  wholeNewUserDataPath: string;
  /** A user-data folder forced from outside. */
  customUserDataOverride: string;
  remoteDebuggingPort: string;
  /** A development launch with a remote debugging port. */
  isInspectorDevLaunch: boolean;
  inspectorUserDataPath: string;
  /** The folder that replaces the default user-data folder; empty when the default holds. */
  resolvedUserDataPath: string;
  /** The backend is a private child with its own data. */
  isolateBackend: boolean;
}

export interface LaunchFacts {
  isPackaged: boolean;
  repoRoot: string;
  env: Environment;
  argv: readonly string[];
  tmpDir: string;
}

export function resolveStartupProfile({
  isPackaged,
  repoRoot,
  env,
  argv,
  tmpDir,
}: LaunchFacts): StartupProfile {
  const isWholeNewLaunch = hasWholeNewFlag(env, argv);
  const customUserDataOverride = readVariable(env, 'KEST_TEST_USER_DATA');
  const remoteDebuggingPort = parseRemoteDebuggingPort(env, argv);
  const isInspectorDevLaunch =
    !isWholeNewLaunch && !isPackaged && !customUserDataOverride && remoteDebuggingPort !== '';
  const wholeNewUserDataPath = isWholeNewLaunch
    ? join(tmpDir, 'kest-whole-new-profile', `${Date.now().toString(36)}-${randomBytes(4).toString('hex')}`)
    : '';
  const inspectorUserDataPath = isInspectorDevLaunch
    ? join(tmpDir, 'kest-inspector-profile', `${shortHash(repoRoot, 10)}-port-${remoteDebuggingPort}`)
    : '';
  const keepsOffRealData = isInspectorDevLaunch || customUserDataOverride !== '';
  return {
    isWholeNewLaunch,
    wholeNewUserDataPath,
    customUserDataOverride,
    remoteDebuggingPort,
    isInspectorDevLaunch,
    inspectorUserDataPath,
    resolvedUserDataPath: wholeNewUserDataPath || customUserDataOverride || inspectorUserDataPath,
    isolateBackend:
      isWholeNewLaunch || isPackaged || (keepsOffRealData && readVariable(env, 'KEST_BACKEND_PORT') === ''),
  };
}

/** Development launches keep the browser's own data apart, one folder per user-data folder. */
export function developmentSessionFolder(tmpDir: string, userDataFolder: string): string {
  return join(tmpDir, 'kest-chromium-session', `profile-${shortHash(userDataFolder, 12)}`);
}

function shortHash(path: string, digits: number): string {
  return createHash('sha256').update(resolve(path)).digest('hex').slice(0, digits);
}

/** Whether the first-run setup stays shut at the start: a developer's or a test's launch is no first run. */
export function shouldSuppressStartupOnboarding({
  profile,
  env,
  isPackaged,
}: Pick<LaunchFacts, 'env' | 'isPackaged'> & { profile: StartupProfile }): boolean {
  if (profile.isWholeNewLaunch || env.KEST_FORCE_ONBOARDING === '1') return false;
  if (env.KEST_SKIP_ONBOARDING === '1') return true;
  return !isPackaged && (profile.customUserDataOverride !== '' || profile.isInspectorDevLaunch);
}
