/*
 * Checks through fake targets the order in which OutputTurns lets terminals write. The first two
 * tests compare the texts that reach the targets; the last counts calls of write.
 */
import { expect, test, vi } from 'vitest';
import { OutputTurns } from './outputTurns';

vi.stubGlobal('scheduler', { postTask: () => new Promise((resolve) => setTimeout(resolve)) });

// The first text of a is written at once and starts the loop, so its second one queues behind b.
// The short key skips the queue; 10,000 characters exceed the limit of 8,192 and wait, though
// ahead of b and a.
test('busy terminals take turns, and the one in use goes first', async () => {
  const written: string[] = [];
  const target = (name: string, hasFocus = false) => ({
    hasFocus,
    write: async (text: string) => void written.push(name + text.slice(0, 3)),
  });
  const [a, b, used] = [target('a '), target('b '), target('used ', true)];
  const turns = new OutputTurns<typeof a>();
  const long = (name: string) => name.padEnd(10_000);

  const shown = [turns.show(a, '1'), turns.show(b, '1'), turns.show(a, '2'), turns.show(b, '2')];
  await turns.show(used, 'key');
  expect(written).toEqual(['a 1', 'used key']);
  shown.push(turns.show(used, long('one')), turns.show(used, 'two'));
  await Promise.all(shown);
  expect(written.slice(2)).toEqual(['used one', 'used two', 'b 1', 'b 2', 'a 2']);
});

// The first round ends when draw reports the picture. In the second nothing is drawn, so the time
// limit lets the text through.
test('others wait until the answer to a key has been drawn, but never for long', async () => {
  let draw = () => {};
  vi.stubGlobal('requestAnimationFrame', (drawn: () => void) => (draw = drawn));
  const written: string[] = [];
  const target = (hasFocus: boolean) => ({
    hasFocus,
    write: async (text: string) => void written.push(text),
  });
  const [busy, used] = [target(false), target(true)];
  const turns = new OutputTurns<typeof busy>();

  turns.awaitEcho();
  const shown = turns.show(busy, 'flood');
  await turns.show(used, 'echo');
  expect(written).toEqual(['echo']);
  draw();
  await shown;
  turns.awaitEcho();
  await turns.show(busy, 'after a key that shows nothing');
  expect(written).toHaveLength(3);
});

// Text a is already written when forget comes; b is still queued, and its promise settles without
// a write.
test('nothing more is written into a terminal that was closed, and nobody waits for it', async () => {
  const write = vi.fn(async () => {});
  const turns = new OutputTurns<{ hasFocus: boolean; write: typeof write }>();
  const target = { hasFocus: false, write };
  const shown = [turns.show(target, 'a'), turns.show(target, 'b')];
  turns.forget(target);
  await Promise.all(shown);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(write).toHaveBeenCalledTimes(1);
});
