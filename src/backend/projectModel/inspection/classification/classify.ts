/*
 * Chooses what kind of project a folder is by trying an ordered list of rules against the
 * findings. The first rule that holds hands the same findings to its classifier, and a folder that
 * matches none gets a placeholder target with an empty build command. The order carries meaning: a
 * folder with signs of both Tauri and Node counts as Tauri, and Go is asked before C and C++.
 */
import { uiText } from '../../../../shared/language/authoredText';
import { MAKEFILES } from '../../buildFiles/makefile';
import { classifyKernelModule, classifyOverlay } from './bsp';
import { type Classification, type Findings, placedPlainly } from './classification';
import { classifyGo } from './go';
import { classifyNativeCode } from './nativeCode';
import { classifyNode } from './node';
import { classifyPython } from './python';
import { classifyRust, classifyTauri } from './rust';

export const NO_BUILD_FILE = uiText(
  'No standard Cargo.toml / package.json / go.mod / C/C++ / DTS source detected. Configure build_cmd in ipc-deploy.json after import or ask the agent for help.',
);

/**
 * Both halves get the same findings. A classifier may rely on what its own test has established,
 * such as at least one device tree for the overlay, so a test can't be loosened alone.
 */
type Rule = [holds: (findings: Findings) => boolean, classify: (findings: Findings) => Classification];

/** The first rule that holds says what a folder is. */
const RULES: Rule[] = [
  [({ signs, deviceTrees }) => deviceTrees.length > 0 && !signs.kernelModule, classifyOverlay],
  [({ signs }) => signs.kernelModule, classifyKernelModule],
  [({ signs }) => signs.tauri, classifyTauri],
  [({ signs }) => signs.node, classifyNode],
  [({ signs }) => signs.python, classifyPython],
  [({ has }) => has('Cargo.toml'), classifyRust],
  [isGo, classifyGo],
  [({ has, c, cpp }) => NATIVE_BUILD_FILES.some(has) || c.length > 0 || cpp.length > 0, classifyNativeCode],
];

/**
 * The rules above read this constant only when they are called, after the module has loaded, so
 * its place below them does no harm.
 */
const NATIVE_BUILD_FILES = ['CMakeLists.txt', ...MAKEFILES];

/** Programs in C may have a tool or bindings in Go in one of their folders. */
function isGo({ has, go: [source], c, cpp }: Findings): boolean {
  // A go.mod settles the matter as Go. Without one and without any Go file the answer is no.
  if (has('go.mod') || !source) return has('go.mod');
  const isBuiltAsC = NATIVE_BUILD_FILES.some(has) && c.length + cpp.length > 0;
  // Loose Go in the root folder is always Go. With `tools/gen.go`, a Makefile and `main.c` the
  // result is false and the native rule takes over; without the Makefile it is true.
  return !source.includes('/') || !isBuiltAsC;
}

export function classify(findings: Findings): Classification {
  const rule = RULES.find(([holds]) => holds(findings));
  return rule ? rule[1](findings) : classifyUnknown(findings);
}

/**
 * The empty commands leave the build to be configured by the user, as the warning says, and the
 * placeholder mark tells callers that the target stands for no program that was found.
 */
function classifyUnknown({ slug, side }: Findings): Classification {
  return {
    branch: '2D_CUSTOM',
    lang: 'unknown',
    build_system: 'custom',
    project_kind: 'executable',
    isPlaceholder: true,
    warnings: [NO_BUILD_FILE],
    targets: [
      {
        ...placedPlainly(side, slug),
        id: slug,
        name: slug,
        lang: 'unknown',
        build_cmd: '',
        host_artifact: '',
      },
    ],
  };
}
