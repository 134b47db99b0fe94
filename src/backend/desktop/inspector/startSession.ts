import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { errorText } from '../../../shared/errorText';
import { _ensure_debug_runtime_dir, DEBUG_APP_LOG_FILENAME } from '../../debug/runtime/runtimeFolder';
import { buildCleanHostEnv } from '../../host/commands/environment';
import { _inspector_shell_argv } from '../../host/commands/shell';
import { _spawn_bounded_log_process } from '../../host/detachedProcesses';
import type { TargetExecutionScope } from '../../host/executionScope';
import type { InspectorLaunch } from '../../host/runner/liveInspector';
import { planOf, resolve_launch_plan } from './launchPlan';
import { InspectorSession } from './session';

/** Starts a target's program with a DevTools port, or tells why not. */
export async function startSession(
  scope: TargetExecutionScope,
  { base_env, command_override }: InspectorLaunch,
): Promise<InspectorSession | { error: string }> {
  const custom = command_override?.trim();
  const plan = custom ? planOf(custom, 'custom run command') : resolve_launch_plan(scope);
  if (!plan.ok) return plan;
  const port = await pickFreePort();
  const env = { ...(await buildCleanHostEnv(base_env)), REMOTE_DEBUGGING_PORT: String(port) };
  const cmd = _inspector_shell_argv(plan.template.replaceAll('{port}', String(port)), env);
  const log_path = join(
    await _ensure_debug_runtime_dir(scope.rootDir, scope.targetId),
    DEBUG_APP_LOG_FILENAME,
  );
  try {
    const program = await _spawn_bounded_log_process({ cmd, cwd: scope.workDir, env, log_path });
    return new InspectorSession(scope, { ...plan, isCustom: Boolean(custom) }, port, program);
  } catch (error) {
    return { error: `Could not start \`${plan.display}\`: ${errorText(error)}` };
  }
}

/** A program that someone else has started: its end is not seen, and a stop only lets go of it. */
const NOT_OURS = { pid: null, poll: () => null, end: async () => {} };

export function attachSession(
  scope: TargetExecutionScope,
  port: number,
  bridgeSource?: string,
): InspectorSession {
  const plan = planOf(`attached to 127.0.0.1:${port}`, 'external process');
  return new InspectorSession(scope, { ...plan, isCustom: false }, port, NOT_OURS, bridgeSource);
}

async function pickFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  await once(server.close(), 'close');
  return typeof address === 'object' && address ? address.port : 0;
}
