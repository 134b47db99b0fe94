import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { readVariable } from '../shared/environment';
import type { SummarizeBoard } from '../shared/projects/board';

export const BOARD_SKILL_DIR = join('.agents', 'skills', 'phyboard-am64x');
export const DOWNLOADED_BOARD_ENTRY_FILE = 'catalog-entry.json';
/** The older name of that file, which readers still accept. */
export const LEGACY_DOWNLOADED_BOARD_ENTRY_FILE = 'ipc-profile.json';

/** Where this backend works. Read the fields at the moment of use: they can be pointed elsewhere. */
export interface BackendState {
  /** The resources root: document sources, the board skill, starters. */
  ROOT: string;
  DATA_DIR: string;
  SKILL_SCRIPT_DIR: string;
  STUDIO_STATE_FILE: string;
  DEFAULT_PROJECTS_DIR: string;
  DOWNLOADS_DIR: string;
  /** How much of a host program's run log is kept. */
  DEBUG_MAX_APP_LOG_BYTES: number;
  /** An embedding program may know the board better. */
  getConnectedBoardSummaryOverride?: SummarizeBoard;
}

export const backendState: BackendState = {
  ...pathsUnder(detectInitialRoot()),
  DEBUG_MAX_APP_LOG_BYTES: 262_144,
};

/** Points the backend at another resources root, with every path that follows from it. */
export function setRepoRoot(root: string): void {
  Object.assign(backendState, pathsUnder(resolve(root)));
}

export function readEnvironment(name: `KEST_${string}`): string {
  return readVariable(process.env, name);
}

/** With a data folder of its own the backend belongs to an installed application, whose root is not to be changed. */
export function isInstalledApplication(): boolean {
  return readEnvironment('KEST_DATA_DIR') !== '';
}

export function dataRoot(root: string): string {
  return resolve(readEnvironment('KEST_DATA_DIR') || join(root, 'artifacts'));
}

function pathsUnder(root: string) {
  const data = dataRoot(root);
  return {
    ROOT: root,
    DATA_DIR: data,
    SKILL_SCRIPT_DIR: join(root, BOARD_SKILL_DIR, 'scripts'),
    STUDIO_STATE_FILE: join(data, 'studio-state.json'),
    DEFAULT_PROJECTS_DIR: join(data, 'projects'),
    DOWNLOADS_DIR: join(data, 'downloads'),
  };
}

export function detectInitialRoot(): string {
  const named = readEnvironment('KEST_REPO_ROOT');
  if (named && existsSync(named)) return resolve(named);
  const seeds = [dirname(fileURLToPath(import.meta.url)), process.cwd()];
  const script = process.argv[1];
  if (script) seeds.splice(1, 0, dirname(resolve(script)));
  return (
    findUpwards(seeds, 8, ['AGENTS.md', join('docs', 'DECISIONS.md'), 'package.json']) ??
    findUpwards(seeds, 6, [BOARD_SKILL_DIR]) ??
    process.cwd()
  );
}

/** The first folder, from each seed upwards, that holds all the entries. */
function findUpwards(seeds: string[], depth: number, entries: string[]): string | undefined {
  for (const seed of seeds) {
    let folder = seed;
    for (let level = 0; level < depth; level += 1) {
      if (entries.every((entry) => existsSync(join(folder, entry)))) return folder;
      folder = dirname(folder);
    }
  }
  return undefined;
}
