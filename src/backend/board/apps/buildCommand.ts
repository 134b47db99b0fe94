import { delimiter, dirname } from 'node:path';
import type { CommandResult } from '../../../node/process/commandResult';
import { BUILD_GRACE_MS, runShell } from '../../../node/process/runCommand';
import { Turns } from '../../../shared/turns';
import { resolveRealPath } from '../../paths/realPath';
import { resolve_zig_binary } from '../toolchains/zig';

const builds = new Turns();

/** The builds of one project write the same files, so they wait for each other. */
export function buildTurn<T>(project: string, work: () => Promise<T>): Promise<T> {
  return builds.take(resolveRealPath(project), work);
}

/** Runs the build command that a manifest gives. */
export async function runBuildCommand(
  folder: string,
  command: string,
  { installZig = false } = {},
): Promise<CommandResult> {
  const env = await environmentFor(command, installZig);
  const result = await runShell(command, { cwd: folder, timeout: 90, graceMs: BUILD_GRACE_MS, env });
  return { ...result, stdout: result.stdout.trim(), stderr: result.stderr.trim() };
}

/** A command that calls Zig finds it, also when only the backend has a copy. */
async function environmentFor(command: string, installZig: boolean): Promise<NodeJS.ProcessEnv | undefined> {
  const zig = command.includes('zig ') ? await resolve_zig_binary(installZig) : undefined;
  if (!zig) return undefined;
  const searchPath = process.env.PATH ?? '';
  const folder = dirname(zig);
  if (searchPath.split(delimiter).includes(folder)) return undefined;
  return { ...process.env, PATH: `${folder}${delimiter}${searchPath}` };
}
