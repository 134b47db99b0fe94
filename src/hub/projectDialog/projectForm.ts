/*
 * Builds the state of the project dialog and turns it into the body of a request. A form starts
 * from defaults or from a saved project, and a folder scan can overwrite parts of it;
 * projectRequest then reads it together with the settled Choices. The form keeps what the user
 * wished for, which may not be on offer, so profile, surface, lang and modules are checked against
 * Choices on the way out. The functions return new objects and leave the given form as it was.
 */
import type { Inspection } from '../../shared/answers/projects';
import type { ProjectDialogMode } from '../../shared/hubMessages';
import { textOf } from '../../shared/jsonValues';
import type { WorkbenchPersona } from '../../shared/persona';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { EnrichedProject, ProjectTargetSpec } from '../../shared/projects/records';
import type { JsonObject } from '../../shared/settings/records';
import type { Choices, StackWishes } from './choices';
import { withKind } from './targetKinds';

/** What the user has typed and picked so far. */
export interface ProjectForm extends StackWishes {
  name: string;
  path: string;
  description: string;
  frontend: string;
  /**
   * Sent just for a 'web' surface with the frontend 'custom'.
   */
  frontendRequest: string;
  /**
   * Sent when the settled lang is 'custom' and there is a surface.
   */
  request: string;
  modules: string[];
  skipDocs: boolean;
  skipSkill: boolean;
  targets: DraftTarget[];
}

/** A build target that becomes one of the project's when the form is sent. */
export interface DraftTarget {
  /** Its own identity: people change the id of a target. */
  key: string;
  /**
   * An unticked target stays in the form but is left out of the request.
   */
  isChosen: boolean;
  spec: ProjectTargetSpec;
}

/**
 * The empty surface leaves the pick to settleChoices, which for a new project takes the first
 * surface that offers defaultLang, or else the first one there is.
 */
export function newProjectForm(persona: WorkbenchPersona | undefined, defaultLang: string): ProjectForm {
  const onDesktop = persona === 'kest-desktop';
  return {
    name: '',
    path: '',
    description: '',
    projectType: onDesktop ? 'desktop-app' : 'arm-embedded-app',
    profile: onDesktop ? DESKTOP_PROFILE_ID : REFERENCE_BOARD_PROFILE,
    surface: '',
    frontend: 'react',
    frontendRequest: '',
    lang: defaultLang,
    request: '',
    modules: [],
    skipDocs: false,
    skipSkill: false,
    targets: [],
  };
}

/**
 * Gaps in the record become empty strings, empty lists or false, and an empty frontend becomes
 * 'react'. A surface that is missing stays empty, and settleChoices keeps it so outside the mode
 * 'new'.
 */
export function formOfProject(project: EnrichedProject): ProjectForm {
  const { surface, frontend, request, frontend_request } = project.stack_config ?? {};
  return {
    name: project.name,
    path: project.path,
    description: project.description ?? '',
    projectType: project.project_type ?? '',
    profile: project.target_profile ?? '',
    surface: textOf(surface),
    frontend: textOf(frontend) || 'react',
    frontendRequest: textOf(frontend_request),
    lang: project.lang ?? '',
    request: textOf(request),
    modules: project.modules ?? [],
    skipDocs: project.skip_docs ?? false,
    skipSkill: project.skip_skill ?? false,
    targets: draftTargets(project.targets),
  };
}

/** Takes over what a scan has found out about a folder. */
export function withInspection(form: ProjectForm, found: Inspection): ProjectForm {
  // The description, the requests, the frontend and both skip flags survive the scan. The surface
  // is emptied, not carried over, because it was picked for the kind of project the form held
  // before.
  return {
    ...form,
    name: found.suggested_name,
    path: found.path,
    projectType: found.project_type,
    profile: found.recommended_profile,
    surface: '',
    lang: found.lang,
    modules: found.modules,
    targets: draftTargets(found.discovered_targets),
  };
}

/**
 * Each call makes new keys, so drafts made twice from the same specs count as different targets.
 */
export function draftTargets(specs: readonly ProjectTargetSpec[]): DraftTarget[] {
  return specs.map((spec) => ({ key: crypto.randomUUID(), isChosen: true, spec }));
}

/** The first target stands for the project as a whole: it follows when that becomes something else. */
export function withProjectKind(form: ProjectForm, choices: Choices): ProjectForm {
  const [main, ...others] = form.targets;
  if (!main) return form;
  // Uses the settled profile and lang, not the wished ones. When no profile could be settled,
  // form.profile keeps the id that the catalog no longer has.
  const kind = {
    project_type: form.projectType,
    target_profile: choices.profile?.id ?? form.profile,
    lang: choices.lang,
  };
  return { ...form, targets: [{ ...main, spec: withKind(main.spec, kind) }, ...others] };
}

/** The project as the service takes it. A project keeps its folder and, unless asked, what was left out of it. */
export function projectRequest(form: ProjectForm, choices: Choices, mode: ProjectDialogMode): JsonObject {
  // A new project sends no targets. In the other modes, if no target is ticked, main is undefined
  // and the body has neither targets nor the fields copied from main.
  const targets = mode === 'new' ? [] : form.targets.filter(({ isChosen }) => isChosen);
  // The first ticked target, which need not be the first in the form: with A unticked and B
  // ticked, abi and build_cmd come from B.
  const main = targets[0]?.spec;
  // Spreading false, undefined or an empty string adds nothing, so a group of fields that does not
  // apply is absent from the body.
  return {
    mode: mode === 'edit' ? 'configure' : mode,
    name: form.name.trim(),
    description: form.description.trim(),
    project_type: form.projectType,
    target_profile: choices.profile?.id ?? form.profile,
    lang: choices.lang,
    modules: form.modules.filter((key) => Object.hasOwn(choices.modules, key)),
    ...(choices.surface && { stack_config: stackConfig(form, choices) }),
    ...(mode !== 'edit' && { path: form.path.trim() }),
    ...(mode === 'import' && { skip_docs: form.skipDocs, skip_skill: form.skipSkill }),
    ...(main && {
      targets: targets.map(({ spec }) => withoutGaps(spec)),
      abi: main.abi,
      exec_mode: main.mode,
      build_cmd: main.build_cmd,
      host_artifact: main.host_artifact,
      target_bin_path: main.target_bin_path,
    }),
  };
}

function stackConfig(form: ProjectForm, { surface, lang }: Choices): JsonObject {
  const isWeb = surface === 'web';
  return {
    surface,
    ...(isWeb && { frontend: form.frontend }),
    ...(isWeb && form.frontend === 'custom' && { frontend_request: form.frontendRequest }),
    ...(lang === 'custom' && { request: form.request }),
  };
}

/**
 * Drops undefined and keeps null, false and empty strings: { id: 'a', abi: undefined, cwd: '' }
 * becomes { id: 'a', cwd: '' }.
 */
function withoutGaps(spec: ProjectTargetSpec): JsonObject {
  const given = Object.entries(spec).flatMap(([name, value]) => (value === undefined ? [] : [[name, value]]));
  return Object.fromEntries(given);
}
