/*
 * Runs the two key predicates of optionKeys over small layouts that map a key's place to what it
 * types alone. Each becomes a Map, as the predicates look keys up by place.
 */
import { expect, test } from 'vitest';
import { isBehindOption, isOnlyTilde } from './optionKeys';

const AMERICAN = { Backquote: '`', Digit2: '2', Period: '.', KeyB: 'b', KeyN: 'n', KeyH: 'h', KeyO: 'o' };
const GERMAN = { Backquote: '^', KeyL: 'l', KeyE: 'e', KeyN: 'n', KeyU: 'u', Digit7: '7', BracketRight: '+' };
const SPANISH = { Digit2: '2', BracketLeft: '`', Semicolon: 'ñ' };
const SWEDISH = { Backquote: '<', BracketRight: '¨', KeyN: 'n' };
const FRENCH = { Backquote: '@', Backslash: '`', KeyN: 'n' };

// The third column must give false, the fourth true. "Ó" fails on H but "ó" passes on O, because
// letters count only in pairs such as "oó".
test.each([
  ['American', AMERICAN, 'KeyB ∫ | KeyO ø | KeyH+ Ó | Digit2 ™ | Period ≥', 'Digit2+ €'],
  ['American, nothing behind Option', AMERICAN, 'KeyB b | Period . | Period+ > | Digit2+ @', ''],
  ['Polish', AMERICAN, '', 'KeyO ó | KeyN+ Ń'],
  ['Korean', AMERICAN, '', 'Backquote `'],
  ['German', GERMAN, 'KeyU Dead', 'KeyL @ | KeyE € | Digit7 | | Digit7+ \\'],
  ['Spanish', SPANISH, '', 'Digit2 @ | BracketLeft [ | Semicolon ~'],
])('on an %s keyboard Option types only what has no other key', (_name, layout, meta, typed) => {
  for (const [keys, expected] of [
    [meta, false],
    [typed, true],
  ] as const) {
    // Splits only before a place name, so "Digit7 |" keeps its bar as the key; the filter drops
    // the stroke an empty column yields.
    for (const stroke of keys.split(/ \| (?=\w{4})/).filter(Boolean)) {
      const [place = '', key = ''] = stroke.split(' ');
      const event = { key, code: place.replace('+', ''), shiftKey: place.endsWith('+') };
      // The stroke stands on both sides so that a failure names it.
      expect([stroke, isBehindOption(event, new Map(Object.entries(layout)))]).toEqual([stroke, expected]);
    }
  }
});

// A "`" on Backquote rules the tilde out; on Backslash it does not.
test.each([
  ['KeyN', AMERICAN, false],
  ['Backquote', AMERICAN, false],
  ['KeyN', GERMAN, true],
  ['KeyU', GERMAN, false],
  ['KeyN', FRENCH, true],
  ['BracketRight', SWEDISH, true],
  ['KeyN', {}, false],
])('a dead key at %s with Option is the only way to a tilde: %#', (code, layout, expected) => {
  const event = { key: 'Dead', code, shiftKey: false };
  expect(isOnlyTilde(event, new Map(Object.entries(layout)))).toBe(expected);
});
