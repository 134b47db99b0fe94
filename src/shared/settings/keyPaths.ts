import { isPlainObject } from './plainObjects';
import type { JsonObject, JsonValue } from './records';

/**
 * The value at a key path such as "terminal", "font_size"; undefined where the path leads nowhere. Sections may
 * hold what a person wrote, null included, so readers check what they get.
 */
export function settingAt(settings: JsonObject, ...keyPath: string[]): JsonValue | undefined {
  let value: JsonValue | undefined = settings;
  for (const name of keyPath) {
    if (!isPlainObject(value) || !Object.hasOwn(value, name)) return undefined;
    value = value[name];
  }
  return value;
}

/** A copy of the settings with one value set, or left out when it is undefined. What stands in the way gives way. */
export function withSettingAt(
  settings: JsonObject,
  [name, ...rest]: string[],
  value: JsonValue | undefined,
): JsonObject {
  if (name === undefined) return settings;
  const current = settingAt(settings, name);
  const next = rest.length > 0 ? withSettingAt(isPlainObject(current) ? current : {}, rest, value) : value;
  const members = new Map(Object.entries(settings));
  if (next === undefined) members.delete(name);
  else members.set(name, next);
  return Object.fromEntries(members);
}

/** Names through which an object leads to what all objects share. No setting is called so. */
export function isUnsafeKey(name: string): boolean {
  return name === '__proto__' || name === 'prototype' || name === 'constructor';
}
