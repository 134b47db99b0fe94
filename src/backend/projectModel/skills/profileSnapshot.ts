import { replaceJsonFile } from '../../../node/replaceFile';
import type { Catalogs } from '../../catalog/catalogs';
import { resolveContainedPath } from '../../paths/containment';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';

export const PROFILE_SNAPSHOT_FILE = '.agents/hardware-profile.json';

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
