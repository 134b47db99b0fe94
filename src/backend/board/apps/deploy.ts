import { resolve } from 'node:path';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { type Failure, refuse } from '../../refusal';
import { ensure_board_agent, sampleFolder } from '../hardware/agent';
import { boardTurn, withBoard } from '../link/boardOperation';
import { buildTurn } from './buildCommand';
import { type AppDeployResult, answerStageFailure, type DeployItem } from './deploy/deployResult';
import { type BuiltApplication, buildApplication, idOf } from './deploy/hostBuild';
import { type Deployment, installApplication } from './deploy/installation';
import { _resolve_project_applications, type ProjectApplication } from './projectApplications';
import { _load_target_registry } from './registry';

export type { AppDeployResult, DeployItem };

export interface DeployRequest {
  project_dir?: string | null;
  /** Only this application. */
  app_id?: string | null;
  /** These two take the place of the applications' own. */
  target_bin_path?: string | null;
  mode?: string | null;
  force_fail_oracle?: boolean;
}

/** Puts a project's applications onto the board and proves that they work there; where one does not, the old one is back. */
export function app_deploy(request: DeployRequest = {}): Promise<AppDeployResult | Failure> {
  const { project_dir, app_id, target_bin_path, mode, force_fail_oracle = false } = request;
  return withBoard(async ({ ssh_target }) => {
    const project = resolve(expandHome(project_dir || sampleFolder()));
    if (!isDir(project)) refuse(`Project directory not found: ${project}`);
    const applications = await _resolve_project_applications(project, app_id, target_bin_path, mode);
    if (applications.length === 0) refuse(`No deployable applications found in ${project}`);

    // The agent sets the safe state after a failure. A deploy goes on without it.
    await ensure_board_agent();
    const builds = await buildTurn(project, () => buildAll(applications, project));
    const results = await boardTurn(async () => {
      const registry = await _load_target_registry(ssh_target);
      return installAll(builds, { host: ssh_target, project, registry, mustFail: force_fail_oracle });
    });
    return {
      ok: results.every(({ ok }) => ok),
      ssh_target,
      project_dir: project,
      application_count: results.length,
      results,
      deployed_applications: results,
    };
  });
}

/** One that could not be built is a result already. */
type Build = BuiltApplication | DeployItem;

async function buildAll(applications: ProjectApplication[], project: string): Promise<Build[]> {
  const builds: Build[] = [];
  for (const entry of applications) {
    builds.push(await answerStageFailure(idOf(entry), () => buildApplication(entry, project)));
  }
  return builds;
}

async function installAll(builds: Build[], deployment: Deployment): Promise<DeployItem[]> {
  const results: DeployItem[] = [];
  for (const build of builds) {
    results.push(
      'program' in build
        ? await answerStageFailure(build.id, () => installApplication(build, deployment))
        : build,
    );
  }
  return results;
}
