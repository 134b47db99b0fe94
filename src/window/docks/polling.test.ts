/*
 * Drives a `Fetcher` on fake timers with a request that settles only when its signal aborts, and
 * reads from the recorded subjects which calls got through.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Fetcher } from './polling';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('an unanswered request holds back ticks about the same thing, until it is given up', async () => {
  let project = 'a';
  const asked: string[] = [];
  const neverAnswered = (signal: AbortSignal) => {
    asked.push(project);
    return new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));
  };
  const fetcher = new Fetcher(neverAnswered, () => project);
  fetcher.tick();
  await vi.advanceTimersByTimeAsync(99_000);
  fetcher.tick();
  expect(asked).toEqual(['a']);

  // At 100 s the limit aborts the first request and its entry goes; the tick then asks again,
  // `now` asks regardless, and 'b' has nothing open.
  await vi.advanceTimersByTimeAsync(1000);
  fetcher.tick();
  void fetcher.now();
  project = 'b';
  fetcher.tick();
  expect(asked).toEqual(['a', 'a', 'a', 'b']);
});
