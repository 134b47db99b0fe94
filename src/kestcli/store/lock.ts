import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isPidAlive } from '../../node/process/processes';
import { uiText } from '../../shared/language/authoredText';
import { fail } from '../failure';

const PATIENCE_MS = 25_000;
/** No run takes this long: the id of a killed one has gone to another process. */
const ABANDONED_MS = 150_000;

/**
 * Works while no other process does. Each puts its own claim into the folder and goes on only when it finds no other,
 * so there is no lock that two could take over at once from a process that was killed.
 */
export function alone<T>(folder: string, work: () => T): T {
  const claim = join(folder, String(process.pid));
  const deadline = Date.now() + PATIENCE_MS;
  mkdirSync(folder, { recursive: true });
  while (Date.now() < deadline) {
    writeFileSync(claim, '');
    try {
      if (!isClaimedByAnother(folder)) return work();
    } finally {
      rmSync(claim, { force: true });
    }
    // By chance, so that two that stepped back together do not meet again.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5 + Math.random() * 30);
  }
  return fail(503, 'library_busy', uiText('The document library is busy. Try again in a moment.'));
}

function isClaimedByAnother(folder: string): boolean {
  return readdirSync(folder).some((name) => {
    const claim = join(folder, name);
    const made = name !== String(process.pid) && statSync(claim, { throwIfNoEntry: false })?.mtimeMs;
    if (!made) return false;
    if (isPidAlive(Number(name)) && Date.now() - made < ABANDONED_MS) return true;
    rmSync(claim, { force: true });
    return false;
  });
}
