import { setTimeout as wait } from 'node:timers/promises';
import type {
  HostRunnerState,
  HostTaskReceipt,
  TargetBuildFacts,
  TargetRunFacts,
} from '../../../shared/answers/host';
import { errorText } from '../../../shared/errorText';
import { uiText } from '../../../shared/language/authoredText';
import { reasonIn } from '../../debug/failureReason';
import { DEBUG_APP_LOG_FILENAME } from '../../debug/runtime/runtimeFolder';
import { refuse } from '../../refusal';
import { mayRunHere } from '../executionScope';
import type { HostRunner } from '../runner/hostRunner';
import { writeBuildLog } from '../runner/task';
import type { Target } from './projectContext';
import { type Road, type RoadFacts, UNTOUCHED } from './road';

const ONESHOT_WAIT_MS = 30_000;
const LOOK_AGAIN_MS = 80;

/** Targets of this computer. The runner does the work and knows their state. */
export class HostRoad implements Road {
  readonly runLog = DEBUG_APP_LOG_FILENAME;

  constructor(private readonly runner: HostRunner) {}

  async facts({ scope }: Target): Promise<RoadFacts> {
    const state = await this.runner.state(scope);
    const { tasks } = this.runner;
    const receipt = tasks.lastBuild(scope);
    const facts = { ...UNTOUCHED, ...(receipt && buildFacts(receipt)), ...(state.ok && runFacts(state)) };
    return tasks.describe(scope).active_task?.kind === 'build'
      ? { ...facts, build_state: 'building' }
      : facts;
  }

  async build(target: Target, background: boolean) {
    requireAgreement(target);
    const begun = await this.runner.tasks.begin(target.scope, { kind: 'build' });
    if (!begun.ok) return begun;
    const built = begun.answer.then(async (answer) => {
      await writeBuildLog(target.scope, `${answer.stdout}\n${answer.stderr}\n`);
      return answer;
    });
    if (!background) return built;
    built.catch((error) =>
      console.error(`The build of ${target.scope.key} left no log: ${errorText(error)}`),
    );
    return { ok: true, started: true as const };
  }

  async run(target: Target, base_env?: NodeJS.ProcessEnv) {
    requireAgreement(target);
    const start = await this.runner.start(target.scope, { base_env });
    let facts = await this.facts(target);
    const isAwaited = start.ok && target.spec.mode === 'oneshot';
    const deadline = performance.now() + ONESHOT_WAIT_MS;
    while (isAwaited && facts.run_state === 'running' && performance.now() < deadline) {
      await wait(LOOK_AGAIN_MS);
      facts = await this.facts(target);
    }
    return {
      ok: start.ok && facts.run_state !== 'failed',
      error: start.ok ? (facts.run_error ?? undefined) : start.error,
      pid: facts.pid,
    };
  }

  stop({ scope }: Target) {
    return this.runner.stop(scope);
  }
}

/** The runner has a rule of its own about what is a board's. It would send people back to where they come from. */
function requireAgreement({ scope }: Target): void {
  if (mayRunHere(scope)) return;
  refuse(
    uiText(
      "Target '{id}' is described both for this computer and for the board. Make its project_type, target_profile, abi and target_bin_path in ipc-deploy.json agree.",
      { id: scope.targetId },
    ),
  );
}

function buildFacts(receipt: HostTaskReceipt): TargetBuildFacts {
  const { ok, finished_at, duration_ms, exit_code } = receipt;
  return {
    build_state: ok ? 'succeeded' : 'failed',
    last_build_at: finished_at,
    build_duration_ms: duration_ms,
    build_exit_code: exit_code,
    build_error: ok ? null : reasonIn(receipt),
  };
}

function runFacts(state: HostRunnerState): TargetRunFacts {
  const { status, pid, started_at, stopped_at } = state;
  return {
    run_state: status === 'error' ? 'failed' : status,
    pid,
    started_at,
    stopped_at,
    run_exit_code: state.exit_code,
    run_signal: state.signal,
    run_error: status === 'error' ? state.log_tail || 'Target process failed.' : null,
  };
}
