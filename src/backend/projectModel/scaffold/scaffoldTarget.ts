/*
 * Adds a build target to an existing project in a fixed order: check the request, read the known
 * targets, write the starter files, complete the target, then inject the whole list into the
 * project. Refusals come back as values and are all decided before the first file is written. The
 * planning itself lies in targetPlan; this code owns the order of the steps, the walk along the
 * folder's path and the merging into the list.
 */
import { lstatSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { trimmed } from '../../../shared/jsonValues';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import type { Catalogs } from '../../catalog/catalogs';
import { resolveContainedPath } from '../../paths/containment';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { writeIfMissing } from '../../paths/writeIfMissing';
import type { Failure } from '../../refusal';
import { type InjectionResult, inject_into_project } from '../injection/injectIntoProject';
import type { ScaffoldOptions } from '../injection/options';
import { inspect_existing_project } from '../inspection/inspectProject';
import { renameTarget } from '../manifest/installPaths';
import { _read_existing_deploy_targets } from '../manifest/readManifest';
import { isValidTargetCwd, normalizeTargetCwd } from '../manifest/targetCwd';
import { isSameId, numberedId } from '../manifest/targetIds';
import { completeTarget, planTarget } from './targetPlan';
import { startersOfTarget } from './targetStarters';

export type ScaffoldTargetResult =
  | Failure
  | {
      ok: true;
      target: ProjectTargetSpec;
      targets: ProjectTargetSpec[];
      created_files: string[];
      injected: InjectionResult;
    };

/** Adds one build target to a project: a folder with its first sources, and its entry in the deploy manifest. */
export async function scaffold_project_target(
  project_dir: string,
  request: JsonObject,
  options: ScaffoldOptions,
  catalogs: Catalogs,
): Promise<ScaffoldTargetResult> {
  const refuse = (error: string): Failure => ({ ok: false, error });
  if (project_dir === '' || !isDir(project_dir)) return refuse(`Project directory not found: ${project_dir}`);
  if (!isValidTargetCwd(request.cwd)) {
    return refuse(
      `Invalid target cwd '${request.cwd}': must be a relative subdirectory inside the project without '..'.`,
    );
  }
  // The real path comes first, so that a link leading to the project itself is no obstacle and
  // only links below it are refused.
  const folder = resolveRealPath(project_dir);
  const plan = planTarget(request);
  const obstacle = obstacleOnTheWay(folder, plan.cwd);
  if (obstacle) return refuse(obstacle);

  // Before there are new files, in which more targets would be found.
  const known = await knownTargets(folder, catalogs);
  const place = join(folder, plan.cwd);
  const created_files: string[] = [];
  // Only a literal false turns the starters off. The root never gets any, as its files belong to
  // the project as a whole.
  if (request.scaffold_files !== false && plan.cwd !== '.') {
    await mkdir(place, { recursive: true });
    for (const [path, text] of Object.entries(await startersOfTarget(folder, place, plan))) {
      const file = resolveContainedPath(place, path);
      // Without a contained path nothing is written, and a file that exists is not counted as
      // created.
      const isNew = file !== undefined && (await writeIfMissing(file, text));
      // Reported relative to the project and with forward slashes on Windows too, as in
      // 'services/api/main.go'.
      if (isNew) created_files.push(relative(folder, file).replaceAll('\\', '/'));
    }
  }
  // Must follow the writing of the starters, because the files in the folder help to tell how the
  // target is started.
  const wanted = completeTarget(folder, request, plan);
  const { target, targets } = addTarget(known, wanted, trimmed(request.target_bin_path) !== '');
  // The list holds at least the new target, so the fallback only satisfies the type. The first
  // target speaks for the project below: adding a second one does not change the project's stack,
  // profile or mode.
  const [first = target] = targets;
  const injected = await inject_into_project(
    folder,
    {
      ...options,
      is_existing: true,
      preserve_sources: true,
      targets,
      lang: first.lang,
      project_type: first.project_type,
      target_profile: first.target_profile,
      abi: first.abi,
      exec_mode: first.mode,
    },
    catalogs,
  );
  return { ok: true, target, targets, created_files, injected };
}

/** Why a folder inside the project cannot be used, if anything on the way to it is a link or cannot be looked at. */
function obstacleOnTheWay(folder: string, cwd: string): string | undefined {
  let current = folder;
  // For the root the only segment is '.', which joins to the project folder itself and passes.
  for (const segment of cwd.split('/')) {
    current = join(current, segment);
    try {
      // Looks at the entry itself and not at what a link leads to. Once a segment is missing,
      // nothing below it can exist either, so the walk ends; mkdir makes the rest.
      const entry = lstatSync(current, { throwIfNoEntry: false });
      if (!entry) return undefined;
      if (entry.isSymbolicLink()) return `Refusing to scaffold into symlinked directory segment: ${segment}`;
    } catch {
      // Other failures, such as a missing permission, refuse the request instead of letting it go
      // on unchecked.
      return `Unable to inspect subdirectory segment: ${segment}`;
    }
  }
  return undefined;
}

/** The targets of the manifest; without any, those that are found in the project's files. */
async function knownTargets(folder: string, catalogs: Catalogs): Promise<ProjectTargetSpec[]> {
  const [declared] = _read_existing_deploy_targets(folder);
  if (declared.length > 0) return declared;
  const inspection = await inspect_existing_project(folder, { rescan_targets: true }, catalogs);
  // An inspection that fails counts as no targets, so the new one becomes the first.
  return inspection.ok ? inspection.discovered_targets : [];
}

/** Puts the target in the place of the same one, or at the end under an id that is free. */
function addTarget(known: readonly ProjectTargetSpec[], wanted: ProjectTargetSpec, hasOwnPath: boolean) {
  // Both must agree. The same id in another folder is a different target and gets a number.
  const isSame = ({ id, cwd }: ProjectTargetSpec) =>
    id === wanted.id && normalizeTargetCwd(cwd) === wanted.cwd;
  if (known.some(isSame)) {
    // Replaced where it stands, which keeps the order and with it the first target that speaks for
    // the project.
    return { target: wanted, targets: known.map((target) => (isSame(target) ? wanted : target)) };
  }
  const isTaken = (id: string) => known.some((target) => isSameId(target.id, id));
  if (!isTaken(wanted.id)) return { target: wanted, targets: [...known, wanted] };
  const id = numberedId(wanted.id, isTaken);
  // Renaming also moves the usual place on the board, from '/tmp/brenvik/io' to
  // '/tmp/brenvik/io-2', so that two programs do not overwrite each other. A path that the request
  // named is kept.
  const target = hasOwnPath ? { ...wanted, id } : renameTarget(wanted, id);
  return { target, targets: [...known, target] };
}
