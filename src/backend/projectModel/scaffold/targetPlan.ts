/*
 * Turns a loose request for a target into a full manifest entry, in two steps. planTarget settles
 * identity, platform and run mode from the request alone; completeTarget adds commands and paths,
 * with the request's own values before the usual ones. The starter files are written between the
 * two from the same plan, so sources and commands agree on names. The build defaults come from one
 * of three sources, depending on the stack.
 */
import { basename } from 'node:path';
import { trimmed } from '../../../shared/jsonValues';
import { DESKTOP_PROFILE_ID } from '../../../shared/projects/defaults';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { hostSystem } from '../hostSystem';
import { LOCAL_DESKTOP, programPath, servicePath } from '../manifest/installPaths';
import { defaultAbi, normalizeProjectTargetSpec } from '../manifest/normalizeTarget';
import { normalizeTargetCwd } from '../manifest/targetCwd';
import { isValidTargetId, targetSlug } from '../manifest/targetIds';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import { GO_ON_BOARD, programSuffix } from '../rules/crossTargets';
import { _normalize_exec_mode } from '../rules/execModes';
import { _infer_project_type, _is_desktop_target } from '../rules/projectTypes';
import { normalizeStackId } from '../rules/stacks';
import { buildSpec } from '../stacks/buildSpec';
import { nativeBuild, zigOnBoard } from '../starters/nativeBuild';
import { scriptedBuild } from '../starters/scriptedBuilds';

/** A target that is to be added to a project: what was asked for, and the usual where nothing was. */
export interface TargetPlan {
  id: string;
  /** The id as Cargo and Go take it for the name of a package. */
  packageName: string;
  /**
   * Relative to the project, with '.' for its root.
   */
  cwd: string;
  lang: string;
  /**
   * Decides between local and board defaults for the profile, the ABI, the compiler settings and
   * the install path.
   */
  desktop: boolean;
  target_profile: string;
  abi: string;
  project_type: string;
  mode: string;
}

export function planTarget(request: JsonObject): TargetPlan {
  // The order matters from here on: the stack and profile decide whether it is a desktop target,
  // that decides the ABI, and all of them decide the project type and then the mode. An empty
  // request gives go-api, thus 'backend-service' and 'service'.
  const cwd = normalizeTargetCwd(request.cwd);
  const lang = normalizeStackId(textOf(request.lang) || 'go-api');
  const wantedProfile = textOf(request.target_profile) || DESKTOP_PROFILE_ID;
  const [wantedAbi, wantedType] = [textOf(request.abi), textOf(request.project_type)];
  const desktop = _is_desktop_target(wantedProfile, '', wantedAbi, lang, wantedType);
  // Any profile that counts as desktop is replaced by the one standard id, so 'desktop.lab' does
  // not reach the manifest.
  const target_profile = desktop ? DESKTOP_PROFILE_ID : wantedProfile;
  const abi = wantedAbi || defaultAbi(desktop, lang);
  const project_type = _infer_project_type(wantedType, target_profile, '', abi, lang);
  const id = idFor(request, cwd, lang);
  return {
    id,
    packageName: targetSlug(id),
    cwd,
    lang,
    desktop,
    target_profile,
    abi,
    project_type,
    mode: _normalize_exec_mode(textOf(request.mode), desktop, lang, project_type),
  };
}

function idFor(request: JsonObject, cwd: string, lang: string): string {
  const wanted = textOf(request.id).trim();
  // A valid id is kept letter by letter, with its dots and capitals; only other text is turned
  // into a slug.
  if (isValidTargetId(wanted)) return wanted;
  // The first that is not empty counts: the id, the name, then the folder. 'services/api' gives
  // 'api', and the root with go-api gives 'go-api-app'.
  return targetSlug(wanted || textOf(request.name) || (cwd === '.' ? `${lang}-app` : basename(cwd)));
}

/** The target as the project's manifest will hold it. Its folder tells how it is started, once its files are there. */
export function completeTarget(folder: string, request: JsonObject, plan: TargetPlan): ProjectTargetSpec {
  const { id, cwd, lang, desktop, target_profile, abi, project_type, mode } = plan;
  // This switch only steers the scaffolding and stays out of the manifest. The other wishes are
  // carried along, but the settled members after them win.
  const { scaffold_files: _, ...wishes } = request;
  const usual = usualBuild(plan);
  // Only used for a board, and only when the request names no path.
  const boardPath = mode === 'service' ? servicePath(id) : programPath(id);
  return normalizeProjectTargetSpec(
    {
      ...wishes,
      id,
      name: textOf(request.name) || id,
      cwd,
      project_type,
      target_profile,
      lang,
      abi,
      mode,
      build_cmd: trimmed(request.build_cmd) || usual.build_cmd || '',
      run_cmd: trimmed(request.run_cmd) || usual.run_cmd,
      host_artifact: trimmed(request.host_artifact) || usual.host_artifact || '',
      target_bin_path: trimmed(request.target_bin_path) || (desktop ? LOCAL_DESKTOP : boardPath),
    },
    { project_dir: folder },
  );
}

function usualBuild(plan: TargetPlan): TargetRecord {
  const { id, packageName, lang, desktop, abi } = plan;
  if (lang === 'ts-node-cli') {
    const [build_cmd, host_artifact] = buildSpec({}, lang) ?? [];
    // The run command starts the very file that the build makes, as in 'node target/summary.js'.
    return { build_cmd, host_artifact, run_cmd: `node ${host_artifact}` };
  }
  const scripted = scriptedBuild(lang);
  if (scripted) {
    const { build_cmd, host_artifact, run_cmd } = scripted;
    return { build_cmd: lang === 'ts-react-electron' ? 'npm run build' : build_cmd, host_artifact, run_cmd };
  }
  // Cargo names the program after the package, so the id 'api.v2' builds 'api-v2'. For the other
  // stacks the output is named by the id itself.
  const program = lang.startsWith('rust') ? packageName : id;
  // For the desktop no cross target is given; only the ending of the program follows from the ABI.
  const platform = desktop ? { cFlags: '-O2', suffix: programSuffix(abi, hostSystem) } : boardPlatform(abi);
  // A stack without a native build gives an empty record, which leaves the build command and
  // artifact empty unless the request has them.
  return nativeBuild(lang, program, platform) ?? {};
}

function boardPlatform(abi: string) {
  const { target, staticFlag } = zigOnBoard(abi);
  // Every ABI other than 'gnu.2.30' falls back to musl, so the Rust target always has a valid
  // name.
  const library = abi === 'gnu.2.30' ? 'gnu' : 'musl';
  return {
    zigTarget: target,
    cFlags: `-O2${staticFlag}`,
    rustTarget: `aarch64-unknown-linux-${library}`,
    goEnvironment: GO_ON_BOARD,
  };
}
