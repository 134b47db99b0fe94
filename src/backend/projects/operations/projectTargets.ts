/*
 * Adds build targets to a project's folder or finds them anew, and answers with the fresh project
 * list and the targets. Both operations first let `findFolder` turn the request into an existing
 * folder, with its record if there is one, so they also work on a folder that the store does not
 * know. `harnessFacts` carries the record's choices into each write, which would otherwise fall
 * back to defaults. Writing happens in the folder's turn, and a result that is not ok is thrown as
 * a refusal.
 */
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { resolveRealAncestorPath } from '../../paths/containment';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import type { ScaffoldOptions } from '../../projectModel/injection/options';
import { Refusal, refuse } from '../../refusal';
import { inProjectFolder, projectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { load_studio_state } from '../projectStore';

/** Adds one build target, with its starter files, to a project. */
export async function scaffold_studio_project_target(
  body: JsonObject,
  { model, payload, folders }: ProjectServices,
) {
  const { project, folder } = await findFolder(body);
  // The turn keeps other work on the same folder from running in between.
  const result = await folders.take(folder, () =>
    model.scaffoldTarget(folder, targetOf(body, project), harnessFacts(project)),
  );
  if (!result.ok) throw new Refusal(result);
  return {
    ...(await payload.get_enriched_projects_payload()),
    scaffolded_target: result.target,
    targets: result.targets,
    created_files: result.created_files,
  };
}

/** Looks for a project's targets anew and, unless told not to, writes them into its manifest. */
export async function rescan_studio_project_targets(
  body: JsonObject,
  { model, payload, folders }: ProjectServices,
) {
  const { project, folder } = await findFolder(body);
  const facts = harnessFacts(project);
  const inspection = await model.inspect(folder, {
    target_profile: project?.target_profile || REFERENCE_BOARD_PROFILE,
    rescan_targets: true,
    modules: project?.modules,
    skip_docs: facts.skip_docs,
    skip_skill: facts.skip_skill,
  });
  if (!inspection.ok) throw new Refusal(inspection);

  const targets = inspection.discovered_targets;
  const [first] = targets;
  // Without a target nothing is written. Only a literal `false` holds the writing back: `persist:
  // 0` or a missing member still writes.
  if (first && body.persist !== false) {
    // A folder without a record stands in for one, with its path as the id that a refusal would
    // name. The first target's settings come before the record's, and the defaults after both are
    // those of a desktop program.
    await inProjectFolder(project ?? { id: folder, path: folder }, folders, () =>
      model.inject(folder, {
        ...facts,
        is_existing: true,
        preserve_sources: true,
        inspection,
        targets,
        lang: first.lang || project?.lang || 'rust',
        project_type: first.project_type || project?.project_type,
        target_profile: first.target_profile || project?.target_profile || DESKTOP_PROFILE_ID,
        abi: first.abi || project?.abi || 'host-native',
        exec_mode: first.mode || project?.exec_mode || 'oneshot',
      }),
    );
  }
  return { ...(await payload.get_enriched_projects_payload()), targets, inspection };
}

/** What the project's instructions for agents say besides its targets, and so goes on saying. */
function harnessFacts(project: StudioProject | undefined): ScaffoldOptions {
  return {
    skip_docs: Boolean(project?.skip_docs),
    skip_skill: Boolean(project?.skip_skill),
    modules: project?.modules ?? [],
    stack_config: project?.stack_config,
    peripherals: project?.peripherals,
  };
}

/**
 * An id, when given, is the only thing that records are compared by. If none has it, a path in the
 * same request still serves as the folder, then without a record. A blank path matches no record.
 */
async function findFolder(body: JsonObject): Promise<{ project?: StudioProject; folder: string }> {
  const id = trimmed(body.project_id) || trimmed(body.id);
  const path = trimmed(body.project_dir) || trimmed(body.path);
  const { projects } = await load_studio_state();
  const project = projects.find((record) =>
    id ? record.id === id : path !== '' && isSameFolder(record, path),
  );
  const folder = projectFolder(project ?? { path });
  return folder && isDir(folder)
    ? { project, folder }
    : refuse(`Project directory not found for '${id || path}'.`);
}

/**
 * Compares real paths, so that a folder and a link to it count as the same. A record without a
 * folder matches nothing.
 */
function isSameFolder(project: StudioProject, path: string): boolean {
  const folder = projectFolder(project);
  return (
    folder !== undefined && resolveRealAncestorPath(folder) === resolveRealAncestorPath(expandHome(path))
  );
}

/** The wanted target: a record of its own, or the members of the request, in which `id` may name the project. */
function targetOf(body: JsonObject, project: StudioProject | undefined): JsonObject {
  if (isJsonObject(body.target)) return body.target;
  // With `{ id: 'shop' }` for the project `shop`, the id is used up and the target gets an empty
  // one. With `{ project_id: 'shop', id: 'cli' }` the target's id is `cli`. A `target_id` goes
  // before both.
  const namesProject = !trimmed(body.project_id) && project !== undefined && project.id === trimmed(body.id);
  return { ...body, id: body.target_id || (namesProject ? '' : (body.id ?? '')) };
}
