import { stat } from 'node:fs/promises';
import { runCommand } from '../../../node/process/runCommand';

/**
 * Whether bubblewrap can lay a layer over these folders that takes what a gate writes, and goes with it. Its older
 * versions cannot, nor can some kernels and file systems.
 */
export async function canLayer(folders: readonly string[]): Promise<boolean> {
  const owners = await Promise.all(folders.map((folder) => stat(folder)));
  // Inside, nobody else exists: what is another's, or another group's, cannot be changed even in a layer.
  if (owners.some(({ uid, gid }) => uid !== process.getuid?.() || gid !== process.getgid?.())) return false;
  const layers = folders.flatMap((folder) => layer(folder));
  const { rc } = await runCommand(['bwrap', '--ro-bind', '/', '/', ...layers, '/bin/true'], { timeout: 3 });
  return rc === 0;
}

export const layer = (source: string, place = source) => ['--overlay-src', source, '--tmp-overlay', place];
