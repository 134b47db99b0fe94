/*
 * Builds the view of a stored project that combines its record with what its folder holds at this
 * moment. The folder is looked at first, because language, project type, targets and the readiness
 * flags follow from whether it is there. Targets are also remembered per folder for the life of
 * the process, so that a disk that drops out does not empty the list. The helpers below each
 * settle one member of the answer from the record, the folder or the backend's own root.
 */
import { statfs } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { diskAnswers } from '../../node/diskAnswers';
import { isMissing } from '../../node/readIfThere';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { ProjectTargetSpec, StackGroups, StudioProject } from '../../shared/projects/records';
import { CURRENT_SKILL_VERSION } from '../catalog/builtin/skillsAndTools';
import { BOARD_SKILL_DIR, backendState } from '../context';
import { isInside } from '../paths/containment';
import { expandHome } from '../paths/expandHome';
import { isDir, isFile } from '../paths/fileTests';
import { readJsonRecord } from '../paths/jsonRecords';
import { _is_kest_repo_root } from '../projectModel/discovery/ownSourceTree';
import { _read_existing_deploy_targets, targetList } from '../projectModel/manifest/readManifest';
import { projectTypeOf } from '../projectModel/rules/projectFacts';
import { _detect_project_lang } from '../projectModel/stacks/stackGuess';
import { _inspect_project_artifact } from './artifact';
import { _parse_run_record } from './runRecord';

export interface EnrichmentContext {
  /** The stacks that each hardware profile offers, by profile id. */
  stackGroups: ReadonlyMap<string, StackGroups>;
  /**
   * Compared for equality only: a project whose version differs in either direction is shown as
   * having an update.
   */
  latestSkillVersion: string | undefined;
}

/** By folder, as they were when it could last be looked at. */
const lastTargets = new Map<string, ProjectTargetSpec[]>();

/** A stored project together with what its folder says now. */
export async function enrichProject(project: StudioProject, context: EnrichmentContext) {
  const { latestSkillVersion } = context;
  const path = expandHome(project.path);
  // The disk is asked first because `isDir` and the reads after it are synchronous: on a network
  // disk that hangs they would hold up the whole backend. An empty path counts as no folder and
  // asks nothing.
  const answers = path !== '' && (await diskAnswers(path));
  const exists = answers && isDir(path);
  // A stored language wins over detection, which needs a folder to read; with neither, it is
  // `rust`.
  const lang = project.lang || (exists ? await _detect_project_lang(path) : 'rust');
  const projectType = projectTypeOf({ ...project, lang });
  const [found, manifest] = exists ? _read_existing_deploy_targets(path) : [[], null];
  // Their programs run on while a network disk is away.
  const isCertain = found.length > 0 || (answers && !(await isCutOff(path)));
  // An empty result counts only when the disk truly answered. Say a folder had two targets: if its
  // network share fails, `found` is empty but uncertain, and the two stay. If the folder was
  // deleted, the disk reports it as missing, that is certain, and the list becomes empty.
  const targets = isCertain ? found : (lastTargets.get(path) ?? found);
  lastTargets.set(path, targets);
  const skillVersion = project.skill_version || CURRENT_SKILL_VERSION;
  return {
    ...project,
    path,
    exists,
    lang,
    project_type: projectType,
    available_stacks: availableStacks(project, lang, context.stackGroups, projectType),
    skip_docs: Boolean(project.skip_docs),
    skip_skill: Boolean(project.skip_skill),
    skill_ready: !project.skip_skill && hasSkill(project, exists ? path : '', projectType),
    skill_version: skillVersion,
    skill_update_available: skillVersion !== latestSkillVersion,
    agents_md_ready: exists && hasInstructions(path),
    doc_manifest: (exists && readJsonRecord(join(path, '.agents', 'doc-manifest.json'))) || null,
    artifact: exists
      ? await _inspect_project_artifact(path, lang, targetList(manifest ?? {}))
      : { ready: false },
    targets,
    deployment_settings: deploymentSettings(targets[0]),
    protected: project.builtin === true || (exists && isProtectedFolder(path)),
    run_report: await _parse_run_record(project.latest_run_record),
  };
}

/** A network disk that has lost its connection may answer, too: with an error. */
const isCutOff = (folder: string) =>
  statfs(folder).then(
    () => false,
    (error) => !isMissing(error),
  );

/**
 * Offers the stacks of the chosen surface, or of every surface when none is chosen. A profile or
 * project type that is not in the map leaves just the project's own language.
 */
function availableStacks(
  project: StudioProject,
  lang: string,
  stackGroups: ReadonlyMap<string, StackGroups>,
  projectType: string,
): string[] {
  const surfaces = stackGroups.get(project.target_profile ?? '')?.[projectType] ?? {};
  const chosen = project.stack_config?.surface;
  const offered = Object.entries(surfaces).flatMap(([surface, stacks]) =>
    !chosen || surface === chosen ? stacks : [],
  );
  // The current language goes first, so it stays selectable even when the profile does not list
  // it. The set drops repeats and keeps the order: `rust` with offers `slint` and `rust` gives
  // `rust`, `slint`.
  return [...new Set([lang, ...offered])];
}

/**
 * An empty `path` means that the folder is not there; then only a built-in project can still have
 * its skill, from the backend's root.
 */
function hasSkill(project: StudioProject, path: string, projectType: string): boolean {
  if (path !== '' && isFile(join(path, '.agents', 'skills', `kest-${projectType}`, 'SKILL.md'))) return true;
  const forBoard = project.target_profile === REFERENCE_BOARD_PROFILE;
  if (forBoard && path !== '' && isFile(join(path, BOARD_SKILL_DIR, 'SKILL.md'))) return true;
  return project.builtin === true && isFile(join(backendState.ROOT, BOARD_SKILL_DIR, 'SKILL.md'));
}

function hasInstructions(path: string): boolean {
  if (isFile(join(path, 'AGENTS.md'))) return true;
  // A folder below the backend's root is covered by the instructions at that root and needs none
  // of its own.
  return isInside(backendState.ROOT, resolve(path)) && isFile(join(backendState.ROOT, 'AGENTS.md'));
}

function isProtectedFolder(path: string): boolean {
  // Resolved first, so that a trailing slash or a `..` in the path does not hide a match with the
  // root.
  const folder = resolve(path);
  const { ROOT } = backendState;
  return folder === ROOT || folder === join(ROOT, 'examples', 'dual-ui') || _is_kest_repo_root(path);
}

const DEPLOYMENT_MEMBERS = [
  'build_cmd',
  'run_cmd',
  'host_artifact',
  'target_bin_path',
  'abi',
  'mode',
  'cwd',
] as const;

function deploymentSettings(target: ProjectTargetSpec | undefined): Partial<ProjectTargetSpec> {
  const settings: Partial<ProjectTargetSpec> = {};
  for (const member of DEPLOYMENT_MEMBERS) {
    // Members that are not set are left out rather than copied as undefined; without a target the
    // result is an empty object.
    if (target && target[member] !== undefined) settings[member] = target[member];
  }
  return settings;
}
