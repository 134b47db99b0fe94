/*
 * Pins which lock reasons count as dead: `pid` must be a whole word, in any case, before a process
 * that is gone.
 */
import { expect, test } from 'vitest';
import { detectDeadLockPid } from './lockHolder';

test('a lock is dead only when it names a process that is gone', () => {
  expect(detectDeadLockPid('agent (pid 2147483646)')).toBe(true);
  expect(detectDeadLockPid(`agent (PID ${process.pid})`)).toBe(false);
  expect(detectDeadLockPid('rapid 2147483646')).toBe(false);
  expect(detectDeadLockPid(null)).toBe(false);
});
