/*
 * Searches the joined source text of the core and the windows for setting names, and compares the
 * result with each setting's hasNoEffect mark, so the mark must change when a reader comes or
 * goes.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { VAV_SETTINGS_CATEGORIES } from '../../shared/settings/schema/sections';

test('a setting that nothing reads says so', () => {
  const code = ['src/core', 'src/window'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => /(?<!\.test)\.tsx?$/.test(name))
      .map((name) => readFileSync(join(folder, name), 'utf8')),
  );
  const readers = code.join('\n');
  // A name without an underscore can mean anything.
  const settings = VAV_SETTINGS_CATEGORIES.flatMap(({ schema }) => Object.entries(schema.properties ?? {}));
  for (const [name, { hasNoEffect }] of settings.filter(([key]) => key.includes('_'))) {
    // The name stands on both sides so that a failure shows which setting it concerns.
    expect([name, hasNoEffect]).toEqual([name, !new RegExp(`\\b${name}\\b`).test(readers)]);
  }
});
