import { readdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isPidAlive } from './process/processes';

const LEFTOVER = /^\.pelm-(\d+)-\d+\.tmp$/;

const seen = new Set<string>();
let count = 0;

/**
 * A name beside a file for its successor. No other process uses it, and it is never a name that a person would
 * choose. What a crash left in the folder goes.
 */
export function temporaryPathBeside(path: string): string {
  const folder = dirname(path);
  if (!seen.has(folder)) removeLeftovers(folder);
  seen.add(folder);
  count += 1;
  return join(folder, `.pelm-${process.pid}-${count}.tmp`);
}

function removeLeftovers(folder: string): void {
  for (const name of readdirSync(folder)) {
    const owner = Number(LEFTOVER.exec(name)?.[1]);
    // This process has written nothing here yet: its id had another owner before.
    if (owner === process.pid || (owner && !isPidAlive(owner))) rmSync(join(folder, name), { force: true });
  }
}
