import { expect, test } from 'vitest';
import { HeadlessTerminal } from './headlessTerminal';

async function screenAfter(output: string): Promise<string[]> {
  const terminal = new HeadlessTerminal(10, 3);
  terminal.write(output, () => {});
  await terminal.flush();
  const screen = terminal.readScreen();
  terminal.dispose();
  return screen;
}

test.each([
  ['S', ['', ' !', '']],
  ['T', ['', ' !', '']],
  ['L', ['a', '!', '']],
  ['M', ['a', '!', '']],
  ['I', ['a', 'b        !', '']],
  ['Z', ['a', '!', '']],
  ['b', ['bbbbbbbbbb', 'bbbbbbbbbb', 'b!']],
])('the largest count of sequence %s does what the screen can show', async (final, screen) => {
  expect(await screenAfter(`a\r\nb\x1b[2147483647${final}!`)).toEqual(screen);
});

test('a letter keeps its marks, and no cell takes endless ones', async () => {
  expect(await screenAfter('e\u0323\u0302中\x1b[5G!')).toEqual(['e\u0323\u0302中 !', '', '']);
  expect((await screenAfter(`e${'\u0301'.repeat(100_000)}`))[0]).toHaveLength(9);
});
