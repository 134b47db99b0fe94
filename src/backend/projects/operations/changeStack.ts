/*
 * Moves a registered project to another stack. The request is checked against the project's type,
 * profile and chosen surface, then the folder is made ready again for the new stack, and only then
 * is the change stored. If the work in the folder fails, the stored project keeps its old stack.
 */
import { join } from 'node:path';
import { trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { projectTypeOf } from '../../projectModel/rules/projectFacts';
import { ALL_SUPPORTED_LANGS, normalizeStackId } from '../../projectModel/rules/stacks';
import { refuse } from '../../refusal';
import { findProject, inProjectFolder, projectFolder } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { changeStudioState, load_studio_state } from '../projectStore';
import { profile_stack_catalog } from '../stackChoices';
import { harnessOptions } from './harnessOptions';
import { takenIds } from './takenIds';

/** Switches a project to another stack that its type and profile offer. */
export async function change_studio_project_lang(body: JsonObject, services: ProjectServices) {
  const { catalogs, model, payload, folders } = services;
  const id = trimmed(body.id);
  // Brought to its settled id first, because the checks below compare ids exactly; a blank value
  // means `rust`.
  const lang = normalizeStackId(trimmed(body.lang) || 'rust');
  if (!ALL_SUPPORTED_LANGS.has(lang)) refuse(uiText("Unsupported language/stack '{p0}'.", { p0: lang }));
  const state = await load_studio_state();
  const project = findProject(state, id);
  if (project.builtin || projectFolder(project) === join(backendState.ROOT, 'examples', 'dual-ui')) {
    refuse(
      uiText(
        'Built-in repository sample language is fixed; create or select a Studio project to switch languages.',
      ),
    );
  }
  if (!isOffered(lang, project, services))
    refuse(uiText('Select a project type, target, and tech stack in Project Settings.'));

  const profile = project.target_profile || REFERENCE_BOARD_PROFILE;
  // Peripherals are taken afresh from the profile. Modules are tested one at a time, so that one
  // that does not fit is dropped alone: of three modules with one unsuitable, two remain.
  const changes = {
    lang,
    peripherals: [...catalogs.profilePeripherals(profile)],
    modules: (project.modules ?? []).filter((name) => !model.moduleError([name], profile)),
  };
  // A copy, so that the injection sees the new settings while the loaded state keeps the old ones.
  const changed = { ...project, ...changes };
  const injected = await inProjectFolder(project, folders, (folder) =>
    model.inject(folder, {
      ...harnessOptions(changed),
      is_existing: project.imported_existing ?? true,
      regenerate_deploy_json: true,
      taken_ids: takenIds(state, folder),
    }),
  );
  // The project is looked up again in the state at hand, and just these three members are
  // assigned. Other members that were edited during the injection keep their new values.
  await changeStudioState((state) => Object.assign(findProject(state, id), changes));
  const answer = await payload.get_enriched_projects_payload(payload._board_summary_for_entry(changed));
  return { ...answer, changed_lang: { id, lang, injected } };
}

/** Only the built-in profiles say for certain what they can run. */
function isOffered(lang: string, project: StudioProject, { catalogs }: ProjectServices): boolean {
  const profile = catalogs.builtin.hardware_profiles.find(({ id }) => id === project.target_profile);
  if (!profile) return false;
  const surfaces = profile_stack_catalog(profile).groups[projectTypeOf(project)] ?? {};
  // Without a stack choice, the stacks of all surfaces count. With one, only its surface does: if
  // `native` offers `rust` and `hmi` offers `slint`, a project set to `hmi` may switch to `slint`
  // but not to `rust`. A choice that names no surface of the profile offers nothing.
  const chosen = project.stack_config ?? {};
  const lists =
    Object.keys(chosen).length === 0
      ? Object.values(surfaces)
      : Object.entries(surfaces).flatMap(([surface, stacks]) => (surface === chosen.surface ? [stacks] : []));
  return lists.some((stacks) => stacks.includes(lang));
}
