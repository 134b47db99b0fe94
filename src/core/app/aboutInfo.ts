/*
 * Lays the values of the running process and its desktop layer over the default About record. The
 * defaults are spread first, so the fields named after them win, and any field not named here
 * keeps its default.
 */
import { release, type } from 'node:os';
import { type AppAboutInfo, DEFAULT_APP_ABOUT_INFO } from '../../shared/appInfo';
import type { Desktop } from '../desktop/types';

/** The About record with what is true of this run. */
export function collectAppAboutInfo(
  desktop: Pick<Desktop, 'versions'>,
  folders: { repoRoot: string; userData: string },
): AppAboutInfo {
  const { framework, webEngine, scriptRuntime, scriptEngine } = desktop.versions();
  return {
    ...DEFAULT_APP_ABOUT_INFO,
    frameworkVersion: framework,
    webEngineVersion: webEngine,
    scriptRuntimeVersion: scriptRuntime,
    scriptEngineVersion: scriptEngine,
    osLabel: `${type()} ${release()}`,
    platformArch: `${process.platform}/${process.arch}`,
    workspacePath: folders.repoRoot,
    userDataPath: folders.userData,
  };
}
