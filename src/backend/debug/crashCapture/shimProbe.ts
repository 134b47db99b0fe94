import { rm, writeFile } from 'node:fs/promises';
import { relative } from 'node:path';
import { runCommand } from '../../../node/process/runCommand';
import { whichSync } from '../../../node/process/which';
import { Turns } from '../../../shared/turns';
import { isInside, resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { NATIVE_CRASH_SHIM_C } from '../crashShim/crashShim';
import { _ensure_debug_runtime_dir } from '../runtime/runtimeFolder';
import type { CrashReportSummary } from './crashSummary';
import { readShimLines, SHIM_LIBRARY } from './shimLines';

const IS_MAC = process.platform === 'darwin';
const COMPILE_SECONDS = 10;
const RUN_SECONDS = 6;

/** The shim's files have the same names for every probe of a project. */
const turns = new Turns();

/**
 * Runs a project's program once more, with a library loaded into it that tells where it crashes. Fails only when the
 * project's runtime folder is refused.
 */
export async function _run_native_crash_shim_probe(
  bin_path: string,
  project_dir: string,
  args: readonly string[] = [],
  run_env: NodeJS.ProcessEnv = process.env,
  run_dir = project_dir,
): Promise<CrashReportSummary> {
  const program = resolveRealPath(bin_path);
  const root = resolveRealPath(project_dir);
  const cwd = resolveRealPath(run_dir);
  const compiler = ['cc', 'clang', 'gcc'].find((name) => whichSync(name));
  if (!compiler || (!IS_MAC && process.platform !== 'linux')) return {};
  const folder = await _ensure_debug_runtime_dir(root);
  const source = resolveContainedPath(folder, 'diag-crash-shim.c');
  const library = resolveContainedPath(folder, SHIM_LIBRARY);
  if (!isInside(root, program, false) || !source || !library) return {};

  return turns.take(root, async () => {
    try {
      if (!(await compileShim(compiler, source, library, root))) return {};
      const output = await outputOf([program, ...args], cwd, { ...run_env, ...preload(library, cwd) });
      return await readShimLines(output, root);
    } catch {
      return {};
    } finally {
      await Promise.allSettled([source, library].filter(isFile).map((file) => rm(file)));
    }
  });
}

async function compileShim(compiler: string, source: string, library: string, cwd: string): Promise<boolean> {
  await writeFile(source, NATIVE_CRASH_SHIM_C);
  const options = IS_MAC ? ['-dynamiclib', '-O1', source] : ['-shared', '-fPIC', '-O1', source, '-ldl'];
  const { rc } = await runCommand([compiler, ...options, '-o', library], { cwd, timeout: COMPILE_SECONDS });
  return rc === 0 && isFile(library);
}

/** The loader splits its list at blanks and colons. A relative path has none, but fails children that change folder. */
function preload(library: string, cwd: string): NodeJS.ProcessEnv {
  if (IS_MAC) return { DYLD_INSERT_LIBRARIES: library };
  return { LD_PRELOAD: /[\s:]/.test(library) ? relative(cwd, library) : library };
}

/** Also of a program that hangs: its result would only tell of the time limit. */
async function outputOf(argv: string[], cwd: string, env: NodeJS.ProcessEnv): Promise<string> {
  const errors: Buffer[] = [];
  const { stdout } = await runCommand(argv, {
    cwd,
    env,
    timeout: RUN_SECONDS,
    leavesNothing: true,
    onOutput: (chunk, stream) => stream === 'stderr' && errors.push(chunk),
  });
  return `${Buffer.concat(errors)}\n${stdout}`.trim();
}
