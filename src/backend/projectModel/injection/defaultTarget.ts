/*
 * Makes up the one target of a project for which none was found. A build that belongs to the
 * stack's configuration goes first; otherwise the desktop or the board has its own way, through a
 * scripted build or a native one. Only on the board is the id then checked against those of other
 * projects. Name, language, ABI and mode are put on last, so they hold whichever way was taken.
 */
import { basename } from 'node:path';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import { hostSystem } from '../hostSystem';
import { LOCAL_DESKTOP, programPath, renameTarget, servicePath } from '../manifest/installPaths';
import { targetSlug } from '../manifest/targetIds';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import { crossTarget, GO_ON_BOARD, programSuffix } from '../rules/crossTargets';
import { isOnlyVerified } from '../rules/stacks';
import { buildSpec } from '../stacks/buildSpec';
import { nativeBuild, zigOnBoard } from '../starters/nativeBuild';
import { scriptedBuild } from '../starters/scriptedBuilds';
import type { HarnessProject } from './harnessProject';

type Facts = Pick<HarnessProject, 'folder' | 'lang' | 'stack_config' | 'desktop' | 'isExisting' | 'takenIds'>;

/** The target of a project in which none has been found: how the first sources of its stack are built. */
export function defaultTarget(project: Facts, abi: string, mode: string): TargetRecord {
  const { lang, desktop } = project;
  const usual =
    starterFolderBuild(project) ?? (desktop ? desktopBuild(project, abi) : boardBuild(project, abi, mode));
  const build = desktop ? usual : withFreeId(usual, project);
  // The suffix follows the ABI and not this computer: an ABI that starts with `windows-` makes
  // `desktop-app` into `desktop-app.exe` on any system.
  const name = String(build.id) + (abi.startsWith('windows-') ? '.exe' : '');
  return { ...build, name, lang, abi, mode };
}

/** On a board the programs of all projects stand side by side. */
function withFreeId(target: TargetRecord, { folder, lang, takenIds }: Facts): TargetRecord {
  const [id, path] = [textOf(target.id), textOf(target.target_bin_path)];
  // Without a list of taken ids, or with an id that is free, the target stays as it is.
  if (!takenIds?.includes(id) || isOnlyVerified(lang, textOf(target.host_artifact))) return target;
  const named = { id, name: id, target_bin_path: path };
  // The new id is derived from the project's folder. Only the id and the path on the board are
  // taken over; build command and artifact keep the old name, so they still fit each other.
  const { id: free, target_bin_path } = renameTarget(named, targetSlug(basename(folder)));
  return { ...target, id: free, target_bin_path };
}

/** For stacks whose sources come from the starter folders, or that nobody can know yet. */
function starterFolderBuild({ lang, stack_config, desktop }: Facts): TargetRecord | undefined {
  const spec = buildSpec(stack_config, lang);
  // Undefined sends the caller on to the desktop or board build.
  if (!spec) return undefined;
  const id = lang === 'ts-node-cli' ? 'summary' : 'device-console';
  const [build_cmd, host_artifact] = spec;
  return { id, build_cmd, host_artifact, target_bin_path: desktop ? LOCAL_DESKTOP : programPath(id) };
}

function desktopBuild({ lang, isExisting }: Facts, abi: string): TargetRecord {
  // A language with a scripted build never reaches the native one below.
  const scripted = scriptedBuild(lang);
  if (scripted) {
    const { id, build_cmd, host_artifact, run_cmd } = scripted;
    // What an existing project is started with follows from its own files.
    return { id, build_cmd, host_artifact, ...(!isExisting && { run_cmd }), target_bin_path: LOCAL_DESKTOP };
  }
  // Languages without an entry share one id, which also goes into the native build.
  const id = DESKTOP_PROGRAMS.get(lang) ?? 'desktop-app';
  const platform = { ...crossTarget(abi), cFlags: '-g -O2', suffix: programSuffix(abi, hostSystem) };
  return { id, ...nativeBuild(lang, id, platform), target_bin_path: LOCAL_DESKTOP };
}

const DESKTOP_PROGRAMS = new Map([
  ['rust-tauri', 'desktop-tauri-app'],
  ['rust-egui', 'desktop-egui-app'],
]);

function boardBuild({ folder, lang, isExisting }: Facts, abi: string, mode: string): TargetRecord {
  const scripted = scriptedBuild(lang);
  // A scripted build without a path on the board is passed over, and the native build takes its
  // place.
  if (scripted?.boardPath) {
    const { id, build_cmd, host_artifact, boardPath } = scripted;
    return { id, build_cmd, host_artifact, target_bin_path: boardPath };
  }
  // An existing project is named after its folder, a new one gets the fixed starter id. Command,
  // artifact and install path are all made from this id.
  const id = isExisting ? targetSlug(basename(folder)) : 'am64x-app';
  const { target, staticFlag } = zigOnBoard(abi);
  const build = nativeBuild(lang, id, {
    zigTarget: target,
    cFlags: `-O2 -s${staticFlag}`,
    rustTarget: RUST_TARGET,
    goEnvironment: GO_ON_BOARD,
  });
  // The run mode decides the place: a service is installed under another path than a program that
  // is merely started.
  return { id, ...build, target_bin_path: mode === 'service' ? servicePath(id) : programPath(id) };
}
