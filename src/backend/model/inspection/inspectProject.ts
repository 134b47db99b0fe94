/*
 * Inspects a folder in steps that each build on the one before: path check, list of source files,
 * findings, classification, conclusion, targets, and finally warnings and planned file actions. An
 * unusable path, a folder without sources or a wrong choice of modules ends it early with a
 * failure record. From the conclusion onwards, its values for language, profile, ABI and mode are
 * used, not those of the first classification.
 */
import { basename } from 'node:path';
import { uiMessage } from '../../../shared/language/authoredText';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { Catalogs, InspectionOptions } from '../../projects/neighbours';
import { textList } from '../../requestValues';
import { _is_kest_repo_root } from '../discovery/ownSourceTree';
import { _iter_project_source_files } from '../discovery/sourceWalk';
import { _allowed_exec_modes } from '../rules/execModes';
import { module_selection_error } from '../stacks/validate';
import type { Findings } from './classification/classification';
import { classify } from './classification/classify';
import { decideSide } from './classification/side';
import { readStackSigns } from './classification/stackSigns';
import { concludeProject, withFurtherTargets } from './conclusion';
import { type InspectionFailure, importableFolder } from './importableFolder';
import { planFileActions } from './plannedActions';
import type { ProjectInspection } from './records';
import { registeredProject } from './registeredProject';
import { findFurtherTargets } from './subprojects';
import { surveyFolder } from './survey';
import { mergeWithManifest, withUniqueIds } from './targetList';
import { portabilityWarnings } from './warnings';

/** Says what a folder holds: stack, side, targets, and what will not work there. Changes nothing. */
export async function inspect_existing_project(
  path: string,
  options: InspectionOptions,
  catalogs: Catalogs,
): Promise<ProjectInspection | InspectionFailure> {
  // A string is the real path; an object is the failure, handed on as it is.
  const folder = await importableFolder(path);
  return typeof folder === 'string' ? inspectFolder(folder, options, catalogs) : folder;
}

async function inspectFolder(
  folder: string,
  options: InspectionOptions,
  catalogs: Catalogs,
): Promise<ProjectInspection | InspectionFailure> {
  const files = await _iter_project_source_files(folder);
  // Without sources there is nothing to classify. is_empty lets a caller tell this case from a
  // path that cannot be used.
  if (files.length === 0) {
    const error = uiMessage('ui.41fc25930943');
    return { ok: false, branch: '1D_EMPTY_DIR', is_empty: true, path: folder, error };
  }
  const findings = await readFindings(folder, files, options);
  const { audit, side } = findings;
  const classification = classify(findings);
  // Targets from sub-folders are added before the conclusion is read, because the values taken
  // from it below have to cover them as well.
  const conclusion = withFurtherTargets(
    concludeProject(findings, classification),
    await findFurtherTargets(findings, classification),
    classification,
  );
  const { lang, project_type, desktop, profile, abi, mode } = conclusion;
  // Ids are made unique before the merge with the manifest, which gets the finished list.
  const found = withUniqueIds(conclusion.targets, {
    project_type,
    target_profile: profile,
    lang,
    abi,
    mode,
    project_dir: folder,
  });
  const targets = mergeWithManifest(folder, found, Boolean(options.rescan_targets));

  const project = registeredProject(folder, options.state);
  // A given list wins even when it is empty; the registered project's modules count just when the
  // option is absent, and a stored value that is no array counts as none.
  const modules = options.modules ?? (Array.isArray(project?.modules) ? project.modules : []);
  // The modules are checked against the concluded profile, so this cannot happen before the
  // conclusion.
  const moduleError = module_selection_error(modules, profile, catalogs);
  if (moduleError) return { ok: false, error: moduleError };

  // The set drops what both the audit and the classification name. The warnings get this set as
  // found, while the result falls back to the usual peripherals when it is empty.
  const peripherals = new Set([...audit.peripherals, ...(classification.peripherals ?? [])]);
  const isOwnSourceTree = _is_kest_repo_root(folder);
  const keys = textList(modules);
  const skip_docs = Boolean(options.skip_docs);
  const skip_skill = Boolean(options.skip_skill);
  const { build_system, hardcodesCompiler = false, project_kind: kind } = classification;
  // The targets are counted after the merge: an 'executable' with two of them is reported as
  // 'multi-binary', but a library with two stays a library. The suggested name is the registered
  // one, then the project's own, then the folder's.
  return {
    ok: true,
    branch: classification.branch,
    path: folder,
    already_registered: project !== undefined,
    modules: keys,
    existing_project_id: typeof project?.id === 'string' ? project.id : null,
    suggested_name: nameOf(project) ?? classification.name ?? basename(folder),
    project_type,
    lang,
    is_desktop: desktop,
    recommended_profile: profile,
    build_system,
    project_kind: kind === 'executable' && targets.length > 1 ? 'multi-binary' : kind,
    recommended_abi: abi,
    recommended_exec_mode: mode,
    allowed_exec_modes: _allowed_exec_modes(desktop, lang),
    uses_cgo: audit.usesCgo,
    makefile_hardcodes_compiler: hardcodesCompiler,
    requires_display: audit.requiresDisplay,
    detected_peripherals: peripherals.size > 0 ? [...peripherals].sort() : usualPeripherals(desktop),
    source_files_count: files.length,
    discovered_targets: targets,
    discovered_binaries: targets,
    portability_warnings: portabilityWarnings(conclusion.warnings, {
      audit,
      desktop,
      profile,
      headless: isHeadless(profile, catalogs),
      peripherals,
      isOwnSourceTree,
    }),
    planned_file_actions: await planFileActions(
      {
        folder,
        isOwnSourceTree,
        project_type,
        desktop,
        profile,
        lang,
        documentStack: options.lang || lang,
        frontend: options.frontend,
        modules: keys,
        build_system,
        zigTarget: side.zigTarget,
        targetCount: targets.length,
        skip_docs,
        skip_skill,
      },
      catalogs,
    ),
    skip_docs,
    skip_skill,
  };
}

/**
 * The order is fixed by what each step needs: the signs are read from the survey, and the side is
 * decided from survey, signs and wishes together.
 */
async function readFindings(folder: string, files: string[], options: InspectionOptions): Promise<Findings> {
  // A missing or blank profile becomes the reference board. The other wishes become '' when
  // absent, which stands for no wish.
  const wishes = {
    target_profile: options.target_profile?.trim() || REFERENCE_BOARD_PROFILE,
    abi: options.abi ?? '',
    exec_mode: options.exec_mode ?? '',
    project_type: options.project_type ?? '',
  };
  const survey = await surveyFolder(folder, files);
  const signs = readStackSigns(survey);
  return { ...survey, signs, wishes, side: decideSide(survey, signs, wishes) };
}

/**
 * An empty name counts as none, so that the suggestion moves on to the next source.
 */
const nameOf = (project: Record<string, unknown> | undefined) =>
  typeof project?.name === 'string' && project.name !== '' ? project.name : undefined;

const usualPeripherals = (desktop: boolean) => (desktop ? ['display', 'network', 'filesystem'] : ['leds']);

/** A board has no display unless its profile says that it has one. */
function isHeadless(profileId: string, catalogs: Catalogs): boolean {
  // The desktop profile is settled before the catalog is asked, so it need not be listed there.
  if (profileId === DESKTOP_PROFILE_ID) return false;
  const profiles = catalogs.hardwareProfiles();
  // An unknown id is judged by the first profile: if that one says headless false, the answer is
  // false. With no profiles at all, or no such entry in the profile, the board counts as headless.
  return (profiles.find(({ id }) => id === profileId) ?? profiles[0])?.headless ?? true;
}
