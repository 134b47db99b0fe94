import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/** What Windows answers while somebody reads the file, such as a virus scanner. Elsewhere it is final. */
const PASSING = ['EPERM', 'EACCES', 'EBUSY'];
const PAUSE_MS = 20;

/** Renames, on Windows also when the old or the new place is in use for a moment. */
export async function renamePatiently(
  from: string,
  to: string,
  limitMs = 1000,
  { platform = process.platform, attempt = rename } = {},
): Promise<void> {
  const deadline = Date.now() + limitMs;
  for (;;) {
    try {
      return await attempt(from, to);
    } catch (error) {
      if (!mayPass(error, platform) || Date.now() >= deadline) throw error;
    }
    await wait(PAUSE_MS);
  }
}

/** The same for callers that cannot wait for a promise; the whole process waits. */
export function renamePatientlySync(from: string, to: string, limitMs = 1000): void {
  const deadline = Date.now() + limitMs;
  for (;;) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!mayPass(error, process.platform) || Date.now() >= deadline) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
  }
}

function mayPass(error: unknown, platform: NodeJS.Platform): boolean {
  return (
    platform === 'win32' && error instanceof Error && 'code' in error && PASSING.includes(String(error.code))
  );
}
