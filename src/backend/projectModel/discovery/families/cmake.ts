/*
 * Turns a folder built by Kbuild, CMake or make into target records. Kernel modules are made for
 * the board in any case; for the others `runsOnHost` decides, and the suffix, compiler or
 * toolchain, install path and mode follow from its answer. CMake can give several targets and also
 * claims the sub-folders that its build takes in.
 */
import { basename, extname, join, posix, relative } from 'node:path';
import {
  CMAKE_TOOLCHAIN_FILE,
  type CMakeProgram,
  cmakeSubfolders,
  readCMakeProject,
} from '../../buildFiles/cmake';
import { cmakeProgramBuild } from '../../buildFiles/cmakeBuild';
import { kernelModuleBuild } from '../../buildFiles/kernelModule';
import { MAKEFILES, makefileOutput } from '../../buildFiles/makefile';
import { textIfReadable } from '../../buildFiles/readText';
import { kernelModulePath } from '../../manifest/installPaths';
import { targetSlug } from '../../manifest/targetIds';
import type { TargetRecord } from '../../manifest/targetRecord';
import { type Finds, type FolderFacts, ON_HOST, onBoard } from '../folderFacts';

/** Programs in C and C++, and kernel modules: by the first build file that is there. */
export function findCMakeTargets(facts: FolderFacts): Finds {
  // Order matters here: a folder with a `Kbuild` is a module even if a makefile or
  // `CMakeLists.txt` lies beside it.
  if (facts.has('Kbuild')) return { targets: [kernelModule(facts)] };
  if (facts.has('CMakeLists.txt')) return cmakePrograms(facts);
  const hasSources = facts.sources('.c', '.cpp', '.cc', '.cxx').length > 0;
  const makefile = MAKEFILES.find(facts.has);
  // A makefile counts only with C or C++ sources found in the folder.
  return { targets: makefile && hasSources ? [makefileProgram(makefile, facts)] : [] };
}

function kernelModule(facts: FolderFacts): TargetRecord {
  // The first C file in walk order names the module: `src/drv.c` gives the id `drv` and the file
  // `drv.ko`. Without one, the slug and `src/main.c` are used.
  const [source] = facts.sources('.c');
  const stem = source ? basename(source, extname(source)) : facts.slug;
  // On Windows `relative` returns backslashes; the build gets forward slashes on every system.
  const path = source ? relative(facts.folder, source).replaceAll('\\', '/') : 'src/main.c';
  return {
    id: targetSlug(stem),
    name: `${stem}.ko`,
    project_type: 'bsp-driver-dts',
    target_profile: facts.boardProfile,
    lang: 'kernel-module',
    abi: 'gnu.2.30',
    mode: 'oneshot',
    ...kernelModuleBuild(path, `${stem}.ko`, facts),
    run_cmd: '',
    target_bin_path: kernelModulePath(`${stem}.ko`),
  };
}

function cmakePrograms(facts: FolderFacts): Finds {
  const { folder, slug, system, signals } = facts;
  const { text, programs: found } = readCMakeProject(folder);
  const usesCpp = facts.sources('.cpp', '.cc', '.cxx').length > 0 || text.includes('CXX');
  const onHost = runsOnHost(facts);
  // The service signal matters on the board only; on the host the choice is between `gui` and
  // `oneshot`.
  const boardMode = signals.service ? 'service' : 'oneshot';
  const suffix = onHost ? system.programSuffix : '';
  const platform = { toolchain: onHost ? '' : toolchainSeenFrom(facts.relCwd), suffix, system };

  // If no program can be read from the CMake files, one with the folder's slug is assumed, so the
  // list is never empty.
  const programs: CMakeProgram[] = found.length > 0 ? found : [{ name: slug, outputFolder: '' }];
  const targets = programs.map((program): TargetRecord => {
    const { name } = program;
    return {
      ...(onHost ? ON_HOST : onBoard(facts, name, 'oneshot')),
      id: targetSlug(name),
      name: name + suffix,
      project_type: onHost ? 'desktop-app' : 'arm-embedded-app',
      lang: usesCpp ? 'cpp' : 'c',
      mode: onHost ? hostMode(facts) : boardMode,
      ...cmakeProgramBuild(program, { isOnlyProgram: programs.length === 1 }, platform),
    };
  });
  return { targets, claimed: cmakeSubfolders(text) };
}

/** The board's toolchain file lies in the project's own folder, also for the builds of its sub-folders. */
function toolchainSeenFrom(relCwd: string): string {
  // Both paths are rooted at `/`, which keeps the process's working folder out of the result. From
  // `a/b` it starts with `../../`; from `.` it is the toolchain path itself.
  return posix.relative(posix.join('/', relCwd), posix.join('/', CMAKE_TOOLCHAIN_FILE));
}

function makefileProgram(makefile: string, facts: FolderFacts): TargetRecord {
  const { folder, slug, system } = facts;
  const onHost = runsOnHost(facts);
  const name = slug + (onHost ? system.programSuffix : '');
  // The quotes keep compiler and flags together as the value of one make variable; without them
  // the shell would split them into separate arguments.
  const zig = (compiler: string) => `"zig ${compiler} -target aarch64-linux-musl -static"`;
  return {
    ...(onHost ? ON_HOST : onBoard(facts, slug, 'oneshot')),
    id: slug,
    name,
    project_type: onHost ? 'desktop-app' : 'arm-embedded-app',
    lang: facts.sources('.cpp', '.cc', '.cxx').length > 0 ? 'cpp' : 'c',
    mode: onHost ? hostMode(facts) : 'oneshot',
    build_cmd: onHost ? 'make' : `make CC=${zig('cc')} CXX=${zig('c++')}`,
    host_artifact: makefileOutput(textIfReadable(join(folder, makefile))) ?? `target/${name}`,
  };
}

/**
 * Board hardware outweighs everything else. Without it, a source with `SDL_Init` is enough for the
 * host, even when a board profile was asked for.
 */
const runsOnHost = ({ signals, desktop }: FolderFacts) => !signals.boardHardware && (signals.gui || desktop);
const hostMode = ({ signals }: FolderFacts) => (signals.gui ? 'gui' : 'oneshot');
