import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { build } from '../scripts/build.mjs';
import { deskArguments } from '../test/board/box/desk.mjs';

/** Runs `work` here when this is a desk already; else runs the script again on several, which share its `cuts`. */
export async function onSeveralDesks(work, { cuts, boards }) {
  if (process.env.BOARD_BOX_TOOLS) return work();
  await build();
  const args = [...deskArguments(), process.execPath, process.argv[1], String(Math.ceil(cuts / boards))];
  const desks = Array.from({ length: boards }, () =>
    once(spawn('unshare', args, { stdio: 'inherit' }), 'exit'),
  );
  return (await Promise.all(desks)).every(([code]) => code === 0) ? 0 : 1;
}
