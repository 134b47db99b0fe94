import { relative, resolve } from 'node:path';
import { isJsonObject, trimmed, word } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { _iter_project_source_files } from '../../projectModel/discovery/sourceWalk';
import { isValidTargetCwd } from '../../projectModel/manifest/targetCwd';
import { ALL_SUPPORTED_LANGS } from '../../projectModel/rules/stacks';
import { Refusal, refuse } from '../../refusal';
import { findByFolder, inProjectFolder, projectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { load_studio_state } from '../projectStore';
import type { StudioState } from '../studioState';
import { inNewProjectFolder } from './newProjectFolder';
import { changedOptOuts, type OptOuts, requestedOptOuts } from './optOuts';
import { planProject, requestedProfile } from './projectPlan';
import { registerProject } from './registerProject';

/** Creates a project, imports a folder, or gives a registered project other settings. */
export async function add_studio_project(body: JsonObject, services: ProjectServices) {
  const { model, payload, folders } = services;
  if (body.stack_config && !ALL_SUPPORTED_LANGS.has(word(body.lang)))
    refuse(uiText('Unknown tech stack. Choose Other and describe your requirements.'));
  const state = await load_studio_state();
  const edited = word(body.mode) === 'configure' ? findEditedProject(state, body) : undefined;
  const path = edited?.path ?? trimmed(body.path);
  const givenFolder = path ? resolve(expandHome(path)) : undefined;
  const optOuts = edited ? changedOptOuts(body, edited) : requestedOptOuts(body);
  const inspection = edited ? undefined : await inspectImport(givenFolder, body, optOuts, services);
  const previous = givenFolder ? findByFolder(state, givenFolder) : undefined;
  const defaultLang = state.settings.default_lang;
  const plan = planProject(body, { inspection, edited, previous, defaultLang }, services);
  const targets = explicitTargets(body);

  const isExisting = edited ? Boolean(edited.imported_existing) : inspection !== undefined;
  const makeReady = async (folder: string) => {
    const inject = () =>
      model.inject(folder, {
        ...optOuts,
        lang: plan.lang,
        modules: plan.modules,
        stack_config: plan.stack_config,
        peripherals: plan.peripherals,
        target_profile: plan.target_profile,
        project_type: plan.project_type,
        abi: plan.abi,
        exec_mode: plan.exec_mode,
        is_existing: isExisting,
        preserve_sources: edited !== undefined,
        regenerate_deploy_json: edited !== undefined || Boolean(body.regenerate_deploy_json),
        inspection,
        targets,
        custom_build_cmd: body.build_cmd,
        custom_host_artifact: body.host_artifact,
        custom_target_bin_path: body.target_bin_path,
      });
    // Only a project that is registered already has a folder that must still be there.
    const injected = await (edited ? inProjectFolder(edited, folders, inject) : folders.take(folder, inject));
    const created = await registerProject(folder, plan, {
      ...optOuts,
      imported_existing: isExisting,
      build_system: (edited ?? inspection)?.build_system || 'template',
      description: trimmed(body.description),
    });
    return { created, injected };
  };
  const { created, injected } = givenFolder
    ? await makeReady(givenFolder)
    : await inNewProjectFolder(plan.name, state, makeReady);
  const answer = await payload.get_enriched_projects_payload(payload._board_summary_for_entry(created));
  return { ...answer, created, injected, inspection: inspection ?? null };
}

function findEditedProject({ projects }: StudioState, body: JsonObject): StudioProject {
  const project = projects.find(({ id }) => id === body.id);
  const folder = project && !project.builtin && projectFolder(project);
  return folder && isDir(folder) ? project : refuse(uiText('No editable project found.'));
}

const COMES_WITH_A_REPOSITORY = /^(?:readme|licen[cs]e)(?:\.(?:md|txt|rst))?$/i;

/** Inspects what is imported: on request, or because the folder of a "new" project holds sources already. */
async function inspectImport(
  folder: string | undefined,
  body: JsonObject,
  optOuts: OptOuts,
  { model }: ProjectServices,
): Promise<ProjectInspection | undefined> {
  const holdsSources =
    folder !== undefined &&
    isDir(folder) &&
    (await _iter_project_source_files(folder, 5)).some(
      (file) => !COMES_WITH_A_REPOSITORY.test(relative(folder, file)),
    );
  if (word(body.mode) !== 'import' && !holdsSources) return undefined;
  const inspection = await model.inspect(folder ?? '', {
    target_profile: requestedProfile(body),
    abi: word(body.abi) || undefined,
    exec_mode: word(body.exec_mode) || undefined,
    project_type: word(body.project_type) || undefined,
    ...optOuts,
  });
  if (!inspection.ok) throw new Refusal(inspection);
  return inspection;
}

function explicitTargets({ targets }: JsonObject): JsonObject[] | undefined {
  if (!Array.isArray(targets) || targets.length === 0) return undefined;
  const records = targets.filter(isJsonObject);
  const invalid = records.find(({ cwd }) => !isValidTargetCwd(cwd));
  if (invalid) {
    refuse(
      `Invalid target subdirectory '${invalid.cwd}': must be a relative path inside the project without '..'.`,
    );
  }
  return records;
}
