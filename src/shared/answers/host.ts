import type { BackendFailure, ProjectTargetSpec } from '../projects/records';
import type { JsonObject } from '../settings/records';
import type { DeployReceipt } from './desktop';

/** What the routes for programs on this computer, and for the targets of a project wherever they run, answer. */
export interface HostAnswers {
  'GET /api/host/state': HostRunnerState | BackendFailure;
  'POST /api/host/start': HostRunnerState | BackendFailure;
  'POST /api/host/stop': HostRunnerState | BackendFailure;
  'POST /api/host/restart': HostRunnerState | BackendFailure;
  'POST /api/host/task': HostTaskAnswer | BackendFailure;
  'GET /api/host/logs': HostRunnerLogs | BackendFailure;
  'POST /api/host/diagnose': HostRunnerDiagnosis | BackendFailure;
  'POST /api/host/clear-logs': HostClearLogsResult | BackendFailure;
  'GET /api/targets/status': TargetsStatus | BackendFailure;
  'GET /api/targets/logs': TargetLogs | BackendFailure;
  'POST /api/targets/build': TargetBuildAnswer | BackendFailure;
  'POST /api/targets/run': TargetRunAnswer | BackendFailure;
  'POST /api/targets/stop': TargetStopAnswer | BackendFailure;
}

/** The longest that a check, a build or a test may take. */
export const LONGEST_TASK_MS = 300_000;

/** Which target an answer is about. */
export interface HostPlace {
  project_dir: string;
  target_id: string | null;
  cwd: string;
}

/** Lines for a shell; empty where none was found. */
export interface HostCommands {
  run: string;
  typecheck: string;
  test: string;
  build: string;
  /** The run command only starts or serves what the last build has left, where `cargo run` would build first. */
  run_needs_build: boolean;
  lang: string;
  /** What people may have to run first. Pelm never runs it by itself. */
  install_hint: string;
}

export type HostRunStatus = 'running' | 'stopped' | 'exited' | 'error';

/** The current or last run of a target's program. */
export interface HostRun {
  running: boolean;
  status: HostRunStatus;
  pid: number | null;
  command: string;
  started_at: string | null;
  stopped_at: string | null;
  uptime_seconds: number;
  /** Minus its number for a signal. */
  exit_code: number | null;
  signal: string | null;
}

export interface HostRunnerState extends HostPlace, HostRun {
  ok: true;
  detected_url: string | null;
  commands: HostCommands;
  log_rel_path: string;
  log_tail: string;
  active_task: { kind: HostTaskKind; command: string; started_at: string } | null;
  last_task: HostTaskReceipt | null;
}

export type HostTaskKind = 'typecheck' | 'build' | 'test';

export interface HostTaskReceipt {
  kind: HostTaskKind;
  command: string;
  ok: boolean;
  running: false;
  /** 124 after the time limit, 127 when it could not start, 1 when a signal ended it. */
  exit_code: number;
  duration_ms: number;
  started_at: string;
  finished_at: string;
  stdout: string;
  stderr: string;
}

/** The receipt alone when there was nothing to run. */
export interface HostTaskAnswer extends HostTaskReceipt, Partial<HostPlace> {
  error?: string;
}

export interface HostRunnerLogs extends HostPlace {
  ok: true;
  runner: Omit<HostRun, 'started_at' | 'stopped_at'> & { detected_url: string | null };
  log_rel_path: string;
  log_tail: string;
  last_task: HostTaskReceipt | null;
  has_captured_error: boolean;
  debug_context: JsonObject | null;
}

export interface HostRunnerDiagnosis extends HostRunnerLogs {
  check_ran: boolean;
  check_ok: boolean;
  check: HostTaskAnswer | BackendFailure | null;
}

export interface HostClearLogsResult extends HostPlace {
  ok: true;
  cleaned: { ok: true; project_dir: string; reason: string; removed_files: string[] } | BackendFailure;
}

export interface TargetBuildFacts {
  build_state: 'idle' | 'building' | 'succeeded' | 'failed';
  last_build_at: string | null;
  build_duration_ms: number | null;
  build_exit_code: number | null;
  build_error: string | null;
}

export interface TargetArtifactFacts {
  artifact_ready: boolean;
  /** Null also for a very large file. */
  artifact_sha256: string | null;
  artifact_size_bytes: number | null;
}

export interface TargetRunFacts {
  run_state: 'stopped' | 'starting' | 'running' | 'exited' | 'failed';
  pid: number | null;
  started_at: string | null;
  stopped_at: string | null;
  run_exit_code: number | null;
  run_signal: string | null;
  run_error: string | null;
}

export interface TargetLinkFacts {
  board_sync_state: 'VERIFIED' | 'UNKNOWN' | null;
  /** Only for a target on the board. */
  transport_state?: string;
}

/** How a target stands. Of one on the board it is what the last build, run or stop has told. */
export interface TargetRuntime
  extends TargetBuildFacts,
    TargetArtifactFacts,
    TargetRunFacts,
    TargetLinkFacts {
  target_id: string;
  is_desktop: boolean;
  log_dir: string;
  build_log_tail: string;
  run_log_tail: string;
}

export interface TargetsStatus {
  ok: true;
  project_id: string;
  project_dir: string;
  targets: (ProjectTargetSpec & { runtime: TargetRuntime })[];
}

export interface TargetLogs {
  ok: true;
  project_id: string;
  target_id: string;
  runtime: TargetRuntime;
  build_log: string;
  run_log: string;
}

/** `Text` is what the backend holds a message as, until it leaves. */
export interface TargetAnswer<Text = string> {
  ok: boolean;
  error?: Text;
  target_id: string;
  runtime: TargetRuntime;
}

/** With the task's receipt for a target of this computer. */
export interface TargetBuildAnswer<Text = string>
  extends TargetAnswer<Text>,
    Partial<Omit<HostTaskReceipt, 'ok'>> {
  /** It goes on in the background. */
  started?: true;
  already_building?: true;
  stage?: string;
}

export interface TargetRunAnswer<Text = string> extends TargetAnswer<Text> {
  pid?: number | null;
  /** Of a target on the board. */
  deploy_result?: { ok: boolean; deployed_applications?: DeployReceipt[] };
}

/** With the runner's state for a target of this computer. */
export interface TargetStopAnswer<Text = string>
  extends TargetAnswer<Text>,
    Partial<Omit<HostRunnerState, 'ok' | 'target_id'>> {
  board_control?: object;
}
