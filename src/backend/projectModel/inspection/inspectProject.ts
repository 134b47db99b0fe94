/*
 * Runs an inspection from a typed path to a full description with planned file actions. The steps
 * build on one another: the path is checked, files are listed, findings are classified and
 * concluded, further programs are added, and the manifest is merged in before modules are checked.
 * An unusable path, an empty folder or a wrong module selection ends the run early with a failure
 * value.
 */
import { textList } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import type { JsonValue } from '../../../shared/settings/records';
import type { Catalogs } from '../../catalog/catalogs';
import { _is_kest_repo_root } from '../discovery/ownSourceTree';
import { _iter_project_source_files } from '../discovery/sourceWalk';
import { module_selection_error } from '../stacks/validate';
import type { Findings } from './classification/classification';
import { classify } from './classification/classify';
import { decideSide } from './classification/side';
import { readStackSigns } from './classification/stackSigns';
import { type Conclusion, concludeProject, withFurtherTargets } from './conclusion';
import { describeProject } from './describeProject';
import { type InspectionFailure, importableFolder } from './importableFolder';
import { planFileActions } from './plannedActions';
import { registeredProject } from './registeredProject';
import { findFurtherTargets } from './subprojects';
import { surveyFolder } from './survey';
import { mergeWithManifest, withUniqueIds } from './targetList';

/** Says what a folder holds: stack, side, targets, and what will not work there. Changes nothing. */
export async function inspect_existing_project(
  path: string,
  options: InspectionOptions,
  catalogs: Catalogs,
): Promise<ProjectInspection | InspectionFailure> {
  const folder = await importableFolder(path);
  return typeof folder === 'string' ? inspectFolder(folder, options, catalogs) : folder;
}

async function inspectFolder(
  folder: string,
  options: InspectionOptions,
  catalogs: Catalogs,
): Promise<ProjectInspection | InspectionFailure> {
  const files = await _iter_project_source_files(folder);
  if (files.length === 0) {
    const error = uiText(
      'The selected folder is empty. Use Create New from Configuration to create starter source files.',
    );
    return { ok: false, branch: '1D_EMPTY_DIR', is_empty: true, path: folder, error };
  }
  const findings = await readFindings(folder, files, options);
  const classification = classify(findings);
  // Further programs may replace the conclusion, so the profile, stack and mode must be read from
  // this result and not from `concludeProject` alone.
  const conclusion = withFurtherTargets(
    concludeProject(findings, classification),
    await findFurtherTargets(findings, classification),
    classification,
  );
  const targets = mergeWithManifest(folder, targetsOf(conclusion, folder), Boolean(options.rescan_targets));

  const registered = await registeredProject(folder, options.state);
  // An empty list in the options still wins over the registered modules, because `??` passes on
  // only `undefined` and `null`.
  const modules = options.modules ?? (Array.isArray(registered?.modules) ? registered.modules : []);
  // The raw value is checked before `textList` converts it, so that text in place of a list is
  // refused. The profile is the concluded one, which can differ from the wished one.
  const moduleError = module_selection_error(modules, conclusion.profile, catalogs);
  if (moduleError) return { ok: false, error: moduleError };

  const isOwnSourceTree = _is_kest_repo_root(folder);
  const description = describeProject({
    findings,
    classification,
    conclusion,
    targets,
    modules: textList(modules),
    registered,
    headless: isHeadless(conclusion.profile, catalogs),
    isOwnSourceTree,
  });
  const optOuts = { skip_docs: Boolean(options.skip_docs), skip_skill: Boolean(options.skip_skill) };
  // The plan is made from the finished description, so it follows the final targets and modules.
  const planned_file_actions = planFileActions(description, { ...optOuts, isOwnSourceTree }, catalogs);
  return { ...description, planned_file_actions, ...optOuts };
}

async function readFindings(folder: string, files: string[], options: InspectionOptions): Promise<Findings> {
  // A blank profile falls back to the reference board through `||`. The other wishes become empty
  // text when they are not given.
  const wishes = {
    target_profile: options.target_profile?.trim() || REFERENCE_BOARD_PROFILE,
    abi: options.abi ?? '',
    exec_mode: options.exec_mode ?? '',
    project_type: options.project_type ?? '',
  };
  const survey = await surveyFolder(folder, files);
  const signs = readStackSigns(survey);
  // The side needs the survey, signs and wishes together, so it is decided last.
  return { ...survey, signs, wishes, side: decideSide(survey, signs, wishes) };
}

/**
 * What is left of the conclusion, such as stack, ABI and mode, is handed on as defaults beside the
 * targets; only the profile changes its name.
 */
function targetsOf({ targets, profile, ...defaults }: Conclusion, folder: string): ProjectTargetSpec[] {
  return withUniqueIds(targets, { ...defaults, target_profile: profile, project_dir: folder });
}

/** A board has no display unless its profile says that it has one. */
function isHeadless(profileId: string, catalogs: Catalogs): boolean {
  if (profileId === DESKTOP_PROFILE_ID) return false;
  // An id that the catalog does not hold falls back to its first profile, and an empty catalog or
  // an unset `headless` counts as headless.
  const profiles = catalogs.hardwareProfiles();
  return (profiles.find(({ id }) => id === profileId) ?? profiles[0])?.headless ?? true;
}

export interface InspectionOptions {
  target_profile?: string;
  abi?: string;
  exec_mode?: string;
  project_type?: string;
  /** Without them the registered project's own are taken. */
  modules?: JsonValue;
  skip_docs?: boolean;
  skip_skill?: boolean;
  /** Merge newly found targets into those of the manifest. */
  rescan_targets?: boolean;
  /** Another state of the project store than the stored one. */
  state?: object;
}
