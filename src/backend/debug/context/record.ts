/*
 * Makes the full record of a failure from the few facts that a caller has. Each fact may be
 * missing: gaps are filled from the project folder or with plain defaults, so the record has the
 * same members whatever was told. Output and messages go through the cleaner, which takes out
 * escapes and secrets and keeps the end of long texts. The state of the sources is looked up here
 * as well, so that a later read can compare it. Nothing is stored at this point.
 */
import { basename } from 'node:path';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { formatIsoWithLocalOffset } from '../../localTime';
import { _slugify } from '../../projectModel/projectIds';
import { _strip_ansi_and_redact as clean } from '../cleanOutput';
import {
  _compute_project_source_mtime,
  _resolve_git_head_short,
  detectProjectLangLocal,
} from '../runtime/projectFacts';
import { _sanitize_ui_selection } from './uiSelection';

/**
 * In seconds, like captured_at_epoch. It is written into each record, and readers fall back on it
 * when a record has no usable value.
 */
export const DEBUG_TTL_SECONDS = 86_400;

/** The record of a failure as it lies in a file. Others write there too, so readers look at each member. */
export type DebugContext = JsonObject;

/** What one that saw a failure tells about it. */
export interface DebugFacts {
  target_id?: string;
  target_cwd?: string;
  project_id?: string;
  project_name?: string;
  project_type?: string;
  lang?: string;
  source?: string;
  stage?: string;
  command?: string;
  target_bin_path?: string;
  ssh_target?: string;
  /**
   * Zero is kept as zero; only a missing code becomes null.
   */
  exit_code?: number;
  /**
   * A signal makes the record crashed even when this is not set.
   */
  crashed?: boolean;
  signal?: string;
  signal_reason?: string;
  rolled_back?: boolean;
  error?: string;
  stdout?: string;
  stderr?: string;
  app_log_tail?: string;
  terminal_tail?: string;
  ui_error?: string;
  ui_selection?: JsonValue;
  /**
   * The first 30 are kept, unlike texts, which keep their end.
   */
  stack_frames?: JsonValue[];
  debugger_output?: string;
  strace_tail?: string;
  dmesg_tail?: string;
}

const SHORT = 4096;
const SYSTEM_LOG = 8192;

/** The record of a failure, for coding agents and panels, with the state of the sources that it came from. */
export async function describeFailure(
  root: string,
  facts: DebugFacts,
  screenshotPath: string | null,
): Promise<DebugContext> {
  // One moment serves both capture times, so that the readable one and the number agree.
  const now = new Date();
  const folderName = basename(root);
  return {
    schema_version: '1.0.0',
    target_id: facts.target_id || null,
    target_cwd: facts.target_cwd || '.',
    captured_at: formatIsoWithLocalOffset(now),
    captured_at_epoch: now.getTime() / 1000,
    ttl_seconds: DEBUG_TTL_SECONDS,
    project_dir: root,
    project_id: facts.project_id || _slugify(folderName),
    project_name: facts.project_name || folderName,
    project_type: facts.project_type || 'unknown',
    lang: facts.lang || (await detectProjectLangLocal(root)),
    git_head: await _resolve_git_head_short(root),
    source_mtime_at_capture: await _compute_project_source_mtime(root),
    stale_since_edit: false,
    source: facts.source || 'manual_collect',
    stage: facts.stage || 'unknown',
    // People also write secrets in front of a command.
    command: clean(facts.command),
    target_bin_path: facts.target_bin_path ?? '',
    ssh_target: facts.ssh_target ?? '',
    exit_code: facts.exit_code ?? null,
    crashed: Boolean(facts.crashed || facts.signal),
    signal: facts.signal ?? null,
    signal_reason: facts.signal_reason ? clean(facts.signal_reason) : null,
    rolled_back: facts.rolled_back ?? false,
    error: clean(facts.error, SHORT),
    stdout: clean(facts.stdout),
    stderr: clean(facts.stderr),
    app_log_tail: clean(facts.app_log_tail),
    terminal_tail: clean(facts.terminal_tail),
    ui_error: clean(facts.ui_error, SHORT),
    ui_selection: _sanitize_ui_selection(facts.ui_selection),
    stack_frames: facts.stack_frames?.slice(0, 30).map(cleanFrame) ?? [],
    debugger_output: clean(facts.debugger_output),
    strace_tail: clean(facts.strace_tail, SYSTEM_LOG),
    dmesg_tail: clean(facts.dmesg_tail, SYSTEM_LOG),
    screenshot_path: screenshotPath,
  };
}

/**
 * The wrapper takes the frame alone. Given to map directly, the cleaner would receive the index as
 * its limit and cut the frames to a few characters.
 */
const cleanFrame = (frame: JsonValue) => (typeof frame === 'string' ? clean(frame) : frame);
