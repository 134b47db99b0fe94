import type { CommandResult } from '../../../node/process/commandResult';
import { BUILD_GRACE_MS, BUILD_TIMEOUT, runShell } from '../../../node/process/runCommand';
import { Turns } from '../../../shared/turns';
import { resolveRealPath } from '../../paths/realPath';
import { type CommandPlace, withPythonEnvironment } from '../../process/pythonEnvironment';
import { withTool } from '../../process/searchPath';
import { resolve_zig_binary } from '../toolchains/zig';

const builds = new Turns();

/** The builds of one project write the same files, so they wait for each other. */
export function buildTurn<T>(project: string, work: () => Promise<T>): Promise<T> {
  return builds.take(resolveRealPath(project), work);
}

/** Runs the build command that a manifest gives. */
export async function runBuildCommand(
  { folder, project, command }: Required<CommandPlace>,
  { installZig = false } = {},
): Promise<CommandResult> {
  // A command that calls Zig finds it, also when only the backend has a copy.
  const zig = command.includes('zig ') ? await resolve_zig_binary(installZig) : undefined;
  const env = withPythonEnvironment(withTool(zig, process.env), {
    folder: resolveRealPath(folder),
    project: resolveRealPath(project),
    command,
  });
  const limits = { timeout: BUILD_TIMEOUT, graceMs: BUILD_GRACE_MS };
  const result = await runShell(command, { ...limits, cwd: folder, env });
  return { ...result, stdout: result.stdout.trim(), stderr: result.stderr.trim() };
}
