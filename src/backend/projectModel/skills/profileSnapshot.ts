import { replaceJsonFile } from '../../../node/replaceFile';
import { DESKTOP_PROFILE_ID } from '../../../shared/projects/defaults';
import type { Catalogs } from '../../catalog/catalogs';
import { resolveContainedPath } from '../../paths/containment';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { type TargetRecord, textOf } from '../manifest/targetRecord';

export const PROFILE_SNAPSHOT_FILE = '.agents/hardware-profile.json';

/** The hardware profile of the first target that runs on a board, else the project's own when that is a board's. */
export function boardProfileOf(
  { desktop, target_profile }: Pick<HarnessProject, 'desktop' | 'target_profile'>,
  targets: readonly TargetRecord[],
): string | undefined {
  const profiles = targets.map((target) => textOf(target.target_profile));
  const ofTarget = profiles.find((profile) => ![DESKTOP_PROFILE_ID, ''].includes(profile));
  return ofTarget ?? (desktop ? undefined : target_profile);
}

/** Writes what is known about the project's board into it. Answers whether it did. */
export async function writeProfileSnapshot(
  { folder, boardProfile }: HarnessProject,
  catalogs: Catalogs,
  report: InjectionReport,
): Promise<boolean> {
  const file = boardProfile && resolveContainedPath(folder, PROFILE_SNAPSHOT_FILE);
  const snapshot = file && catalogs.profileSnapshot(boardProfile);
  if (!snapshot) return false;
  await replaceJsonFile(file, snapshot);
  report.add(PROFILE_SNAPSHOT_FILE, 'written');
  return true;
}
