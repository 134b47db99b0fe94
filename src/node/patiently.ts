import { renameSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/** What Windows answers while somebody reads the file, such as a virus scanner. Elsewhere it is final. */
const PASSING = ['EPERM', 'EACCES', 'EBUSY', 'ENOTEMPTY'];
const PAUSE_MS = 20;
/** A terminal that was told to end may still stand in the folder. */
const REMOVE_MS = 2000;

/** Renames, on Windows also when the old or the new place is in use for a moment. */
export function renamePatiently(
  from: string,
  to: string,
  limitMs = 1000,
  { platform = process.platform, attempt = rename } = {},
): Promise<void> {
  return patiently(() => attempt(from, to), limitMs, platform);
}

/** The same for callers that cannot wait for a promise; the whole process waits. */
export function renamePatientlySync(from: string, to: string, limitMs = 1000): void {
  const deadline = Date.now() + limitMs;
  for (;;) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!isInUse(error) || Date.now() >= deadline) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
  }
}

/** Removes a folder with all that it holds, on Windows also when something there is in use for a moment. */
export const removePatiently = (folder: string): Promise<void> =>
  patiently(() => rm(folder, { recursive: true, force: true }), REMOVE_MS);

/** Whether Windows refused only because somebody uses the file or folder. */
export function isInUse(error: unknown, platform = process.platform): boolean {
  return (
    platform === 'win32' && error instanceof Error && 'code' in error && PASSING.includes(String(error.code))
  );
}

async function patiently(
  attempt: () => Promise<void>,
  limitMs: number,
  platform = process.platform,
): Promise<void> {
  const deadline = Date.now() + limitMs;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      if (!isInUse(error, platform) || Date.now() >= deadline) throw error;
    }
    await wait(PAUSE_MS);
  }
}
