/*
 * Checks in which order OutputTurns writes its slices of 8192 characters, and that a forgotten
 * target gets no more of them.
 */
import { expect, test, vi } from 'vitest';
import { OutputTurns } from './OutputTurns';

vi.stubGlobal('scheduler', { postTask: () => new Promise((resolve) => setTimeout(resolve)) });

test('busy terminals share the time, and the one in use goes first', async () => {
  const written: string[] = [];
  const target = (name: string, hasFocus = false) => ({
    hasFocus,
    write: async (text: string) => void written.push(`${name}${text[0]}`),
  });
  const [a, b, used] = [target('a'), target('b'), target('used ', true)];
  const turns = new OutputTurns<typeof a>();
  const long = (...letters: string[]) => letters.map((letter) => letter.repeat(8192)).join('');

  const shown = [turns.show(a, long('1', '2')), turns.show(a, '3'), turns.show(b, long('1', '2', '3'))];
  await new Promise((resolve) => setTimeout(resolve));
  await turns.show(used, 'key');
  expect(written).toEqual(['a1', 'used k']);
  shown.push(turns.show(used, long('1', '2')));
  await Promise.all(shown);
  // The focused target cuts in between two slices. Then a finishes its first part and goes behind
  // b with its "3"; b's three slices are one part, so a3 comes last.
  expect(written.slice(2)).toEqual(['used 1', 'used 2', 'a2', 'b1', 'b2', 'b3', 'a3']);
});

test('nothing more is written into a terminal that was closed', async () => {
  const write = vi.fn(async () => {});
  const turns = new OutputTurns<{ hasFocus: boolean; write: typeof write }>();
  const target = { hasFocus: false, write };
  void turns.show(target, 'x'.repeat(20_000));
  turns.forget(target);
  await new Promise((resolve) => setTimeout(resolve, 20));
  // show writes the first 8192 characters before it returns, so forget can only hold back the
  // other 11808.
  expect(write).toHaveBeenCalledTimes(1);
});
