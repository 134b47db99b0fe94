/*
 * Hands renamePatiently a platform and a fake rename, so the Windows retries run on any system.
 */
import { expect, test, vi } from 'vitest';
import { renamePatiently } from './patiently';

test.each([
  ['win32', 'EBUSY', 3],
  ['win32', 'ENOENT', 1],
  ['linux', 'EBUSY', 1],
] as const)('on %s, a rename that ends with %s is tried %i times', async (platform, code, tries) => {
  const error = Object.assign(new Error(code), { code });
  // Two failures, then success: the retried case ends at call 3, after two 20 ms pauses.
  const attempt = vi
    .fn(async () => {})
    .mockRejectedValueOnce(error)
    .mockRejectedValueOnce(error);
  const outcome = renamePatiently('a', 'b', 1000, { platform, attempt });
  await (tries > 1 ? outcome : expect(outcome).rejects.toBe(error));
  expect(attempt).toHaveBeenCalledTimes(tries);
});
