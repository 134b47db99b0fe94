/*
 * Sends one long text over two simulated roads of different speed and checks that it arrives
 * whole, in order and by both.
 */
import { expect, test } from 'vitest';
import type { Receiver } from './receiver';
import { TextStream } from './textStream';

test('a long text comes by courier, and no part overtakes another', async () => {
  let text = '';
  const taken = { page: 0, courier: 0 };
  const road = (name: keyof typeof taken, delay: number): Receiver => ({
    async call(_method, [, , part]) {
      await new Promise((resolve) => setTimeout(resolve, delay));
      text += part;
      taken[name] += 1;
    },
  });
  // The courier is the faster road, so a part sent by it too early would overtake one still on the
  // page's road.
  const [page, courier] = [road('page', 5), road('courier', 1)];
  const stream = new TextStream(
    'output',
    'one',
    async () => page,
    { parts: 0 },
    () => courier,
  );
  // 648,890 characters, which makes at least 53 parts of 12 * 1024.
  const lines = Array.from({ length: 60_000 }, (_, i) => `line ${i}\n`);
  for (const [i, line] of lines.entries()) {
    stream.write(line);
    if (i % 5_000 === 0) await new Promise((resolve) => setTimeout(resolve, i / 2_000));
  }
  await new Promise<void>((resolve) => stream.onDrain(() => stream.waiting === 0 && resolve()));
  stream.write('end');
  await expect.poll(() => text === `${lines.join('')}end`).toBe(true);
  expect(taken.page).toBeGreaterThan(1);
  expect(taken.courier).toBeGreaterThan(20);
});
