/*
 * Replays a recorded permission prompt and collects the screen's signature at each moment of
 * waiting, to show that blinking does not change it.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { FIXTURES, readRecording } from '../monitor/testing/recording';
import { replay } from '../monitor/testing/replay';
import { screenSignature } from './screenTarget';

test('a prompt that waits is the same screen all the time, though a mark on it blinks', async () => {
  // A set, so equal signatures fall together and each different screen adds one.
  const signatures = new Set<string>();
  const recording = readRecording(join(FIXTURES, 'claude-permission-wait.cast.gz'));
  await replay(recording, {
    onMoment: (monitor, at) => {
      const isWaiting = monitor.getStatus() === 'waiting_permission' && at < 26_000;
      if (isWaiting) signatures.add(screenSignature({ rows: () => monitor.readRows(240) }));
    },
  });
  // Exactly one also fails when no waiting moment was met, so the test cannot pass on nothing.
  expect(signatures.size).toBe(1);
});
