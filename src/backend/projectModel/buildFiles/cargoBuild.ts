import { join } from 'node:path';
import { isFile } from '../../paths/fileTests';
import type { HostSystem } from '../hostSystem';
import { type CargoProject, cargoPackageName } from './cargo';
import { textIfReadable } from './readText';

/** For what Cargo builds, and on which system. */
export interface CargoPlatform {
  /** The Rust target; empty for this computer. */
  rustTarget: string;
  /** What the name of a program ends in there. */
  suffix: string;
  system: HostSystem;
}

export interface CargoBuild {
  build_cmd: string;
  host_artifact: string;
}

/** How one program of a package or workspace is built, and where it then lies. */
export function cargoProgramBuild(
  name: string,
  { isOnlyProgram }: { isOnlyProgram: boolean },
  platform: CargoPlatform,
): CargoBuild {
  const choice = isOnlyProgram ? '' : ` --bin ${platform.system.word(name)}`;
  return {
    build_cmd: `cargo build --release${targetFlag(platform)}${choice}`,
    host_artifact: `target/${outputFolder(platform)}/${name}${platform.suffix}`,
  };
}

/** The same for a library, which can only be checked this way. */
export function cargoLibraryBuild(
  name: string,
  { hasLibrary }: CargoProject,
  platform: CargoPlatform,
): CargoBuild {
  const choice = hasLibrary ? '' : ` --package ${platform.system.word(name)}`;
  return {
    build_cmd: `cargo build --release --lib${targetFlag(platform)}${choice}`,
    host_artifact: `target/${outputFolder(platform)}/lib${name.replaceAll('-', '_')}.rlib`,
  };
}

/** The same for a Tauri application, whose Rust part may lie in a folder of its own. */
export function tauriBuild(
  folder: string,
  slug: string,
  platform: CargoPlatform,
): CargoBuild & { packageName?: string; program: string } {
  const hasOwnFolder = isFile(join(folder, 'src-tauri/Cargo.toml'));
  const manifest = join(folder, hasOwnFolder ? 'src-tauri/Cargo.toml' : 'Cargo.toml');
  const packageName = cargoPackageName(textIfReadable(manifest));
  const program = packageName ?? slug;
  const isNested = hasOwnFolder && !isFile(join(folder, 'Cargo.toml'));
  return {
    packageName,
    program,
    build_cmd: `cargo build --release${isNested ? ' --manifest-path src-tauri/Cargo.toml' : ''}${targetFlag(platform)}`,
    host_artifact: `${isNested ? 'src-tauri/' : ''}target/${outputFolder(platform)}/${program}${platform.suffix}`,
  };
}

const targetFlag = ({ rustTarget }: CargoPlatform) => (rustTarget ? ` --target ${rustTarget}` : '');
const outputFolder = ({ rustTarget }: CargoPlatform) => (rustTarget ? `${rustTarget}/release` : 'release');
