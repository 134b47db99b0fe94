import { basename, resolve } from 'node:path';
import { sha256Large } from '../../../node/digest';
import { trimmed } from '../../../shared/jsonValues';
import { lookupProjectMetaSafe, runsHere } from '../../debug/runtime/projectFacts';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { isOnlyVerified } from '../../projectModel/rules/stacks';
import { answerRefusals, type Failure, refuse } from '../../refusal';
import { ensure_board_agent, sampleFolder } from '../hardware/agent';
import { aloneOnBoard, toStderr } from '../link/boardLock';
import { withBoard } from '../link/boardOperation';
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
export async function app_deploy(
  request: DeployRequest = {},
  tell = toStderr,
): Promise<AppDeployResult | Failure> {
  const plan = await answerRefusals(() => planOf(request));
  // What is only built needs no board.
  if ('project' in plan && plan.applications.every(isBuiltOnly)) {
    return answerOf('', plan, await buildAll(plan, verify));
  }
  return withBoard(async ({ ssh_target }) => {
    if (!('project' in plan)) return plan;
    // The agent sets the safe state after a failure. A deploy goes on without it.
    await ensure_board_agent(true, tell);
    const builds = await buildAll(plan, build);
    const work = { name: `deploy of ${basename(plan.project)}`, seconds: 300, tell };
    const results = await aloneOnBoard(ssh_target, work, async () => {
      const registry = await _load_target_registry(ssh_target);
      const mustFail = request.force_fail_oracle ?? false;
      return installAll(builds, { host: ssh_target, project: plan.project, registry, mustFail });
    });
    for (const note of results.flatMap(({ notes = [] }) => notes)) tell(note);
    return answerOf(ssh_target, plan, results);
  });
}

interface Plan {
  project: string;
  applications: ProjectApplication[];
}

async function planOf({ project_dir, app_id, target_bin_path, mode }: DeployRequest): Promise<Plan> {
  const project = resolve(expandHome(project_dir || sampleFolder()));
  if (!isDir(project)) refuse(`Project directory not found: ${project}`);
  const all = await _resolve_project_applications(project, app_id, target_bin_path, mode);
  const meta = await lookupProjectMetaSafe(resolveRealPath(project));
  const applications = all.filter((entry) => app_id || !runsHere(entry, meta));
  if (applications.length === 0) refuse(`No deployable applications found in ${project}`);
  return { project, applications };
}

function answerOf(ssh_target: string, { project }: Plan, results: DeployItem[]): AppDeployResult {
  return {
    ok: results.every(({ ok }) => ok),
    ssh_target,
    project_dir: project,
    application_count: results.length,
    results,
    deployed_applications: results,
  };
}

const isBuiltOnly = ({ lang, host_artifact }: ProjectApplication) =>
  isOnlyVerified(trimmed(lang), trimmed(host_artifact));

/** One that could not be built is a result already, and so is one that is no program. */
type Build = BuiltApplication | DeployItem;

function buildAll<T>({ applications, project }: Plan, buildOne: Builder<T>): Promise<T[]> {
  return buildTurn(project, async () => {
    const builds: T[] = [];
    for (const entry of applications) builds.push(await buildOne(entry, project));
    return builds;
  });
}

type Builder<T> = (entry: ProjectApplication, project: string) => Promise<T>;

const build: Builder<Build> = (entry, project) =>
  isBuiltOnly(entry)
    ? verify(entry, project)
    : answerStageFailure(idOf(entry), () => buildApplication(entry, project));

const verify: Builder<DeployItem> = (entry, project) =>
  answerStageFailure(idOf(entry), async () => {
    const { id, lang, mode, program, buildMs } = await buildApplication(entry, project);
    const host_sha256 = await sha256Large(program);
    const what = `${basename(trimmed(entry.host_artifact))} (SHA-256=${host_sha256.slice(0, 12)})`;
    return {
      id,
      ok: true,
      stage: 'verified',
      lang,
      mode,
      host_sha256,
      size_bytes: program.length,
      build_ms: buildMs,
      exit_code: 0,
      oracle_detail: `Built & verified ${what}. It is no program: nothing was sent to the board.`,
    };
  });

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
