import type { UiText } from '../../../shared/language/authoredText';
import type { RoadFacts } from './road';

/** What the board link says about one application, as far as a target's state follows from it. */
export interface AppReport {
  error?: UiText;
  stage?: string;
  run_state?: string;
  transport_state?: string;
  pid?: number | null;
  exit_code?: number;
  rolled_back?: boolean;
  oracle_detail?: string;
  stdout?: string;
  stderr?: string;
}

export function afterDeploy(report: AppReport, mode: string, now: string): Partial<RoadFacts> {
  const built = {
    build_state: 'succeeded',
    last_build_at: now,
    build_exit_code: 0,
    build_error: null,
  } as const;
  // What is no program was not sent.
  if (report.stage === 'verified') return { ...built, run_state: 'stopped' };
  return {
    ...built,
    run_state: mode === 'service' ? 'running' : 'exited',
    pid: report.pid ?? null,
    started_at: now,
    stopped_at: null,
    run_exit_code: report.exit_code ?? 0,
    transport_state: 'connected',
    board_sync_state: 'VERIFIED',
  };
}

/** A deploy that ends at one of these has not touched what runs on the board. */
const BEFORE_THE_SWAP = ['validate', 'target_cwd', 'build', 'artifact_check', 'staging_sha256'];

/** The version before may run again after a rollback; without the link nobody knows what runs. */
export function afterFailedDeploy(report: AppReport, error: string, wasRunning: boolean): Partial<RoadFacts> {
  const { run_state, transport_state, pid, exit_code, stage = '' } = report;
  // A deploy that has not found the board names no stage, and has heard nothing.
  const isUntouched = stage ? BEFORE_THE_SWAP.includes(stage) : transport_state === undefined;
  const runs = run_state === 'running' || (wasRunning && isUntouched);
  return {
    run_state: runs ? 'running' : transport_state === 'unknown' ? 'starting' : 'failed',
    transport_state: transport_state === 'connected' ? 'connected' : 'unknown',
    board_sync_state: 'UNKNOWN',
    run_exit_code: exit_code ?? null,
    run_error: error,
    ...(pid !== undefined && { pid }),
    ...(stage === 'build' && { build_state: 'failed', build_error: error }),
  };
}

export function afterStop(report: AppReport & { ok: boolean }, now: string): Partial<RoadFacts> {
  const { ok, pid, error } = report;
  const transport_state = report.transport_state ?? (ok ? 'connected' : 'unknown');
  const seen = transport_state === 'connected' ? report.run_state : undefined;
  if (ok || seen === 'stopped') {
    return { transport_state, run_state: 'stopped', pid: null, stopped_at: now, run_error: null };
  }
  const unverified = { transport_state, run_error: String(error || 'Board stop could not be verified.') };
  return seen === 'running'
    ? { ...unverified, run_state: 'running', ...(typeof pid === 'number' && { pid }) }
    : { ...unverified, board_sync_state: 'UNKNOWN' };
}
