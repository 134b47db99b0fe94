import { basename, extname, join } from 'node:path';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import { isFile } from '../../paths/fileTests';
import { MAKEFILES } from '../buildFiles/makefile';
import { type HostSystem, hostSystem } from '../hostSystem';
import { LOCAL_DESKTOP, programPath, servicePath } from '../manifest/installPaths';
import { targetSlug } from '../manifest/targetIds';
import type { TargetRecord } from '../manifest/targetRecord';
import { readSourceSignals, type SourceSignals } from './sourceSignals';
import { _iter_project_source_files } from './sourceWalk';

export interface DiscoveryContext {
  /** The profile that was asked for. With the desktop's, what needs no board hardware runs on this computer. */
  defaultBoardProfile: string;
  /** Only these kinds of projects are looked for. */
  onlyFamilies?: ReadonlySet<FamilyName>;
}

export type FamilyName = 'electron-tool' | 'node' | 'go' | 'cargo' | 'cmake' | 'python';

/** What the families look at in one folder. */
export interface FolderFacts {
  folder: string;
  relCwd: string;
  name: string;
  slug: string;
  /** By its name the folder holds a service of a host. */
  isHostService: boolean;
  hasTauri: boolean;
  /** The desktop was asked for. */
  desktop: boolean;
  boardProfile: string;
  system: HostSystem;
  signals: SourceSignals;
  has(name: string): boolean;
  sources(...extensions: string[]): string[];
}

/** What one family finds: proposed targets, and sub-folders that belong to them. */
export interface Finds {
  targets: TargetRecord[];
  claimed?: string[];
}

export const HOST_SERVICE_DIR_NAMES: ReadonlySet<string> = new Set([
  'server',
  'api',
  'backend',
  'gateway',
  'license-server',
  'auth-server',
  'control-plane',
]);

/** Only the kinds of projects that these belong to ask what their sources use. */
const NATIVE_BUILD_FILES = ['go.mod', 'Cargo.toml', 'CMakeLists.txt', ...MAKEFILES];

export async function readFolderFacts(
  folder: string,
  relCwd: string,
  { defaultBoardProfile }: DiscoveryContext,
): Promise<FolderFacts> {
  const name = basename(folder);
  const files = await _iter_project_source_files(folder, 80);
  const has = (path: string) => isFile(join(folder, path));
  const desktop = defaultBoardProfile === DESKTOP_PROFILE_ID;
  return {
    folder,
    relCwd,
    name,
    slug: targetSlug(name),
    isHostService: HOST_SERVICE_DIR_NAMES.has(name.toLowerCase()),
    hasTauri: has('tauri.conf.json') || has('src-tauri/tauri.conf.json'),
    desktop,
    boardProfile: desktop ? REFERENCE_BOARD_PROFILE : defaultBoardProfile,
    system: hostSystem,
    signals: await readSourceSignals(NATIVE_BUILD_FILES.some(has) ? files : []),
    has,
    sources: (...extensions) => files.filter((file) => extensions.includes(extname(file))),
  };
}

export const ON_HOST = {
  target_profile: DESKTOP_PROFILE_ID,
  abi: 'host-native',
  target_bin_path: LOCAL_DESKTOP,
};

export function onBoard({ boardProfile }: FolderFacts, name: string, mode: string) {
  return {
    target_profile: boardProfile,
    abi: 'musl',
    target_bin_path: mode === 'service' ? servicePath(name) : programPath(name),
  };
}
