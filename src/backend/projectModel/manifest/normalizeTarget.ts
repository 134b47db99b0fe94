import { basename, join } from 'node:path';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { _normalize_exec_mode } from '../rules/execModes';
import { _infer_project_type, _is_desktop_target } from '../rules/projectTypes';
import { normalizeStackId } from '../rules/stacks';
import { inferDefaultRunCmd } from './defaultRunCommand';
import { LOCAL_DESKTOP, programPath } from './installPaths';
import { normalizeTargetCwd } from './targetCwd';
import { isValidTargetId, targetSlug } from './targetIds';
import { type TargetRecord, textOf } from './targetRecord';

/** What holds for a target that does not say it itself. */
export interface TargetDefaults {
  lang?: string;
  target_profile?: string;
  abi?: string;
  project_type?: string;
  mode?: string;
  /** The project's folder, whose files tell how a program is started. */
  project_dir?: string;
  /** Keep any id that is there, also one that breaks the rule for ids. */
  preserve_id?: boolean;
}

/** Completes and corrects a target. Members that Pelm does not know stay as they are. */
export function normalizeProjectTargetSpec(
  raw: TargetRecord,
  defaults: TargetDefaults = {},
): ProjectTargetSpec {
  const { desktop, ...place } = placeOf(raw, defaults);
  const cwd = normalizeTargetCwd(raw.cwd);
  const id = idOf(raw, cwd, defaults.preserve_id);
  const target = {
    id,
    name: textOf(raw.name) || id,
    cwd,
    ...place,
    build_cmd: String(raw.build_cmd ?? ''),
    host_artifact: String(raw.host_artifact ?? ''),
    target_bin_path: textOf(raw.target_bin_path) || (desktop ? LOCAL_DESKTOP : programPath(id)),
  };
  const run_cmd = String(raw.run_cmd ?? inferDefaultRunCmd(target, runFolder(cwd, defaults.project_dir)));
  const lists = Object.fromEntries(
    Object.entries({ args: raw.args, configs: raw.configs }).flatMap(([name, list]) =>
      Array.isArray(list) ? [[name, [...list]]] : [],
    ),
  );
  return { ...raw, ...target, run_cmd, ...lists };
}

/** Where and as what the target runs. */
function placeOf(raw: TargetRecord, defaults: TargetDefaults) {
  const given = (name: 'abi' | 'project_type' | 'mode') => textOf(raw[name]) || defaults[name] || '';
  const lang = normalizeStackId(textOf(raw.lang) || defaults.lang || 'rust');
  const profile =
    textOf(raw.target_profile) ||
    (raw.target_bin_path === LOCAL_DESKTOP && DESKTOP_PROFILE_ID) ||
    defaults.target_profile ||
    REFERENCE_BOARD_PROFILE;
  const desktop = _is_desktop_target(profile, '', given('abi'), lang, given('project_type'));
  const target_profile = desktop ? DESKTOP_PROFILE_ID : profile;
  const abi = given('abi') || defaultAbi(desktop, lang);
  const project_type = _infer_project_type(given('project_type'), target_profile, '', abi, lang);
  const mode = _normalize_exec_mode(given('mode'), desktop, lang, project_type);
  return { desktop, project_type, target_profile, lang, abi, mode };
}

/** The ABI of a target that names none. */
export function defaultAbi(desktop: boolean, lang: string): string {
  if (desktop) return 'host-native';
  return lang === 'kernel-module' ? 'gnu.2.30' : 'musl';
}

function idOf(raw: TargetRecord, cwd: string, preserve = false): string {
  const id = String(raw.id ?? '').trim();
  if (id !== '' && (preserve || isValidTargetId(id))) return id;
  return targetSlug(id || textOf(raw.name) || (cwd === '.' ? 'app' : basename(cwd)));
}

function runFolder(cwd: string, projectFolder: string | undefined): string | undefined {
  return projectFolder ? join(projectFolder, cwd) : undefined;
}
