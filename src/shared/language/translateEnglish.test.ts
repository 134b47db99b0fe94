/*
 * Checks the lookup from English text to translation, after opening the languages on a stub
 * storage that selects zh-TW without imported packs.
 */
import { expect, test } from 'vitest';
import { openLanguages } from '.';
import { translateEnglish } from './translateEnglish';

test('the text of a table is said in the reader’s language, an unknown one as it is', () => {
  const stored = JSON.stringify({ selected: 'zh-TW', packs: [] });
  openLanguages(() => ({ getItem: () => stored, setItem: () => {} }));
  expect(['Settings…', 'No such text'].map(translateEnglish)).toEqual(['設定…', 'No such text']);
});
