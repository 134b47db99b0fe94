/*
 * Holds the settings screen and the default settings to the same set of paths, so that a setting
 * added to or removed from just one of them fails here.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS_JSON } from '../defaults';
import { isPlainObject } from '../plainObjects';
import { VAV_SETTINGS_CATEGORIES } from './sections';

test('the settings screen shows every setting but the remembered Autopilot level', () => {
  // A section with an empty property table, such as keybindings, adds no paths.
  const shown = VAV_SETTINGS_CATEGORIES.flatMap(({ jsonRootKey, schema }) =>
    Object.entries(schema.properties ?? {}).map(
      ([name, property]) => [`${jsonRootKey}.${name}`, property] as const,
    ),
  );
  const settings = shown.filter(([path]) => !path.startsWith('credentials.'));
  const defaults = Object.entries(DEFAULT_SETTINGS_JSON).flatMap(([section, members]) =>
    isPlainObject(members) ? Object.keys(members).map((name) => `${section}.${name}`) : [],
  );
  // Sorting makes the order irrelevant, but a path listed twice on one side still fails.
  expect(settings.map(([path]) => path).sort()).toEqual(
    defaults.filter((path) => path !== 'experimental.autopilot_last_level').sort(),
  );
  for (const [path, property] of settings) {
    expect(property.default, path).toBeDefined();
    if (property.enum) expect(property.enum, path).toContain(property.default);
  }
  // Credentials are left out of the comparison above, so this count is what notices one added or
  // removed.
  expect(shown.length - settings.length).toBe(14);
});
