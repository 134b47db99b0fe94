import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { extractMakeTargetPaths } from '../../../gates/references/gateScripts';
import { findNewSettings } from '../../../gates/references/verificationLogic';
import type { MaterializedSnapshot } from '../../../gates/snapshot/readOnlyCopy';
import { PACKAGE_FOLDERS } from '../../../gates/snapshot/thread/packageFolders';
import type { AdvancedRun } from '../advancedRun';
import { isNewPath } from '../delivery';

/** What has come since the plan was locked and may decide the gates' outcome in the place of the work. */
export async function findDoubtfulFiles(
  run: AdvancedRun,
  { snapshotDir, materializedVerificationHashes }: MaterializedSnapshot,
  idleTargets: readonly string[],
): Promise<string[]> {
  const { deliveryWorktreeRoot, gates, verificationLogicHashes } = run.advancedPlan;
  const found = findNewSettings(verificationLogicHashes, materializedVerificationHashes);
  for (const path of extractMakeTargetPaths(snapshotDir, gates)) {
    // `make` has said so itself.
    if (idleTargets.some((target) => path.endsWith(target))) continue;
    if (path.split('/').some((name) => PACKAGE_FOLDERS.includes(name))) continue;
    // The copy may also hold what a gate has built there.
    if (existsSync(join(deliveryWorktreeRoot, path)) && (await isNewPath(run, path))) found.push(path);
  }
  return found;
}
