/*
 * Describes how to build C and C++ by the best means the folder offers: CMake first, then a
 * makefile, then one compiler call over the sources. The ways share the choice of language and the
 * placing of programs, but each composes its own command. For a board the compiler is zig, passed
 * as a toolchain file to CMake, as variables to make, or directly in the command. Only the CMake
 * way can yield more than one target.
 */
import { readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { uiText } from '../../../../shared/language/authoredText';
import { isDir } from '../../../paths/fileTests';
import { CMAKE_TOOLCHAIN_FILE, type CMakeProgram, readCMakeProject } from '../../buildFiles/cmake';
import { cmakeProgramBuild } from '../../buildFiles/cmakeBuild';
import { MAKEFILES, makefileOutput } from '../../buildFiles/makefile';
import { targetSlug } from '../../manifest/targetIds';
import { type Classification, type Findings, placed } from './classification';
import type { Side } from './side';

/** C and C++: by CMake, by make, or the sources as they are. */
export function classifyNativeCode(findings: Findings): Classification {
  if (findings.has('CMakeLists.txt')) return classifyCMake(findings);
  // `has` is passed on without its object, so it must not depend on `this`. If several makefiles
  // exist, the order of MAKEFILES decides.
  const makefile = MAKEFILES.find(findings.has);
  return makefile ? classifyMakefile(makefile, findings) : classifySources(findings);
}

/**
 * One C++ file is enough to make the whole project C++.
 */
const stackOf = ({ cpp }: Findings) => (cpp.length > 0 ? 'cpp' : 'c');

function classifyCMake(findings: Findings): Classification {
  const { folder, side, system } = findings;
  const { text, projectName, programs: found } = readCMakeProject(folder);
  const slug = projectName ? targetSlug(projectName) : findings.slug;
  // A project file in which no program was found still gets one target, named after the project or
  // else the folder's slug.
  const programs: CMakeProgram[] = found.length > 0 ? found : [{ name: slug, outputFolder: '' }];
  // The mention of CXX in the CMake text counts even if the survey listed no C++ file; otherwise
  // the sources decide.
  const lang = text.includes('CXX') ? 'cpp' : stackOf(findings);
  // An empty toolchain stands for a build with the computer's own compilers.
  const platform = {
    toolchain: side.desktop ? '' : CMAKE_TOOLCHAIN_FILE,
    suffix: side.suffix,
    system,
  };
  return {
    branch: '2C_C_CMAKE',
    lang,
    build_system: 'cmake',
    project_kind: 'executable',
    name: projectName,
    targets: programs.map((program) => ({
      ...placed(side, program.name),
      id: program.name,
      name: program.name + side.suffix,
      lang,
      ...cmakeProgramBuild(program, { isOnlyProgram: programs.length === 1 }, platform),
    })),
  };
}

function classifyMakefile(makefile: string, findings: Findings): Classification {
  const { folder, slug, side } = findings;
  const text = readFileSync(join(folder, makefile), 'utf8');
  const lang = stackOf(findings);
  // Both marks are needed: the ZIG variable shows that the makefile can cross-compile by itself,
  // and the output path that it uses the fixed program names below.
  const isStarter = text.includes('ZIG ?= zig') && /target\/(am64x-app|desktop-app)/.test(text);
  // When no output can be read from the makefile, the guess is the slug in the target folder.
  // Outside the starter case, the program name is the last part of this path: `build/bin/motor`
  // gives `motor`.
  const output = makefileOutput(text) ?? `target/${slug}${side.suffix}`;
  const name = isStarter ? (side.desktop ? 'desktop-app' : 'am64x-app') : posix.basename(output);
  const hardcodesCompiler = !side.desktop && NAMED_COMPILER.test(text);
  return {
    branch: '2C_C_MAKEFILE',
    lang,
    build_system: 'makefile',
    project_kind: 'executable',
    hardcodesCompiler,
    warnings: hardcodesCompiler
      ? [
          uiText(
            'Hardcoded gcc/g++/clang found in Makefile. Overridden with make CC="zig cc ..."; recipes calling gcc directly should use $(CC).',
          ),
        ]
      : [],
    targets: [
      {
        ...placed(side, name),
        id: targetSlug(name),
        name,
        lang,
        build_cmd: makeCommand(findings, isStarter),
        host_artifact: isStarter && !side.desktop ? 'target/am64x-app' : output,
      },
    ],
  };
}

/** A makefile that sets its compiler, or a recipe that calls one, whatever the variables say. */
const NAMED_COMPILER = /^[ \t]*CC[ \t]*=[ \t]*(?:gcc|clang|cc)\b|^\t+(?:gcc|g\+\+|clang|clang\+\+)[ \t]/m;

/**
 * Without a zig target the makefile keeps its own compilers. A starter makefile needs only TARGET,
 * since it calls zig itself; others get CC and CXX on the command line, where make lets them
 * override plain assignments in the file.
 */
function makeCommand({ side }: Findings, isStarter: boolean): string {
  if (side.zigTarget === '') return 'make';
  if (isStarter && !side.desktop) return `make TARGET=${side.zigTarget}`;
  return `make ${zigCompilers(side)}`;
}

/**
 * The quotes keep compiler and options together as one value, for example `CC="zig cc -target T
 * -static"` for target T and the ABI `musl`. The static flag travels here because the makefile's
 * link step can't be changed otherwise.
 */
function zigCompilers({ zigTarget, abi }: Side): string {
  const zig = (compiler: string) => `"zig ${compiler} -target ${zigTarget}${staticFlag(abi)}"`;
  return `CC=${zig('cc')} CXX=${zig('c++')}`;
}

const staticFlag = (abi: string) => (abi === 'musl' ? ' -static' : '');

/**
 * The limit covers both languages together, C++ first: 10 C++ files leave room for 15 C files, and
 * 25 or more leave none.
 */
const MAX_SOURCES = 25;

function classifySources(findings: Findings): Classification {
  const { folder, slug, side, system, c, cpp } = findings;
  const lang = stackOf(findings);
  // The third value is the language standard, which must match the compiler chosen beside it.
  const [zigCompiler, ownCompiler, standard] =
    lang === 'cpp' ? ['zig c++', 'c++', '-std=c++17'] : ['zig cc', system.cCompiler, '-std=gnu11'];
  const compiler = side.zigTarget ? `${zigCompiler} -target ${side.zigTarget}` : ownCompiler;
  // Only folders that exist are added. Each entry brings its own leading space, so an empty list
  // leaves no gap in the command.
  const includes = ['include', 'src'].filter((name) => isDir(join(folder, name))).map((name) => ` -I${name}`);
  const output = `target/${slug}${side.suffix}`;
  // Sources in C stay such among those in C++, and compilers refuse the standard of C++ for them.
  const isMixed = cpp.length > 0 && c.length > 0;
  // `-x c` holds for every file after it, so the C files must come last.
  const sources = [
    ...cpp.slice(0, MAX_SOURCES).map(system.word),
    ...(isMixed ? ['-x c'] : []),
    ...c.slice(0, Math.max(0, MAX_SOURCES - cpp.length)).map(system.word),
  ].join(' ');
  const language = isMixed ? '' : ` ${standard}`;
  // The sources stand at the end of this string, and `-lm` is appended after them, because linkers
  // may resolve libraries only for objects already seen.
  const compile = `${compiler}${language} -O2${staticFlag(side.abi)} -I.${includes.join('')} ${sources}`;
  return {
    branch: '2C_C_RAW',
    lang,
    build_system: 'raw-sources',
    project_kind: 'executable',
    looseSources: [...cpp.slice(0, 1), ...c.slice(0, 1)],
    targets: [
      {
        ...placed(side, slug),
        id: slug,
        name: slug + side.suffix,
        lang,
        build_cmd: `${system.makeTargetFolder} && ${compile} -o ${output}${lang === 'c' ? ' -lm' : ''}`,
        host_artifact: output,
      },
    ],
  };
}
