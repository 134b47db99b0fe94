/*
 * Handles one request in three forms: create a project, import a folder, or change the settings of
 * a registered project. It first works out which form applies, then makes a plan, with an
 * inspection of the folder if it is an import. Only after that is the folder written to and the
 * project registered, both inside `makeReady`. Refusals from the earlier steps therefore come
 * before the project's folder is touched.
 */
import { relative } from 'node:path';
import { isJsonObject, trimmed, word } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { _iter_project_source_files } from '../../projectModel/discovery/sourceWalk';
import { isOwnBeginning } from '../../projectModel/injection/ownBeginning';
import { isValidTargetCwd } from '../../projectModel/manifest/targetCwd';
import { ALL_SUPPORTED_LANGS } from '../../projectModel/rules/stacks';
import { answerRefusals, Refusal, refuse } from '../../refusal';
import { findByFolder, inProjectFolder, projectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { load_studio_state } from '../projectStore';
import type { StudioState } from '../studioState';
import { inNewProjectFolder, typedFolder } from './newProjectFolder';
import { changedOptOuts, type OptOuts, requestedOptOuts } from './optOuts';
import { type ProjectPlan, planProject, requestedProfile } from './projectPlan';
import { registerProject } from './registerProject';
import { takenIds } from './takenIds';

/** Creates a project, imports a folder, or gives a registered project other settings. */
export async function add_studio_project(body: JsonObject, services: ProjectServices) {
  const { model, payload, folders } = services;
  if (body.stack_config && !ALL_SUPPORTED_LANGS.has(word(body.lang)))
    refuse(uiText('Unknown tech stack. Choose Other and describe your requirements.'));
  const state = await load_studio_state();
  // From here on, `edited` being set is what marks a change of settings; the other two forms leave
  // it undefined.
  const edited = word(body.mode) === 'configure' ? findEditedProject(state, body) : undefined;
  // An empty path becomes undefined, which later leads to a new folder made from the plan's name.
  const givenFolder = (edited ? projectFolder(edited) : typedFolder(trimmed(body.path), state)) || undefined;
  const optOuts = edited ? changedOptOuts(body, edited) : requestedOptOuts(body);
  const previous = givenFolder ? findByFolder(state, givenFolder) : undefined;
  const { default_lang: defaultLang } = state.settings;
  // May run twice: `beginningOf` calls it without an inspection, to learn what a plain creation
  // would have written, and the final plan is made with the inspection if there is one.
  const planWith = (inspection?: ProjectInspection) =>
    planProject(body, { inspection, edited, previous, defaultLang }, services);
  const beginning = edited ? undefined : await beginningOf(body, givenFolder, state, planWith);
  const inspection =
    beginning === 'import' ? await inspect(givenFolder ?? '', body, optOuts, services) : undefined;
  const plan = planWith(inspection);
  // Checked here, before `makeReady`, so that a bad target refuses the request while the folder is
  // still unchanged.
  const targets = explicitTargets(body);

  const isExisting = edited ? Boolean(edited.imported_existing) : inspection !== undefined;
  // Injection goes before registration: if it fails, no entry is added or changed for a folder
  // that was not made ready.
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
        regenerate_deploy_json:
          edited !== undefined || beginning === 'unfinished' || Boolean(body.regenerate_deploy_json),
        inspection,
        taken_ids: takenIds(state, folder),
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

/**
 * Built-in projects cannot be edited, nor can one whose folder is gone, as there would be nothing
 * to write the settings into.
 */
function findEditedProject({ projects }: StudioState, body: JsonObject): StudioProject {
  const project = projects.find(({ id }) => id === body.id);
  const folder = project && !project.builtin && projectFolder(project);
  return folder && isDir(folder) ? project : refuse(uiText('No editable project found.'));
}

/**
 * Tested against the path relative to the project folder, so it matches at the top level only:
 * `README.md` and `LICENSE` are ignored, while `docs/README.md` counts as a source.
 */
const COMES_WITH_A_REPOSITORY =
  /^(?:readme|licen[cs]e|security|contributing|code_of_conduct|changelog)(?:\.(?:md|txt|rst))?$/i;

/**
 * Whether a project is created or imported. The folder of a "new" project may hold sources, or just what an earlier try
 * to create the same project has left there.
 */
async function beginningOf(
  body: JsonObject,
  folder: string | undefined,
  state: StudioState,
  plan: () => ProjectPlan,
): Promise<'new' | 'unfinished' | 'import'> {
  // An explicit import is taken at its word, even for a folder without sources.
  if (word(body.mode) === 'import') return 'import';
  const files = folder && isDir(folder) ? await _iter_project_source_files(folder) : [];
  const sources = files
    .map((file) => relative(folder ?? '', file))
    .filter((path) => !COMES_WITH_A_REPOSITORY.test(path));
  if (!folder || sources.length === 0) return 'new';
  // Planning may refuse. That must not end the request here, since the folder may still be
  // importable; the refusal comes back as a value without a `name`, and then no file counts as
  // ours.
  const wanted = await answerRefusals(async () => plan());
  const taken = takenIds(state, folder);
  const isOurs = (path: string) =>
    'name' in wanted && isOwnBeginning(resolveRealPath(folder), path, { ...wanted, takenIds: taken });
  // One foreign file is enough for an import. With three sources of which two match the planned
  // beginning, the folder is imported, not treated as an unfinished creation.
  return sources.every(isOurs) ? 'unfinished' : 'import';
}

/**
 * Empty words are passed as undefined, so that the inspection sees them as not stated. A failed
 * inspection is thrown as a refusal, which ends the request.
 */
async function inspect(
  folder: string,
  body: JsonObject,
  optOuts: OptOuts,
  { model }: ProjectServices,
): Promise<ProjectInspection> {
  const inspection = await model.inspect(folder, {
    target_profile: requestedProfile(body),
    abi: word(body.abi) || undefined,
    exec_mode: word(body.exec_mode) || undefined,
    project_type: word(body.project_type) || undefined,
    ...optOuts,
  });
  if (!inspection.ok) throw new Refusal(inspection);
  return inspection;
}

/**
 * A missing or empty list gives undefined, meaning that the request names no targets. Entries that
 * are not objects are dropped, but a single invalid `cwd` refuses the whole list.
 */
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
