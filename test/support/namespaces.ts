import { spawnSync } from 'node:child_process';
import { TestRunner } from 'vitest';

const SANDBOX = ['--ro-bind', '/', '/', '--unshare-pid', '--unshare-net', '--proc', '/proc', 'true'];
const { status, stderr, error } = spawnSync('bwrap', SANDBOX, { encoding: 'utf8' });

/**
 * Skips the running test where the kernel refuses what the gates' sandbox is made of, as in a container. Bubblewrap
 * itself is asked: where the application finds no sandbox though one is possible, tests have to fail.
 */
export function needNamespaces(): void {
  if (error && process.platform === 'linux') throw error;
  const reason = `The kernel refuses the namespaces of a sandbox: ${stderr?.trim()}`;
  TestRunner.getCurrentTest()?.context.skip(status === 1, reason);
}
