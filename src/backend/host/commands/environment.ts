import { childEnvironment } from '../../../node/process/childEnvironment';
import { resolve_zig_binary } from '../../board/toolchains/zig';
import { withPythonEnvironment } from '../../process/pythonEnvironment';
import { withTool } from '../../process/searchPath';
import type { TargetExecutionScope } from '../executionScope';

/** Left over from whatever started Pelm, they would change how a project's own tools start. */
const TOOL_VARIABLES = [
  'ELECTRON_RUN_AS_NODE',
  'ELECTRON_CLI_ARGS',
  'ELECTRON_ENTRY',
  'ELECTRON_RENDERER_URL',
  'ELECTRON_EXEC_PATH',
  'NODE_ENV_ELECTRON_VITE',
  'V8_INSPECTOR_PORT',
  'V8_INSPECTOR_BRK_PORT',
  'REMOTE_DEBUGGING_PORT',
];

/** What a project's program never inherits. */
export const INHERITED_ENV_BLOCKLIST: readonly string[] = [
  ...TOOL_VARIABLES,
  'KEST_BACKEND_PORT',
  'KEST_DATA_DIR',
  'KEST_REPO_ROOT',
  'KEST_SHUTDOWN_TOKEN',
  'KEST_TEST_USER_DATA',
  'KEST_PERSONA',
  'KEST_ALLOW_MULTI_INSTANCE',
];

/** The environment of a program or task on this computer. */
export function buildCleanHostEnv(extra: NodeJS.ProcessEnv = {}): Promise<NodeJS.ProcessEnv> {
  const env = without(INHERITED_ENV_BLOCKLIST, { ...process.env, ...extra });
  // Without a terminal Python holds its output back: a server's address would never reach the log.
  return withZig({ PYTHONUNBUFFERED: '1', ...env, RUST_BACKTRACE: env.RUST_BACKTRACE || '1' });
}

/** The same for a command of one target, which finds what is installed for the project alone. */
export async function environmentOf(
  { workDir, rootDir }: TargetExecutionScope,
  command: string,
  extra?: NodeJS.ProcessEnv,
): Promise<NodeJS.ProcessEnv> {
  const place = { folder: workDir, project: rootDir, command };
  return withPythonEnvironment(await buildCleanHostEnv(extra), place);
}

/** The environment of a build for the board. */
export function makeCleanChildEnv(): Promise<NodeJS.ProcessEnv> {
  return withZig({ ...without(TOOL_VARIABLES, process.env), RUST_BACKTRACE: '1' });
}

function without(names: readonly string[], given: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const env = childEnvironment(given);
  for (const name of names) delete env[name];
  return env;
}

const withZig = async (env: NodeJS.ProcessEnv) => withTool(await resolve_zig_binary(), env);
