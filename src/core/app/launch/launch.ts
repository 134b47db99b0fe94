import { tmpdir } from 'node:os';
import type { Environment } from '../../../shared/environment';
import { isSafeExternalHttpUrl } from '../trust/senderTrust';
import { parseRemoteDebuggingPort } from './launchArguments';
import { resolveRepoRoot } from './resourcesRoot';
import { resolveStartupProfile, type StartupProfile } from './startupProfile';

/** What is settled about this run before anything else starts. */
export interface Launch {
  args: readonly string[];
  env: Environment;
  tmpDir: string;
  /** Where the core's own file lies. */
  programFolder: string;
  repoRoot: string;
  /** Not a development run: the window page is the built file and all data lies in the user-data folder. */
  isPackaged: boolean;
  /** Serves the window page in a development run. */
  developmentUrl: string | undefined;
  profile: StartupProfile;
}

export function readLaunch(
  programFolder: string,
  args = process.argv.slice(2),
  env: Environment = process.env,
): Launch {
  const tmpDir = tmpdir();
  const developmentUrl = readDevelopmentUrl(env.KEST_DEV_SERVER_URL);
  const isPackaged = !developmentUrl && parseRemoteDebuggingPort(env, args) === '';
  const repoRoot = resolveRepoRoot(programFolder, isPackaged);
  const profile = resolveStartupProfile({ isPackaged, repoRoot, env, argv: args, tmpDir });
  return { args, env, tmpDir, programFolder, repoRoot, isPackaged, developmentUrl, profile };
}

function readDevelopmentUrl(address: string | undefined): string | undefined {
  if (!address) return undefined;
  if (isSafeExternalHttpUrl(address)) return address.trim();
  console.error(`[Window] Not an address of a development server: ${address}`);
  return undefined;
}
