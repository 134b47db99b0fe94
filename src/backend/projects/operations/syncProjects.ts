import { uiMessage } from '../../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { isFolder } from '../../paths/fileTests';
import { refuse } from '../../refusal';
import { textList, trimmed } from '../../requestValues';
import type { InjectionResult, InjectOptions } from '../neighbours';
import { findProject, presentFolder, projectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { changeStudioState, loadStudioState } from '../projectStore';
import { CURRENT_SKILL_VERSION } from '../studioState';
import { changedOptOuts } from './optOuts';

/** Renews the agent harness of one project, or of all, without changing what the projects are. */
export async function syncProjectSkill(body: JsonObject, services: ProjectServices) {
  const id = trimmed(body.id);
  return id === 'all' ? syncAllProjects(services) : syncOneProject(id, body, services);
}

/** One project that cannot be written does not keep the others from their new harness. */
export async function syncAllProjects(services: ProjectServices) {
  const { projects } = await loadStudioState();
  const failures: { id: string; error: string }[] = [];
  for (const project of projects) {
    const folder = projectFolder(project);
    if (!folder || !isFolder(folder)) continue;
    await injectProject(project, folder, services).catch((error: Error) => {
      failures.push({ id: project.id, error: error.message });
    });
  }
  const failed = new Set(failures.map(({ id }) => id));
  await changeStudioState((state) => {
    for (const project of state.projects) {
      if (!failed.has(project.id)) project.skill_version = CURRENT_SKILL_VERSION;
    }
  });
  const payload = await services.payload.build();
  return { ...payload, synced_all: true, ...(failures.length > 0 && { failed_projects: failures }) };
}

async function syncOneProject(id: string, body: JsonObject, services: ProjectServices) {
  const project = findProject(await loadStudioState(), id);
  const added = body.load_modules ?? [];
  const error = services.model.moduleError(added, project.target_profile || REFERENCE_BOARD_PROFILE);
  if (error) refuse(error);
  const optOuts = changedOptOuts(body, project);
  const addedModules = textList(added);
  if (addedModules.length > 0 && optOuts.skip_docs && optOuts.skip_skill)
    refuse(uiMessage('ui.977fb29b1418'));

  const modules = [...new Set([...(project.modules ?? []), ...addedModules])];
  const changes = { ...optOuts, modules, skill_version: CURRENT_SKILL_VERSION };
  const synced = await injectProject({ ...project, ...changes }, presentFolder(project), services);
  await changeStudioState((state) => Object.assign(findProject(state, id), changes));
  const payload = await services.payload.build(services.payload.boardFor(project));
  return { ...payload, synced };
}

/** Injects the harness by a project's stored settings. */
export function injectProject(
  project: StudioProject,
  folder: string,
  { model, folders }: ProjectServices,
  options: Partial<InjectOptions> = {},
): Promise<InjectionResult> {
  return folders.take(folder, () =>
    model.inject(folder, {
      lang: project.lang || 'rust',
      stack_config: project.stack_config,
      modules: project.modules ?? [],
      peripherals: project.peripherals,
      target_profile: project.target_profile || REFERENCE_BOARD_PROFILE,
      is_existing: true,
      abi: project.abi || 'musl',
      exec_mode: project.exec_mode || 'oneshot',
      project_type: project.project_type,
      skip_docs: Boolean(project.skip_docs),
      skip_skill: Boolean(project.skip_skill),
      ...options,
    }),
  );
}
