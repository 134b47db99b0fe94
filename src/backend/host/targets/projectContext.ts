import { existsSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { diskAnswers } from '../../../node/diskAnswers';
import { errorText } from '../../../shared/errorText';
import { trimmed } from '../../../shared/jsonValues';
import { DESKTOP_PROFILE_ID } from '../../../shared/projects/defaults';
import type { ProjectTargetSpec, StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { LOCAL_DESKTOP } from '../../projectModel/manifest/installPaths';
import { normalizeProjectTargetSpec } from '../../projectModel/manifest/normalizeTarget';
import { _read_existing_deploy_targets } from '../../projectModel/manifest/readManifest';
import { _slugify } from '../../projectModel/projectIds';
import type { ProjectModel } from '../../projectModel/projectModel';
import { _is_desktop_target } from '../../projectModel/rules/projectTypes';
import { refuse } from '../../refusal';
import { resolveTargetExecution, type TargetExecutionScope } from '../executionScope';

export interface ProjectSources {
  /** The projects on the hub's list. */
  projects(): Promise<readonly StudioProject[]>;
  inspect: ProjectModel['inspect'];
}

export interface TargetProjectContext {
  projectId: string;
  projectName: string;
  /** Its real path. */
  projectDir: string;
  targets: Target[];
}

/** One target with all that its build, run and stop need to know. */
export interface Target {
  projectId: string;
  projectName: string;
  spec: ProjectTargetSpec;
  scope: TargetExecutionScope;
  isDesktop: boolean;
}

/** The project that a request names by its id or its folder. Refuses when one of its targets cannot be worked on. */
export async function resolveProjectContext(
  request: JsonObject,
  { projects, inspect }: ProjectSources,
): Promise<TargetProjectContext> {
  const id = trimmed(request.project_id);
  const givenFolder = trimmed(request.project_dir);
  const project = await findProject(await projects(), id, givenFolder);
  const path = givenFolder || project?.path || refuse(`Project path not found for '${id}'.`);
  const folder = resolve(expandHome(path));
  if (!(await diskAnswers(folder)) || !isDir(folder)) refuse(`Project directory does not exist: ${folder}`);

  const projectDir = resolveRealPath(folder);
  const names = {
    projectId: project?.id || id || _slugify(basename(projectDir)),
    projectName: project?.name || basename(projectDir),
  };
  const inspectOnce = oncePerProfile(inspect);
  const targets: Target[] = [];
  for (const spec of await findTargets(projectDir, project, inspectOnce)) {
    const scope = await resolveTargetExecution(projectDir, spec.id, inspectOnce).catch((error) =>
      refuse(errorText(error)),
    );
    targets.push({ ...names, spec, scope, isDesktop: isDesktop(spec) });
  }
  return { ...names, projectDir, targets };
}

/** The target of this id; without one the first. */
export function chooseTarget({ targets, projectDir }: TargetProjectContext, id: string): Target {
  const target = targets.find(({ spec }) => id === '' || spec.id === id);
  return target ?? refuse(`Target '${id || '(default)'}' not found in ${projectDir}.`);
}

async function findProject(projects: readonly StudioProject[], id: string, folder: string) {
  const named = projects.find((project) => id !== '' && String(project.id) === id);
  if (named || !folder || !(await diskAnswers(expandHome(folder)))) return named;
  const real = resolveRealPath(folder);
  if (!existsSync(real)) return undefined;
  for (const project of projects) {
    const { path } = project;
    if (path && (await diskAnswers(expandHome(path))) && resolveRealPath(path) === real) return project;
  }
  return undefined;
}

async function findTargets(
  project_dir: string,
  project: StudioProject | undefined,
  inspect: ProjectModel['inspect'],
): Promise<ProjectTargetSpec[]> {
  const [declared] = _read_existing_deploy_targets(project_dir);
  if (declared.length > 0) return declared;
  const target_profile = project?.target_profile || DESKTOP_PROFILE_ID;
  const inspection = await inspect(project_dir, { target_profile });
  const found = inspection.ok ? inspection.discovered_targets : [];
  return found.map((target) => normalizeProjectTargetSpec(target, { project_dir }));
}

/** A folder without a manifest would be walked again for each of its targets. */
function oncePerProfile(inspect: ProjectModel['inspect']): ProjectModel['inspect'] {
  const known = new Map<unknown, ReturnType<typeof inspect>>();
  return (folder, options) => {
    const inspection = known.get(options.target_profile) ?? inspect(folder, options);
    known.set(options.target_profile, inspection);
    return inspection;
  };
}

function isDesktop({ target_profile, abi, lang, project_type, target_bin_path }: ProjectTargetSpec): boolean {
  return target_bin_path === LOCAL_DESKTOP || _is_desktop_target(target_profile, '', abi, lang, project_type);
}
