/*
 * Collects further targets of a project in two passes: first the project's own folder, for build
 * systems that the classification did not use, then the candidate sub-folders. Both passes share a
 * set of claimed folder names, which keeps the second from searching folders that already belong
 * to the main program or to a target of the first.
 */
import { join } from 'node:path';
import type { InspectionBranch } from '../../../shared/projects/inspection';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { isDir } from '../../paths/fileTests';
import { discoverTargetsInDirectory } from '../discovery/discoverTargets';
import type { FamilyName } from '../discovery/folderFacts';
import { foldersOfBuild, listCandidateSubdirsUpToDepth2 } from '../discovery/subprojects';
import type { Classification, Findings } from './classification/classification';

/** The programs beside the one that the classification found: by another build file, or in sub-folders. */
export async function findFurtherTargets(
  findings: Findings,
  { branch }: Classification,
): Promise<ProjectTargetSpec[]> {
  const { folder, side, wishes } = findings;
  const targets: ProjectTargetSpec[] = [];
  // Must be complete before the sub-folders are listed: the first pass adds the children it
  // claimed, and a later addition would come too late to exclude them.
  const claimed = new Set(foldersOfProject(findings));

  const onlyFamilies = furtherFamilies(findings, branch);
  if (onlyFamilies.size > 0) {
    // The own folder falls back to the profile the classification settled on in `side`, whereas
    // sub-folders below get the one from `wishes`.
    const context = { defaultBoardProfile: side.profile, onlyFamilies };
    const found = await discoverTargetsInDirectory(folder, '.', context);
    targets.push(...found.targets);
    for (const name of found.claimedChildren) claimed.add(name);
  }
  for (const { absDir, relCwd } of await listCandidateSubdirsUpToDepth2(folder, claimed)) {
    const context = { defaultBoardProfile: wishes.target_profile };
    targets.push(...(await discoverTargetsInDirectory(absDir, relCwd, context)).targets);
  }
  return targets;
}

function foldersOfProject({ folder, signs, has }: Findings): string[] {
  return [
    ...(signs.tauri ? ['src-tauri'] : []),
    ...(has('go.mod') && isDir(join(folder, 'cmd')) ? ['cmd'] : []),
    ...foldersOfBuild(folder),
  ];
}

/** The build files of the project's own folder that the deciding rule did not use. */
function furtherFamilies({ signs, has }: Findings, branch: InspectionBranch): Set<FamilyName> {
  // The last column is the prefix of the branches that already used this build file. With go.mod
  // and package.json present and a branch starting with 2E_, node drops out and go remains.
  const families: [FamilyName, file: string, usedBy: string][] = [
    ['node', 'package.json', '2E_'],
    ['go', 'go.mod', '2B_'],
    ['cargo', 'Cargo.toml', '2A_'],
    ['cmake', 'CMakeLists.txt', '2C_'],
  ];
  // In a Tauri project package.json and Cargo.toml belong to the one application, so neither
  // counts as a further program; go and cmake still can.
  const further = families
    .filter(([, file, usedBy]) => has(file) && !branch.startsWith(usedBy))
    .map(([family]) => family)
    .filter((family) => !signs.tauri || (family !== 'node' && family !== 'cargo'));
  return new Set(further);
}
