/*
 * Checks Windows behaviour on any system: the platform and the program lookup are passed in, and
 * nothing is started.
 */
import { expect, test } from 'vitest';
import { windowsDialog } from '../desktop/system/systemChooser';
import { editorStart } from './fileOpener';

test('an editor on Windows shows its window, also when a batch file starts it', () => {
  const start = (found: string) => editorStart('code', 'C:\\my files\\a.json', 'win32', () => found);
  expect(start('C:\\code.exe')).toEqual({
    ...{ program: 'C:\\code.exe', args: ['C:\\my files\\a.json'] },
    options: { detached: true },
  });
  // With /s, cmd.exe strips only the outermost quotes, so those around the path with the space
  // survive.
  expect(start('C:\\code.cmd')).toMatchObject({
    program: 'cmd.exe',
    args: ['/d', '/s', '/c', '"C:\\code.cmd "C:\\my files\\a.json""'],
    options: { windowsHide: true },
  });
});

test('a folder that was chosen on Windows keeps every letter of its name', () => {
  const { read } = windowsDialog({ title: 'a', files: false });
  expect(read?.('C%3A%5C%E5%B0%88%E6%A1%88%5C%C3%A9')).toBe('C:\\專案\\é');
});
