/*
 * Settles the ABI, run mode and targets of a project and writes them into its deploy manifest. The
 * ABI and mode come first, because a default target is built from them when the inspection found
 * none. The user's wishes are then laid over these computed targets, while targets given outright
 * are passed on separately. The CMake toolchain is written before the manifest, and both outcomes
 * go into the shared report.
 */
import { basename } from 'node:path';
import { defaultAbi } from '../manifest/normalizeTarget';
import { MANIFEST_FILE } from '../manifest/readManifest';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import { writeDeployManifest } from '../manifest/writeManifest';
import { _normalize_exec_mode } from '../rules/execModes';
import { DESKTOP_ABIS } from '../rules/projectTypes';
import { writeCMakeToolchain } from './cmakeToolchain';
import { defaultTarget } from './defaultTarget';
import type { HarnessProject } from './harnessProject';
import type { InjectOptions } from './options';
import type { InjectionReport } from './report';

/**
 * The ABI and mode hold for the run as a whole; a single target may carry others.
 */
export interface BuildTargets {
  abi: string;
  mode: string;
  targets: readonly TargetRecord[];
}

/** Declares how the project is built and run, with what the builds need. */
export async function writeBuildTargets(
  project: HarnessProject,
  options: InjectOptions,
  report: InjectionReport,
): Promise<BuildTargets> {
  const { folder, lang, project_type, target_profile, inspection } = project;
  const abi = decideAbi(project, options);
  // The user's choice goes before the inspection's, and an empty text stands for no wish. The
  // result is still fitted to the project's kind and language below.
  const wantedMode = options.exec_mode || inspection?.recommended_exec_mode || '';
  const mode = _normalize_exec_mode(wantedMode, project.desktop, lang, project_type);
  const found = inspection?.discovered_targets ?? [];
  // What an inspection recommends, its programs have already, as far as it fits each of them.
  const isWishForAll = options.exec_mode === mode && mode !== inspection?.recommended_exec_mode;
  // The mode is laid over all targets only if the user's wish came through unchanged and differs
  // from the recommendation. Asking for `service` where `oneshot` was recommended changes every
  // target; asking for the recommended mode leaves each found target its own.
  const computed = withWishes(
    found.length > 0 ? found : [defaultTarget(project, abi, mode)],
    isWishForAll ? mode : undefined,
    options,
  );
  const explicit = options.targets ?? [];

  // The toolchain sees the given and computed targets as well as those the project already had.
  await writeCMakeToolchain(project, abi, [...explicit, ...computed, ...project.targets], report);
  const [action, targets] = await writeDeployManifest(folder, {
    targets: explicit,
    computed,
    context: { project_type, target_profile, lang, abi, mode, project_dir: folder },
    regenerate_deploy_json: project.regenerates,
    preserve_sources: project.preservesSources,
    is_existing: project.isExisting,
    custom_build_cmd: options.custom_build_cmd,
    custom_host_artifact: options.custom_host_artifact,
    custom_target_bin_path: options.custom_target_bin_path,
  });
  // The targets returned are those that the manifest writer answers with, not the computed list.
  report.add(MANIFEST_FILE, action);
  return { abi, mode, targets };
}

/**
 * The first filled value wins: wish, recommendation, usual ABI. On a desktop even a wish gives way
 * to `host-native` when it is not among the desktop ABIs.
 */
function decideAbi({ desktop, lang, inspection }: HarnessProject, options: InjectOptions): string {
  const usual = defaultAbi(desktop, lang);
  const abi = options.abi || inspection?.recommended_abi || usual;
  return desktop && !DESKTOP_ABIS.has(abi) ? 'host-native' : abi;
}

/** What the user asked for: for the first target its commands and paths, for all of them the run mode. */
function withWishes(
  targets: readonly TargetRecord[],
  mode: string | undefined,
  options: InjectOptions,
): TargetRecord[] {
  // After trimming, a value of blanks is empty and, like an absent one, overwrites nothing below.
  const [build_cmd, host_artifact, target_bin_path] = [
    options.custom_build_cmd,
    options.custom_host_artifact,
    options.custom_target_bin_path,
  ].map((value) => textOf(value).trim());
  // Each target is copied, so the inspection's records stay unchanged. A new artifact also renames
  // the first target: `build/app` gives the name `app`. If the path has no last part, the old name
  // stays.
  return targets.map((target, index) => ({
    ...target,
    ...(index === 0 && {
      ...(build_cmd && { build_cmd }),
      ...(host_artifact && { host_artifact, name: basename(host_artifact) || textOf(target.name) }),
      ...(target_bin_path && { target_bin_path }),
    }),
    ...(mode && { mode }),
  }));
}
