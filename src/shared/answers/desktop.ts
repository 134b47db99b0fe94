import type { Scenario } from '../inspectorMessages';
import type { UiText } from '../language/authoredText';
import type { BackendFailure } from '../projects/records';
import type { JsonObject } from '../settings/records';

/** What the routes for deploying, diagnosing and looking into a project's programs answer. */
export interface DesktopAnswers {
  'POST /api/apps/deploy': DeployAnswer;
  'POST /api/apps/diagnose': DiagnosisAnswer;
  'GET /api/apps/desktop-inspector/state': InspectorState;
  'POST /api/apps/desktop-inspector/launch': InspectorState;
  'POST /api/apps/desktop-inspector/stop': InspectorState;
  'POST /api/apps/desktop-inspector/command': InspectorState;
  'POST /api/apps/desktop-inspector/screenshot': { data_b64: string };
  'POST /api/apps/debug-context': DebugContextAnswer | BackendFailure;
  'POST /api/host/debug-context': DebugContextAnswer | BackendFailure;
  'GET /api/apps/gui-preview-meta': GuiPreviewMetadata | { ok: false; error: string };
}

/** What a window shows by its address. */
export type ShownPath = '/api/apps/gui-preview' | '/api/apps/desktop-inspector/screenshot';

/** A deploy from either side, also one that was refused before any work. One view shows both. */
export interface DeployAnswer extends Partial<DeployResult<DeployReceipt>> {
  ok: boolean;
  error?: UiText;
  /** The project's stack has not been named yet. */
  configuration_required?: boolean;
  is_desktop?: true;
}

export interface DeployResult<Receipt> {
  /** Every application has passed. */
  ok: boolean;
  ssh_target: string;
  application_count: number;
  results: Receipt[];
}

/** What became of one application. It holds as much of a verdict as the deploy has come to. */
export interface DeployReceipt<Stage extends string = string> extends Partial<DeployVerdict> {
  id: string;
  ok: boolean;
  stage?: Stage;
  error?: string;
  /** Settings of the project that are not in force on the board, and why. */
  notes?: string[];
}

export interface DeployVerdict {
  lang: string;
  mode: string;
  rolled_back: boolean;
  target_bin_path: string;
  host_sha256: string;
  target_sha256: string;
  sha256_matched: boolean;
  size_bytes: number;
  build_ms: number;
  deploy_ms: number;
  exit_code: number;
  oracle_detail: string;
  stdout: string;
  stderr: string;
}

/** A diagnosis from either side, also one that did not get to run the program. */
export interface DiagnosisAnswer extends Partial<CrashReport> {
  /** A crash is a successful diagnosis. */
  ok: boolean;
  error?: UiText;
  configuration_required?: boolean;
  ssh_target?: string;
  target_bin_path?: string;
  /** Those that the board's program has run with. */
  args?: readonly string[];
  is_desktop?: true;
  exit_code?: number;
  stage?: 'build';
  debug_context?: JsonObject | null;
}

export interface CrashReport {
  crashed: boolean;
  signal: string | null;
  signal_reason: string | null;
  stack_frames: string[];
  gdb_output: string;
  strace_tail: string;
  dmesg_tail: string;
}

/** The record of a target's last failure, after a window has added what it knows. */
export interface DebugContextAnswer {
  ok: true;
  has_captured_error: boolean;
  /** The file, relative to the project. */
  rel_path: string;
  context: JsonObject | null;
}

/** How a target's interface can be shown. */
export interface GuiPreviewMetadata {
  ok: true;
  project_dir: string;
  project_name: string;
  lang: string;
  mode: 'live_desktop' | 'project_html' | 'simulated_fixture';
  entry_rel_path: string | null;
  asset_token: string | null;
  mapped_source_file: string;
  /** A page that was passed over because it has to be built first. */
  unbuilt_ts_entry: string | null;
  scenarios: Scenario[];
}

/** The live inspector for one target. A refused launch also has the members of its blocker. */
export interface InspectorState extends Partial<LaunchBlocker> {
  ok: boolean;
  status: 'starting' | 'attached' | 'stopped' | 'error';
  running: boolean;
  error: string;
  exit_code: number | null;
  project_dir: string;
  target_id: string | null;
  cwd?: string;
  command: string;
  command_source: string;
  pid: number | null;
  target: { id: string; title: string; url: string } | null;
  target_count: number;
  inspect: boolean;
  /** A `UiSelection` as the program's page has told it. */
  selection: JsonObject | null;
  /** Grows with every change of the selection; begins at 0 with each session. */
  selection_seq: number;
  ui_error: string;
  log_rel_path: string;
  uptime_seconds: number;
  log_tail?: string;
  launch_blocker?: LaunchBlocker;
}

export interface LaunchBlocker {
  code: 'not_electron' | 'needs_install' | 'no_dev_cmd';
  error: string;
  install_cmd?: string;
}
