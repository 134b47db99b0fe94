import { join } from 'node:path';
import { errorText } from '../../../shared/errorText';
import { Turns } from '../../../shared/turns';
import { app_control } from '../../board/apps/control';
import { app_deploy } from '../../board/apps/deploy';
import { _ensure_debug_runtime_dir } from '../../debug/runtime/runtimeFolder';
import { resolveContainedPath } from '../../paths/containment';
import { withPythonEnvironment } from '../../process/pythonEnvironment';
import type { Failure } from '../../refusal';
import { makeCleanChildEnv } from '../commands/environment';
import { recordFailure } from '../debugRuntime';
import type { TargetExecutionScope } from '../executionScope';
import { appendBoundedLog, BUILD_LOG, RUN_LOG, resetLogFile } from '../output/logFiles';
import { BoardBuild, debugFactsOf, stamped } from './boardBuild';
import { type AppReport, afterDeploy, afterFailedDeploy, afterStop } from './boardReports';
import type { Target } from './projectContext';
import { type Road, type RoadFacts, UNTOUCHED } from './road';

interface Cell {
  facts: RoadFacts;
  build?: BoardBuild;
}

/** Targets of the board: built here, deployed and stopped there. Their state is what the last answers have told. */
export class BoardRoad implements Road {
  readonly runLog = RUN_LOG;
  private readonly cells = new Map<string, Cell>();
  /** The runs and stops of a target, so that its state follows the last of them. */
  private readonly turns = new Turns();

  async facts(target: Target): Promise<RoadFacts> {
    return this.cellOf(target).facts;
  }

  async build(target: Target, background: boolean) {
    const log = join(await targetLogDir(target.scope), BUILD_LOG);
    const { workDir: folder, rootDir: project } = target.scope;
    const place = { folder, project, command: target.spec.build_cmd };
    const env = withPythonEnvironment(await makeCleanChildEnv(), place);
    const cell = this.cellOf(target);
    if (cell.build) return { ok: true, already_building: true as const };
    cell.build = new BoardBuild(target, log, env);
    this.change(target, { build_state: 'building', build_error: null, build_exit_code: null });
    const built = cell.build.ended.then(({ facts, outcome }) => {
      cell.build = undefined;
      this.change(target, facts);
      return outcome;
    });
    return background && target.spec.build_cmd.trim() ? { ok: true, started: true as const } : built;
  }

  run(target: Target) {
    return this.turns.take(target.scope.key, async () => {
      const { id, target_profile, target_bin_path, mode } = target.spec;
      const log = join(await targetLogDir(target.scope), RUN_LOG);
      const wasRunning = this.cellOf(target).facts.run_state === 'running';
      this.change(target, { run_state: 'starting', transport_state: 'unknown', run_error: null });
      resetLogFile(
        log,
        stamped(`Deploying & running board target '${id}' (${target_profile}) -> ${target_bin_path}`),
      );
      // The deploy builds too, in the same folder.
      await this.cellOf(target).build?.ended;
      const request = { project_dir: target.scope.rootDir, app_id: id, target_bin_path, mode };
      const tell = (text: string) => appendBoundedLog(log, `${text}\n`);
      const deploy_result = await app_deploy(request, tell).catch(
        (error): Failure => ({ ok: false, error: errorText(error) }),
      );
      // An early failure stands for the application itself.
      const report: AppReport = ('results' in deploy_result && deploy_result.results[0]) || deploy_result;
      if (!deploy_result.ok) {
        const error = report.error || 'Board deployment failed';
        const ssh_target = 'ssh_target' in deploy_result ? deploy_result.ssh_target : undefined;
        await tellFailedDeploy(target, log, { ...report, ssh_target }, String(error));
        this.change(target, afterFailedDeploy(report, String(error), wasRunning));
        return { ok: false, error, deploy_result };
      }
      this.change(target, afterDeploy(report, mode, new Date().toISOString()));
      const verdict = report.stage === 'verified' ? report.oracle_detail : report.stdout;
      appendBoundedLog(log, `\n${verdict || 'Deployed and verified on target board.'}\n`);
      return { ok: true, deploy_result };
    });
  }

  stop(target: Target) {
    return this.turns.take(target.scope.key, async () => {
      // By its name alone, as a deploy finds it: a namesake may have been adopted at the path that it has left.
      const subject = { app_id: target.spec.id, of_project: target.scope.rootDir };
      const board_control = await app_control({ action: 'stop', ...subject });
      this.change(target, afterStop(board_control, new Date().toISOString()));
      return { ok: board_control.ok, error: board_control.error, board_control };
    });
  }

  /** Ends the builds of one project, given by its real path, or of all. */
  async cancelBuilds(root?: string): Promise<void> {
    const builds = [...this.cells.values()].flatMap(({ build }) =>
      build && (root === undefined || build.target.scope.rootDir === root) ? [build] : [],
    );
    for (const build of builds) build.cancel();
    await Promise.all(builds.map(({ ended }) => ended));
  }

  private cellOf({ scope }: Target): Cell {
    const cell = this.cells.get(scope.key) ?? { facts: { ...UNTOUCHED, transport_state: 'unknown' } };
    this.cells.set(scope.key, cell);
    return cell;
  }

  private change(target: Target, changes: Partial<RoadFacts>): void {
    const cell = this.cellOf(target);
    cell.facts = { ...cell.facts, ...changes };
  }
}

/** A program that fails its check has no error of the deploy: the verdict and its own output tell why. */
async function tellFailedDeploy(
  target: Target,
  log: string,
  report: AppReport & { ssh_target?: string },
  error: string,
): Promise<void> {
  const { stage, oracle_detail, stdout, stderr, exit_code, rolled_back, ssh_target } = report;
  const details = report.error ? [stderr] : [oracle_detail, stdout, stderr];
  const more = [...new Set(details)].filter((text) => text && !error.includes(text));
  appendBoundedLog(log, `\n${[`[board deploy error] ${error}`, ...more].join('\n')}\n`);
  await recordFailure(target.scope.rootDir, {
    ...debugFactsOf(target),
    source: 'target_deploy',
    stage: stage || 'deploy',
    error: oracle_detail ? `${error}\n${oracle_detail}` : error,
    exit_code,
    rolled_back,
    stdout,
    stderr,
    ssh_target,
  });
}

async function targetLogDir({ rootDir, runtimeRel, targetId }: TargetExecutionScope): Promise<string> {
  await _ensure_debug_runtime_dir(rootDir);
  if (!resolveContainedPath(rootDir, runtimeRel)) {
    throw new Error(`Unsafe or symlinked target log directory for '${targetId}'.`);
  }
  return _ensure_debug_runtime_dir(rootDir, targetId);
}
