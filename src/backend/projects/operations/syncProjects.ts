/*
 * Writes the agent harness into project folders again and then notes the new version in the store.
 * That order matters: a record must not claim a harness that could not be written. With the id
 * `all` each project is tried and failures are gathered, while a single project ends at its first
 * error and can also take on more modules and other opt-outs.
 */
import { textList, trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import { CURRENT_SKILL_VERSION } from '../../catalog/builtin/skillsAndTools';
import { isDir } from '../../paths/fileTests';
import { refuse } from '../../refusal';
import { findProject, inProjectFolder, projectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { changeStudioState, load_studio_state } from '../projectStore';
import { harnessOptions } from './harnessOptions';
import { changedOptOuts } from './optOuts';

/** Renews the agent harness of one project, or of all, without changing what the projects are. */
export async function sync_studio_project_skill(body: JsonObject, services: ProjectServices) {
  const id = trimmed(body.id);
  return id === 'all' ? syncAllProjects(services) : syncOneProject(id, body, services);
}

/** One project that cannot be written does not keep the others from their new harness. */
export async function syncAllProjects({ model, payload, folders }: ProjectServices) {
  const { projects } = await load_studio_state();
  const failures: { id: string; error: string }[] = [];
  for (const project of projects) {
    const folder = projectFolder(project);
    if (!folder || !isDir(folder)) continue;
    // Caught for each project, so that the loop goes on to the next.
    await inProjectFolder(project, folders, () => model.inject(folder, harnessOptions(project))).catch(
      (error: Error) => {
        failures.push({ id: project.id, error: error.message });
      },
    );
  }
  const failed = new Set(failures.map(({ id }) => id));
  // Writing took a while, so the state is taken afresh and only the version is set in it.
  await changeStudioState((state) => {
    for (const project of state.projects) {
      if (!failed.has(project.id)) project.skill_version = CURRENT_SKILL_VERSION;
    }
  });
  const answer = await payload.get_enriched_projects_payload();
  return { ...answer, synced_all: true, ...(failures.length > 0 && { failed_projects: failures }) };
}

async function syncOneProject(id: string, body: JsonObject, { model, payload, folders }: ProjectServices) {
  const project = findProject(await load_studio_state(), id);
  const added = body.load_modules ?? [];
  // Checked as sent, before `textList` brings the list into shape.
  const error = model.moduleError(added, project.target_profile || REFERENCE_BOARD_PROFILE);
  if (error) refuse(error);
  const optOuts = changedOptOuts(body, project);
  const addedModules = textList(added);
  // Modules reach a project through its documents or skills; with both opted out, adding one would
  // have no effect.
  if (addedModules.length > 0 && optOuts.skip_docs && optOuts.skip_skill)
    refuse(uiText('Choose documents or skills to load the module.'));

  const modules = [...new Set([...(project.modules ?? []), ...addedModules])];
  const changes = { ...optOuts, modules, skill_version: CURRENT_SKILL_VERSION };
  // The harness is built from the coming settings while the record still holds the old ones. If
  // writing fails, the record stays as it was.
  const synced = await inProjectFolder(project, folders, (folder) =>
    model.inject(folder, harnessOptions({ ...project, ...changes })),
  );
  // The record is looked up again: it may have been deleted meanwhile, which is refused, and its
  // other members may have changed, which are kept.
  await changeStudioState((state) => Object.assign(findProject(state, id), changes));
  return {
    ...(await payload.get_enriched_projects_payload(payload._board_summary_for_entry(project))),
    synced,
  };
}
