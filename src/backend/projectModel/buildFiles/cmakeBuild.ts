import { posix } from 'node:path';
import { type HostSystem, windowsSystem } from '../hostSystem';
import type { CMakeProgram } from './cmake';

export interface CMakePlatform {
  /** What makes CMake build for the board, as seen from the project; empty for this computer. */
  toolchain: string;
  /** What the name of a program ends in there. */
  suffix: string;
  system: HostSystem;
}

/** How one program of a CMake project is built, and where it then lies. */
export function cmakeProgramBuild(
  program: CMakeProgram,
  { isOnlyProgram }: { isOnlyProgram: boolean },
  { toolchain, suffix, system }: CMakePlatform,
): { build_cmd: string; host_artifact: string } {
  const { name, fileName = name, outputFolder } = program;
  const output = toolchain ? 'build-arm64' : 'build-desktop';
  const choice = isOnlyProgram ? '' : ` --target ${system.word(name)}`;
  const forBoard = toolchain && ` -DCMAKE_TOOLCHAIN_FILE=${toolchain}`;
  const configure = `cmake -B ${output}${forBoard} -DCMAKE_BUILD_TYPE=Release`;
  const build = `cmake --build ${output}${choice}`;
  const isForWindows = system === windowsSystem && !toolchain;
  return {
    build_cmd: isForWindows
      ? `${configure} ${releaseFolder(program)} && ${build} --config Release`
      : `${configure} && ${build}`,
    host_artifact: posix.join(output, outputFolder, fileName + suffix),
  };
}

/**
 * Visual Studio's builds put programs into a folder of their configuration, unless they are told another one. CMake
 * takes a plain path from where it builds each program or DLL; those that belong together need the same for all.
 */
function releaseFolder({ name, chosenPlace }: CMakeProgram): string {
  const setting = '-DCMAKE_RUNTIME_OUTPUT_DIRECTORY_RELEASE=';
  if (chosenPlace === undefined) return `${setting}.`;
  // A program that only some computers build must not stop the others.
  return `"${setting}$<$<TARGET_EXISTS:${name}>:$<TARGET_PROPERTY:${name},BINARY_DIR>/${chosenPlace}>"`;
}
