/*
 * Turns a target, however incomplete, into the record that goes into the deploy manifest.
 * Normalizing first fills the gaps from the write context, then a fixed choice of members is
 * copied in reading order. Others, such as health_check, are dropped here.
 */
import { _is_desktop_target } from '../rules/projectTypes';
import { normalizeProjectTargetSpec } from './normalizeTarget';
import type { TargetEntry, TargetRecord } from './targetRecord';

/** What holds for the targets that are written now, where they say nothing themselves. */
export interface WriteContext {
  project_type: string;
  target_profile: string;
  lang: string;
  abi: string;
  mode: string;
  /**
   * When empty, the start command is inferred without looking at any folder's files.
   */
  project_dir: string;
}

const BOARD_SAFE_STATE = '/usr/local/bin/ipc-board-agent actuate --safe-state';

/** A target as the deploy manifest holds it. */
export function serializeTargetEntry(target: TargetRecord, context: WriteContext): TargetEntry {
  const spec = normalizeProjectTargetSpec(target, context);
  const { id, name, cwd, project_type, target_profile, lang, abi, mode } = spec;
  const { build_cmd, run_cmd, host_artifact, target_bin_path, args, configs, safe_state_cmd, dev_cmd } = spec;
  // Decides only the default: a safe_state_cmd that is a string stays, even an empty one.
  const desktop = _is_desktop_target(target_profile, '', abi, lang, project_type);
  return {
    id,
    name,
    cwd,
    project_type,
    target_profile,
    lang,
    abi,
    mode,
    build_cmd,
    run_cmd,
    host_artifact,
    target_bin_path,
    args: Array.isArray(args) ? args : [],
    configs: Array.isArray(configs) ? configs : [],
    safe_state_cmd: typeof safe_state_cmd === 'string' ? safe_state_cmd : desktop ? '' : BOARD_SAFE_STATE,
    ...(typeof dev_cmd === 'string' && dev_cmd.trim() !== '' && { dev_cmd }),
  };
}
