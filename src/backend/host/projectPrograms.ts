import { join } from 'node:path';
import { quoteCmdExeToken } from '../../node/process/windowsQuoting';
import { _ensure_debug_runtime_dir, DEBUG_APP_LOG_FILENAME } from '../debug/runtime/runtimeFolder';
import { resolveRealPath } from '../paths/realPath';
import { declaredIds } from '../projectModel/manifest/readManifest';
import type { BoundedLogProcess } from './boundedLogProcess';
import { _inspector_shell_argv } from './commands/shell';
import { _spawn_bounded_log_process } from './detachedProcesses';

interface ProjectProgram {
  targetId: string;
  /** The manifest named the target when it was started. A deploy also takes what it finds without one. */
  wasNamed: boolean;
  program: BoundedLogProcess;
}

/** The programs that each project has running, by the project's real path. */
const programs = new Map<string, ProjectProgram[]>();

/** Starts a project's program, whose output goes to the project's application log. Those before it run on. */
export async function startProjectProgram(
  folder: string,
  argv: readonly string[],
  env: NodeJS.ProcessEnv,
  targetId = '',
): Promise<BoundedLogProcess> {
  const log_path = join(await _ensure_debug_runtime_dir(folder), DEBUG_APP_LOG_FILENAME);
  const program = await _spawn_bounded_log_process({ cmd: shown(argv, env), cwd: folder, env, log_path });
  const key = resolveRealPath(folder);
  const others = programs.get(key)?.filter((known) => !known.program.isOver()) ?? [];
  programs.set(key, [...others, { targetId, wasNamed: declaredIds(key).has(targetId), program }]);
  await program.reported();
  return program;
}

/** What Pelm itself starts on Windows begins without a window; what a command line starts there shows its own. */
export function shown(
  argv: readonly string[],
  env: NodeJS.ProcessEnv,
  platform = process.platform,
): readonly string[] {
  return platform === 'win32'
    ? _inspector_shell_argv(argv.map(quoteCmdExeToken).join(' '), env, platform)
    : argv;
}

/** Those of one target, or all. */
export function endProjectProgram(folder: string, target?: string): Promise<void> {
  return end(folder, ({ targetId }) => (target ?? targetId) === targetId);
}

/** Those of targets that the manifest names no more. */
export function endForgottenPrograms(folder: string, named: ReadonlySet<string>): Promise<void> {
  return end(folder, ({ targetId, wasNamed }) => wasNamed && !named.has(targetId));
}

async function end(folder: string, isMeant: (program: ProjectProgram) => boolean): Promise<void> {
  const known = programs.get(resolveRealPath(folder)) ?? [];
  await Promise.all(known.filter(isMeant).map(({ program }) => program.end()));
}
