/*
 * Finds the programs that a single project folder builds. The folder's facts are read once and
 * handed to the finder of each wanted family; what the finders propose is then completed into full
 * target records. Beside the targets, the caller learns which child folders are already claimed.
 */
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { inferDefaultRunCmd } from '../manifest/defaultRunCommand';
import { normalizeProjectTargetSpec } from '../manifest/normalizeTarget';
import { type TargetRecord, withWritableCommands } from '../manifest/targetRecord';
import { findCargoTargets } from './families/cargo';
import { findCMakeTargets } from './families/cmake';
import { findElectronTool } from './families/electronTool';
import { findGoTargets } from './families/go';
import { findNodeTargets } from './families/node';
import { findPythonTarget } from './families/python';
import {
  type DiscoveryContext,
  type FamilyName,
  type Finds,
  type FolderFacts,
  readFolderFacts,
} from './folderFacts';

/**
 * Targets are returned in this order of families.
 */
const FAMILIES: [FamilyName, (facts: FolderFacts) => Finds][] = [
  ['electron-tool', findElectronTool],
  ['node', findNodeTargets],
  ['go', findGoTargets],
  ['cargo', findCargoTargets],
  ['cmake', findCMakeTargets],
  ['python', findPythonTarget],
];

/** The programs that one folder of a project builds. `relCwd` is the folder's place in the project. */
export async function discoverTargetsInDirectory(
  folder: string,
  relCwd: string,
  context: DiscoveryContext,
): Promise<{ targets: ProjectTargetSpec[]; claimedChildren: Set<string> }> {
  const facts = await readFolderFacts(folder, relCwd, context);
  // Without a choice of families all of them run; an empty set would run none.
  const finds = FAMILIES.filter(([name]) => context.onlyFamilies?.has(name) ?? true).map(([, find]) =>
    find(facts),
  );
  // "src-tauri" is claimed from the facts alone, even when no finder returns a target.
  return {
    targets: finds.flatMap(({ targets }) => targets.map((target) => complete(target, facts))),
    claimedChildren: new Set([
      ...(facts.hasTauri ? ['src-tauri'] : []),
      ...finds.flatMap(({ claimed = [] }) => claimed),
    ]),
  };
}

function complete(proposed: TargetRecord, { folder, relCwd }: FolderFacts): ProjectTargetSpec {
  // The folder's own place comes last and so replaces any that the proposal holds.
  const target = normalizeProjectTargetSpec(
    { ...withWritableCommands(proposed), cwd: relCwd },
    { project_dir: relCwd === '.' ? folder : undefined },
  );
  // The default is inferred from the normalized target, so this must come second; an empty command
  // counts as none.
  return { ...target, run_cmd: target.run_cmd || inferDefaultRunCmd(target, folder) };
}
