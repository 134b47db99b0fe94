import type {
  TargetBuildAnswer,
  TargetLogs,
  TargetRunAnswer,
  TargetRuntime,
  TargetStopAnswer,
  TargetsStatus,
} from '../../../shared/answers/host';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { UiText } from '../../../shared/language/authoredText';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { isDir } from '../../paths/fileTests';
import { answerRefusals, type Failure, refuse } from '../../refusal';
import { BUILD_LOG, MAX_TARGET_LOG_BYTES, readTargetLog } from '../output/logFiles';
import { describeArtifact } from './artifact';
import { chooseTarget, type ProjectSources, resolveProjectContext, type Target } from './projectContext';
import type { Road } from './road';

const STATUS_TAIL_CHARS = 6144;

/** Shows, builds, runs and stops the targets of a project in the same way, wherever each of them runs. */
export class ProjectTargets {
  constructor(
    private readonly sources: ProjectSources,
    private readonly roads: { host: Road; board: Road },
  ) {}

  async status(request: JsonObject): Promise<TargetsStatus | (Failure & { targets: [] })> {
    const project = await answerRefusals(() => resolveProjectContext(request, this.sources));
    if ('error' in project) return { ...project, targets: [] };
    const targets = await Promise.all(
      project.targets.map(async (target) =>
        Object.assign({}, target.spec, { runtime: await this.runtime(target) }),
      ),
    );
    return { ok: true, project_id: project.projectId, project_dir: project.projectDir, targets };
  }

  logs(request: JsonObject): Promise<TargetLogs | Failure> {
    const length = Math.min(
      Math.max(Math.floor(Number(request.max_bytes)) || 65_536, 2048),
      MAX_TARGET_LOG_BYTES,
    );
    return this.withTarget(request, async (target, road) => ({
      ok: true as const,
      project_id: target.projectId,
      build_log: await readTargetLog(target.scope, BUILD_LOG, length),
      run_log: await readTargetLog(target.scope, road.runLog, length),
    }));
  }

  build(request: JsonObject): Promise<TargetBuildAnswer<UiText> | Failure> {
    return this.withTarget(request, (target, road) => build(target, road, Boolean(request.background)));
  }

  run(request: JsonObject): Promise<TargetRunAnswer<UiText> | Failure> {
    return this.withTarget(request, async (target, road) => {
      // A deploy to the board always builds.
      if (request.build_if_needed && target.isDesktop && needsBuild(await this.runtime(target))) {
        const built = await build(target, road, false);
        if (!built.ok) return built;
      }
      return road.run(target, environmentOf(request.env));
    });
  }

  stop(request: JsonObject): Promise<TargetStopAnswer<UiText> | Failure> {
    return this.withTarget(request, (target, road) => road.stop(target));
  }

  /** Works on the target of a request, and adds to the answer how it stands afterwards. */
  private withTarget<T extends object>(
    request: JsonObject,
    work: (target: Target, road: Road) => Promise<T>,
  ) {
    return answerRefusals(async () => {
      const project = await resolveProjectContext(request, this.sources);
      const target = chooseTarget(project, trimmed(request.target_id));
      const outcome = await work(target, this.roadOf(target));
      return { ...outcome, target_id: target.spec.id, runtime: await this.runtime(target) };
    });
  }

  private async runtime(target: Target): Promise<TargetRuntime> {
    const { spec, scope, isDesktop } = target;
    const road = this.roadOf(target);
    // The state first: a build that it shows as ended has left its artifact and its log.
    const facts = await road.facts(target);
    const [artifact, build_log_tail, run_log_tail] = await Promise.all([
      describeArtifact(scope.workDir, spec.host_artifact),
      readTargetLog(scope, BUILD_LOG, STATUS_TAIL_CHARS),
      readTargetLog(scope, road.runLog, STATUS_TAIL_CHARS),
    ]);
    const place = { is_desktop: isDesktop, log_dir: scope.runtimeRel };
    return { target_id: spec.id, ...facts, ...artifact, ...place, build_log_tail, run_log_tail };
  }

  private roadOf({ isDesktop }: Target): Road {
    return isDesktop ? this.roads.host : this.roads.board;
  }
}

function build(target: Target, road: Road, background: boolean) {
  const { workDir } = target.scope;
  if (!isDir(workDir)) refuse(`Target subdirectory '${target.spec.cwd}' does not exist at ${workDir}.`);
  return road.build(target, background);
}

/** A build that still runs is waited for: its artifact is the old one, or half written. */
function needsBuild({ artifact_ready, build_state }: TargetRuntime): boolean {
  return !artifact_ready || build_state === 'failed' || build_state === 'building';
}

function environmentOf(value: JsonValue | undefined): NodeJS.ProcessEnv {
  const given = Object.entries(isJsonObject(value) ? value : {});
  return Object.fromEntries(
    given.flatMap(([name, text]) => (typeof text === 'object' ? [] : [[name, String(text)]])),
  );
}
