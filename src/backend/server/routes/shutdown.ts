import { failure, json } from '../answers';
import { hasShutdownToken } from '../gate';
import type { RouteTable } from '../router';

/** The programs that this backend runs for the user, beyond any request. */
export interface RunningPrograms {
  /** Ends them all and starts no new ones. Never fails. */
  stop(): Promise<void>;
  /** Lets programs start again. */
  resume(): void;
}

/** Ends the backend, or only what it runs. The end itself comes after the answer. */
export function shutdownRoutes(programs: RunningPrograms, endBackend: () => void) {
  return {
    'POST /api/shutdown': async ({ headers }) => {
      if (!hasShutdownToken({ headers })) return failure(403, 'Forbidden');
      await programs.stop();
      return { json: { ok: true }, afterwards: endBackend };
    },
    // For a core that uses a backend of another one: it needs no token and leaves the backend running.
    'POST /api/host/shutdown': async () => {
      await programs.stop();
      programs.resume();
      return json({ ok: true });
    },
  } satisfies RouteTable;
}
