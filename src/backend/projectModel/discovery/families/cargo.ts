/*
 * Proposes the targets of a Tauri or Cargo folder. The manifest is read once and handed on; from
 * it and the facts of the folder `kindOf` picks language, mode and host or board, and that choice
 * sets the platform for the build commands. A library gives one check, anything else one target
 * per program. Members of a workspace go back as claimed folders.
 */
import { RUST_TARGET } from '../../../../shared/projects/defaults';
import {
  type CargoProject,
  cargoLibrary,
  cargoPrograms,
  cargoWorkspaceMembers,
  readCargoProject,
} from '../../buildFiles/cargo';
import { cargoLibraryBuild, cargoProgramBuild, tauriBuild } from '../../buildFiles/cargoBuild';
import { targetSlug } from '../../manifest/targetIds';
import type { TargetRecord } from '../../manifest/targetRecord';
import { type Finds, type FolderFacts, ON_HOST, onBoard } from '../folderFacts';

const SERVER_CRATES = ['axum', 'actix-web', 'warp', 'rocket', 'tonic'];

export function findCargoTargets(facts: FolderFacts): Finds {
  // Tauri goes first and needs no `Cargo.toml` in this folder, since its configuration may lie in
  // `src-tauri`.
  if (facts.hasTauri) return { targets: [tauriProgram(facts)] };
  if (!facts.has('Cargo.toml')) return { targets: [] };
  const project = readCargoProject(facts.folder);
  return {
    targets: cargoTargets(project, facts),
    claimed: project.isWorkspace ? cargoWorkspaceMembers(facts.folder, project.text) : [],
  };
}

function tauriProgram({ folder, slug, system }: FolderFacts): TargetRecord {
  const suffix = system.programSuffix;
  const { program, build_cmd, host_artifact } = tauriBuild(folder, slug, { rustTarget: '', suffix, system });
  return {
    ...ON_HOST,
    id: targetSlug(program),
    name: program + suffix,
    project_type: 'desktop-app',
    lang: 'rust-tauri',
    mode: 'gui',
    build_cmd,
    host_artifact,
  };
}

function cargoTargets(project: CargoProject, facts: FolderFacts): TargetRecord[] {
  const { folder, slug, system } = facts;
  // `onHost` is split off so that it does not end up in the target record with the rest.
  const { onHost, ...kind } = kindOf(project, facts);
  const platform = onHost
    ? { rustTarget: '', suffix: system.programSuffix, system }
    : { rustTarget: RUST_TARGET, suffix: '', system };
  const settings = (name: string) => ({
    ...(onHost ? ON_HOST : onBoard(facts, name, kind.mode)),
    ...kind,
    id: targetSlug(name),
  });

  const library = cargoLibrary(folder, project);
  if (library) {
    const build = cargoLibraryBuild(library, project, platform);
    // `mode` follows the spread and so replaces the one from `kindOf`: a check runs once, also for
    // a server crate.
    return [{ ...settings(library), name: `${library} (lib check)`, mode: 'oneshot', ...build }];
  }
  const packageName = project.packageName ?? slug;
  const found = cargoPrograms(folder, project);
  // When no program is found, the package itself stands in, under the folder's slug if it has no
  // name. A manifest with neither a main file nor a package name gives no target.
  const names = found.length === 0 && (project.hasMain || project.packageName) ? [packageName] : found;
  return names.map((name) => {
    // Both conditions count: a single program `b` in package `a` is not treated as the only one.
    const isOnlyProgram = names.length === 1 && name === packageName;
    const build = cargoProgramBuild(name, { isOnlyProgram }, platform);
    return { ...settings(name), name: name + platform.suffix, ...build };
  });
}

function kindOf({ text, usesGui }: CargoProject, { isHostService, signals, desktop }: FolderFacts) {
  // Windows come first, so an `eframe` program that reads `/sys/class/leds` still runs on the
  // host.
  if (usesGui) {
    return { onHost: true, lang: 'rust-egui', project_type: 'desktop-app', mode: 'gui' };
  }
  if (isHostService || SERVER_CRATES.some((name) => text.includes(name))) {
    return {
      onHost: !signals.boardHardware,
      lang: 'rust-api',
      project_type: 'backend-service',
      mode: 'service',
    };
  }
  // Unlike a service, a plain program runs on the host only if the desktop was asked for.
  const onHost = !signals.boardHardware && desktop;
  return { onHost, lang: 'rust', project_type: onHost ? 'desktop-app' : 'arm-embedded-app', mode: 'oneshot' };
}
