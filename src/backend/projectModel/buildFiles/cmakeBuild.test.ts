/*
 * Checks the build command and program path that cmakeProgramBuild derives from a CMake project
 * read out of a temporary folder. Most cases only compare text and run no CMake. The last group
 * runs the Windows form of the command in a POSIX shell and looks for the programs on disk. All
 * cases go through buildOf, which joins the reader to the builder.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { whichSync } from '../../../node/process/which';
import { projectTree } from '../../paths/projectTree.fixture';
import { posixSystem, windowsSystem } from '../hostSystem';
import { readCMakeProject } from './cmake';
import { cmakeProgramBuild } from './cmakeBuild';

const TOGETHER = 'set(CMAKE_RUNTIME_OUTPUT_DIRECTORY $' + '{CMAKE_BINARY_DIR}/bin)\n';
/**
 * With a plain string as pattern, "$<" has no special meaning in a replacement, so the generator
 * expression arrives unchanged.
 */
const BY_TYPE = TOGETHER.replace('bin)', 'bin/$<CONFIG>)');
const BESIDE_SOURCES = 'set(EXECUTABLE_OUTPUT_PATH $' + '{CMAKE_SOURCE_DIR}/build)\n';

/**
 * Takes the first program only, but calls it the only one, so the command gets no "--target" and
 * builds the others too. The last test needs that to find "tool".
 */
function buildOf(folder: string, system: typeof windowsSystem) {
  const [program] = readCMakeProject(folder).programs;
  if (!program) throw new Error('No program found');
  return cmakeProgramBuild(program, { isOnlyProgram: true }, { toolchain: '', suffix: '', system });
}

/**
 * Settings come before add_subdirectory, because a subfolder takes over the variables set up to
 * that call. Text that is not empty must end in a line break, or the next command would share its
 * line.
 */
const projectWith = (settings: string) =>
  projectTree({
    'CMakeLists.txt': `cmake_minimum_required(VERSION 3.12)\nproject(Pump C)\n${settings}add_subdirectory(src/app)\nadd_subdirectory(tool)`,
    'src/app/CMakeLists.txt': 'add_executable(pump main.c)',
    'src/app/main.c': 'int main(void) { return 0; }',
    'tool/CMakeLists.txt': 'add_executable(tool ../src/app/main.c)',
  });

test('elsewhere than on Windows CMake is told no place', () => {
  expect(buildOf(projectWith(TOGETHER), posixSystem)).toEqual({
    build_cmd: 'cmake -B build-desktop -DCMAKE_BUILD_TYPE=Release && cmake --build build-desktop',
    host_artifact: 'build-desktop/bin/pump',
  });
});

// Paths are seen from the project, and a relative output folder counts from the build folder. The
// command passes Release as build type, so a guarded default of Debug gives "bin/Release", while
// an unconditional set gives "bin/Debug".
test.each([
  ['qt_add_executable(panel main.cpp)', 'build-desktop/panel'],
  ['set(EXECUTABLE_OUTPUT_PATH @PROJECT_SOURCE_DIR@/bin)', 'bin/pump'],
  [
    'set(OUT @CMAKE_BINARY_DIR@/out)\nset(CMAKE_RUNTIME_OUTPUT_DIRECTORY "@OUT@/$<0:>")',
    'build-desktop/out/pump',
  ],
  ['if(WIN32)\nset(CMAKE_RUNTIME_OUTPUT_DIRECTORY @CMAKE_SOURCE_DIR@/bin)\nendif()', 'build-desktop/pump'],
  ['set(CMAKE_RUNTIME_OUTPUT_DIRECTORY @CMAKE_SOURCE_DIR@/../bin)', 'build-desktop/pump'],
  [
    'set_target_properties(pump PROPERTIES RUNTIME_OUTPUT_DIRECTORY "@CMAKE_BINARY_DIR@/bin")',
    'build-desktop/bin/pump',
  ],
  [
    'if(NOT CMAKE_BUILD_TYPE)\nset(CMAKE_BUILD_TYPE Debug)\nendif()\nset(CMAKE_RUNTIME_OUTPUT_DIRECTORY bin/@CMAKE_BUILD_TYPE@)',
    'build-desktop/bin/Release/pump',
  ],
  [
    'set(CMAKE_BUILD_TYPE "Debug")\nset(CMAKE_RUNTIME_OUTPUT_DIRECTORY bin/@CMAKE_BUILD_TYPE@)',
    'build-desktop/bin/Debug/pump',
  ],
  [
    'if(DEBUG)\nset(CMAKE_BUILD_TYPE Debug)\nelse()\nset(CMAKE_BUILD_TYPE Release)\nendif()\nset(EXECUTABLE_OUTPUT_PATH bin/@CMAKE_BUILD_TYPE@)',
    'build-desktop/bin/Release/pump',
  ],
  [
    'set_target_properties(dll PROPERTIES RUNTIME_OUTPUT_DIRECTORY "@CMAKE_BINARY_DIR@/bin")',
    'build-desktop/pump',
  ],
])('after %s the program lies at %s', (settings, host_artifact) => {
  const text = `${settings.replace(/@(\w+)@/g, '$${$1}')}\nadd_executable(pump main.c)`;
  expect(buildOf(projectTree({ 'CMakeLists.txt': text }), posixSystem)).toMatchObject({ host_artifact });
});

test.skipIf(!['cmake', 'ninja', 'make', 'cc'].every((name) => whichSync(name))).each([
  ['Ninja Multi-Config', TOGETHER, 'build-desktop/bin/tool'],
  ['Ninja Multi-Config', '', 'build-desktop/tool/tool'],
  ['Ninja Multi-Config', BESIDE_SOURCES, 'build/tool'],
  ['Unix Makefiles', TOGETHER, 'build-desktop/bin/tool'],
  ['Unix Makefiles', BY_TYPE, 'build-desktop/bin/Release/tool'],
])('%s puts programs where they are looked for, %j', (CMAKE_GENERATOR, settings, other) => {
  const folder = projectWith(settings);
  // cmakeProgramBuild compares the system by identity, so this very object brings in the release
  // folder setting, even on another computer.
  const { build_cmd, host_artifact } = buildOf(folder, windowsSystem);
  // The command names no generator, so the environment chooses it. Its paths are relative and need
  // the project as working folder; a failing build throws here.
  execFileSync('/bin/sh', ['-c', build_cmd], {
    cwd: folder,
    env: { ...process.env, CMAKE_GENERATOR },
    stdio: 'pipe',
  });
  expect(existsSync(join(folder, host_artifact))).toBe(true);
  expect(existsSync(join(folder, other))).toBe(true);
});
