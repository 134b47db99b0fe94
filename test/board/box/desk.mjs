import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { unpackBoxTools, whyNoDesk } from '../../../scripts/boxTools.mjs';

/** The arguments of `unshare` that run a command on a desk of its own. */
export function deskArguments() {
  const refusal = whyNoDesk();
  if (refusal) throw new Error(refusal);
  const script = fileURLToPath(new URL('desk.sh', import.meta.url));
  return ['-Urnmpf', '--mount-proc', '--kill-child', 'sh', script, unpackBoxTools()];
}

/** Runs this script again on a desk, unless it is on one. */
export function ensureDesk() {
  if (process.env.BOARD_BOX_TOOLS) return;
  const args = [...deskArguments(), process.execPath, ...process.argv.slice(1)];
  process.exit(spawnSync('unshare', args, { stdio: 'inherit' }).status ?? 1);
}
