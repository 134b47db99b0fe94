import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { renameTarget } from '../manifest/installPaths';
import { normalizeProjectTargetSpec, type TargetDefaults } from '../manifest/normalizeTarget';
import { _read_existing_deploy_targets } from '../manifest/readManifest';
import { isSameId, targetSlug } from '../manifest/targetIds';
import type { TargetRecord } from '../manifest/targetRecord';

/** Completes the targets in their order. One whose id is taken gets its folder's or stack's name before it. */
export function withUniqueIds(
  targets: readonly TargetRecord[],
  defaults: TargetDefaults,
): ProjectTargetSpec[] {
  const taken: string[] = [];
  const isTaken = (id: string) => taken.some((other) => isSameId(id, other));
  return targets.map((raw) => {
    const target = normalizeProjectTargetSpec(raw, defaults);
    const id = isTaken(target.id) ? freeId(target, isTaken) : target.id;
    taken.push(id);
    return id === target.id ? target : renameTarget(target, id);
  });
}

function freeId({ id, cwd, lang }: ProjectTargetSpec, isTaken: (id: string) => boolean): string {
  const prefix = targetSlug(cwd === '.' ? lang : cwd.replaceAll('/', '-'));
  let candidate = targetSlug(`${prefix}-${id}`);
  for (let number = 2; isTaken(candidate); number += 1) {
    candidate = targetSlug(`${prefix}-${id}-${number}`);
  }
  return candidate;
}

/** The targets of the deploy manifest win; a rescan adds those that were found besides. */
export function mergeWithManifest(
  folder: string,
  found: ProjectTargetSpec[],
  rescan: boolean,
): ProjectTargetSpec[] {
  const [declared] = _read_existing_deploy_targets(folder);
  if (declared.length === 0) return found;
  const targets = [...declared];
  if (!rescan) return targets;
  for (const target of found) {
    const isProgram = target.build_cmd !== '' || target.host_artifact !== '';
    if (isProgram && !targets.some((known) => isSameProgram(known, target))) targets.push(target);
  }
  return targets;
}

/** Whether two targets have one id, or make the same file, or are started in the same way. */
function isSameProgram(a: ProjectTargetSpec, b: ProjectTargetSpec): boolean {
  if (isSameId(a.id, b.id)) return true;
  const makeSameFile = (a.host_artifact || a.id) === (b.host_artifact || b.id);
  return a.cwd === b.cwd && (makeSameFile || (a.run_cmd !== '' && a.run_cmd === b.run_cmd));
}
