/*
 * Pins down how JSON written by hand is read, laid over defaults and edited by key path. Most
 * checks look at one function alone; the last sends a single text through parsing, merging and
 * editing in turn.
 */
import { describe, expect, test } from 'vitest';
import { parseJsonc } from './jsonc';
import { settingAt, withSettingAt } from './keyPaths';
import { mergeWithDefaults } from './plainObjects';

describe('JSON that people edit', () => {
  // Comment marks and commas inside strings must survive, as in the third text. In the fourth,
  // JSON.parse lets the later of two equal names win.
  test.each([
    ['{ // note\n "a": 1, /* last */ }', { a: 1 }],
    ['\uFEFF{"a": [1, 2 , ], "b": {"c": null,},}', { a: [1, 2], b: { c: null } }],
    ['{"url": "http://x/*y", "q": "\\"// ,}", "end": ",]"}', { url: 'http://x/*y', q: '"// ,}', end: ',]' }],
    ['/* one *//* two **/{"a": 1, "a": 2}//', { a: 2 }],
  ])('%j', (text, value) => expect(parseJsonc(text)).toEqual(value));

  test.each([
    ['{}/*/', 'Unterminated JSON comment.'],
    ['{"a": [1,,]}', 'JSON'],
    ['{"a": 1 "b": 2}', 'JSON'],
    ['"text', 'JSON'],
    ['[]', 'Root of settings.json must be a JSON object.'],
    ['null', 'Root of settings.json must be a JSON object.'],
  ])('refuses %j', (text, message) => expect(() => parseJsonc(text)).toThrow(message));
});

test('what a person wrote is laid over the defaults and nothing of it is lost', () => {
  const defaults = { section: { a: 1, list: [1, 2, 3] }, gone: { b: 2 } };
  const merged = mergeWithDefaults(defaults, {
    own: { x: 1 },
    gone: null,
    section: { mine: true, list: [9] },
  });
  // Compared as text because toEqual would overlook the order of members.
  expect(JSON.stringify(merged)).toBe('{"section":{"a":1,"list":[9],"mine":true},"gone":null,"own":{"x":1}}');
});

test('a name that all objects know is a member like any other', () => {
  // JSON.parse makes "__proto__" an own member; written in an object literal it would set the
  // prototype instead.
  const written = parseJsonc(
    '{"__proto__": {"polluted": true}, "section": {"__proto__": {"polluted": true}}}',
  );
  const merged = mergeWithDefaults({ section: {} }, written);
  const edited = withSettingAt(merged, ['__proto__', 'more'], true);
  expect(({} as Record<string, unknown>).polluted ?? ({} as Record<string, unknown>).more).toBeUndefined();
  expect(Object.getPrototypeOf(merged)).toBe(Object.prototype);
  expect(JSON.stringify(edited)).toBe(
    '{"section":{"__proto__":{"polluted":true}},"__proto__":{"polluted":true,"more":true}}',
  );
  expect(settingAt({}, 'constructor', 'name')).toBeUndefined();
});
