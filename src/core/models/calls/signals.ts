import { setMaxListeners } from 'node:events';
import { TIMED_OUT } from './messages';

/**
 * Runs work under a signal of its own, which fires with the outer one and after the time. Nothing of it stays
 * attached to the outer signal afterwards. Not made of `AbortSignal.any`: on Node.js 20 a time-out that only such a
 * signal holds is collected as garbage and never fires.
 */
export async function withSignal<T>(
  { signal: outer, timeoutMs }: { signal?: AbortSignal; timeoutMs?: number },
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const own = new AbortController();
  // The agent runtime asks all its providers at once, and Node.js takes so many listeners for a leak.
  setMaxListeners(0, own.signal);
  const abort = () => own.abort();
  const timer = timeoutMs === undefined ? undefined : setTimeout(abort, timeoutMs);
  if (outer?.aborted) abort();
  outer?.addEventListener('abort', abort);
  try {
    return await work(own.signal);
  } finally {
    clearTimeout(timer);
    outer?.removeEventListener('abort', abort);
  }
}

/** The outcome of work that may not heed the signal; once that has fired, the work has `graceMs` left. */
export async function unlessAborted<T>(work: Promise<T>, signal?: AbortSignal, graceMs = 0): Promise<T> {
  let timer: NodeJS.Timeout | undefined;
  let giveUp = () => {};
  const givenUp = new Promise<never>((_, reject) => {
    giveUp = () => {
      timer = setTimeout(() => reject(new Error(TIMED_OUT)), graceMs);
    };
  });
  if (signal?.aborted) giveUp();
  signal?.addEventListener('abort', giveUp);
  try {
    return await Promise.race([work, givenUp]);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', giveUp);
  }
}
