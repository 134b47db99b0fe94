import type { DebugFacts } from '../../debug/context/record';
import { _describe_exit_signal } from '../../debug/exitCodes';
import { lookupProjectMetaSafe } from '../../debug/runtime/projectFacts';
import type { TargetExecutionScope } from '../../host/executionScope';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { describeFileFormat } from '../../process/fileFormat';
import { splitShellWords } from '../../process/quoting';
import { projectEnvironment } from '../deploy/hostCommands';
import { stackOf } from '../deploy/targets';
import { findCrash } from './crashChain';
import { runDirectly } from './diagnose';

/** Outside single quotes a shell makes something else of these: the program would be given other arguments. */
const SHELL_SYNTAX = /[|&;<>()$`*?[\]{}~#\n]/;

/**
 * Where a target's program crashes, found by running it again. Nothing when the command is more than one of the
 * project's own programs with its arguments, or when that runs well by now.
 */
export async function findCrashOfCommand(
  { rootDir, workDir, spec }: TargetExecutionScope,
  command: string,
): Promise<DebugFacts | undefined> {
  if (SHELL_SYNTAX.test(command.replace(/'[^']*'/g, ''))) return undefined;
  const [program = '', ...args] = splitShellWords(command);
  const path = resolveContainedPath(workDir, program);
  if (!path || !isFile(path)) return undefined;
  const project = { folder: rootDir, ...(await lookupProjectMetaSafe(rootDir)) };
  const target = spec ?? undefined;
  const probe = {
    project,
    target,
    lang: await stackOf(project, target),
    env: await projectEnvironment(),
    path,
    args,
    cwd: workDir,
    format: await describeFileFormat(path),
    since: Date.now() / 1000,
  };
  const run = await runDirectly(probe);
  if (!_describe_exit_signal(run.rc)) return undefined;
  const { frames, reason, output } = await findCrash(probe, run);
  if (frames.length === 0) return undefined;
  return { stack_frames: frames, signal_reason: reason, debugger_output: output };
}
