/*
 * Runs syncAutopilotFields in three situations: one setting edited, a section saved over earlier
 * settings, and a section read with nothing before it. The tables write switch, level and last
 * level as a triple, which section() turns into settings and fieldsOf() reads back. In both tables
 * the defaults are merged under the settings before the call, while raw keeps what was written.
 */
import { expect, test } from 'vitest';
import { syncAutopilotFields } from './autopilotFields';
import { DEFAULT_SETTINGS_JSON } from './defaults';
import { withSettingAt } from './keyPaths';
import { mergeWithDefaults } from './plainObjects';
import type { JsonObject, JsonValue } from './records';

type Fields = [on: JsonValue, level: JsonValue, lastLevel: JsonValue];

const OFF: Fields = [false, 0, 2];
const section = ([autopilot, autopilot_level, autopilot_last_level]: Fields): JsonObject => ({
  experimental: { autopilot, autopilot_level, autopilot_last_level },
});

function fieldsOf(settings: JsonObject): unknown[] {
  const { autopilot, autopilot_level, autopilot_last_level } = settings.experimental as JsonObject;
  return [autopilot, autopilot_level, autopilot_last_level];
}

const merged = (raw: JsonObject) => mergeWithDefaults(DEFAULT_SETTINGS_JSON, raw);

// 7 is no level, so it counts as 0 and switches off, while the last level stays 3 from the
// settings before. The text 'true' is not the boolean and does not switch on.
test.each<[string, JsonValue, Fields, Fields]>([
  ['autopilot', true, OFF, [true, 2, 2]],
  ['autopilot', 'true', OFF, OFF],
  ['autopilot', false, [true, 3, 3], [false, 0, 3]],
  ['autopilot_level', 3, OFF, [true, 3, 3]],
  ['autopilot_level', '2', OFF, [true, 2, 2]],
  ['autopilot_level', 0, [true, 3, 3], [false, 0, 3]],
  ['autopilot_level', 7, [true, 3, 3], [false, 0, 3]],
  ['autopilot_last_level', 3, OFF, OFF],
  ['autopilot_tier', 'low', [true, 1, 1], [true, 1, 1]],
])('setting %s to %j', (name, value, before, after) => {
  const previous = merged(section(before));
  const keyPath = ['experimental', name];
  // raw carries the earlier switch and level along with the new value, so keyPath has to tell
  // which one was edited.
  const raw = withSettingAt(previous, keyPath, value);
  expect(fieldsOf(syncAutopilotFields(merged(raw), { raw, previous, keyPath }))).toEqual(after);
});

// The same text means one thing when it is saved over known settings, and another when it is found on disk.
test.each<[JsonObject, Fields, saved: Fields, found: Fields]>([
  [{ autopilot: false, autopilot_level: 3 }, OFF, [true, 3, 3], OFF],
  [{ autopilot: true, autopilot_level: 0 }, OFF, [true, 2, 2], OFF],
  [{ autopilot: true, autopilot_level: 0 }, [true, 3, 3], [false, 0, 3], OFF],
  [{ autopilot: false, autopilot_level: 2 }, [true, 2, 2], [false, 0, 2], OFF],
  [{ autopilot: true, autopilot_level: 1 }, OFF, [true, 1, 1], [true, 1, 1]],
  [{ autopilot_level: 3 }, OFF, [true, 3, 3], [true, 3, 3]],
  [{ autopilot: true }, [false, 0, 3], [true, 3, 3], [true, 2, 2]],
  [{ autopilot: true, autopilot_last_level: 1 }, [false, 0, 3], [true, 3, 3], [true, 1, 1]],
  [{}, [true, 3, 3], [false, 0, 3], OFF],
])('%j over %j', (experimental, before, saved, found) => {
  const raw = { experimental };
  // Saving { autopilot: true } over [false, 0, 3] brings back the earlier last level, 3.
  expect(fieldsOf(syncAutopilotFields(merged(raw), { raw, previous: merged(section(before)) }))).toEqual(
    saved,
  );
  // Without previous the last level comes from the defaults, so the same text gives 2. A switch
  // and a level that contradict each other end as off.
  expect(fieldsOf(syncAutopilotFields(merged(raw), { raw }))).toEqual(found);
});

// null counts as no section and comes back unchanged, while a text throws.
test('a section that is no object', () => {
  const none = { experimental: null };
  expect(syncAutopilotFields(none, { raw: none })).toEqual(none);
  const text = { experimental: 'on' };
  expect(() => syncAutopilotFields(text, { raw: text })).toThrow('must be an object');
});
