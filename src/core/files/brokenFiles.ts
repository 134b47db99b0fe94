import { chmodSync, constants, copyFileSync, renameSync } from 'node:fs';

/**
 * Moves a file that makes no sense out of the way of its successor and answers its new path, so that nothing a
 * person may still want back is lost.
 */
export function setAside(path: string): string {
  const kept = keptPath(path, 'invalid');
  renameSync(path, kept);
  chmodSync(kept, 0o600);
  return kept;
}

/** Copies a file that stays in use until something replaces it. Throws when no copy can be made. */
export function copyAside(path: string, reason: 'invalid' | 'reset' | 'discarded' = 'invalid'): string {
  const kept = keptPath(path, reason);
  copyFileSync(path, kept, constants.COPYFILE_EXCL);
  chmodSync(kept, 0o600);
  return kept;
}

function keptPath(path: string, reason: string): string {
  return `${path}.${reason}-${new Date().toISOString().replace(/[:.]/g, '-')}`;
}
