import type { JsonObject } from './records';

/** An object that is neither null nor a list. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A deep copy as JSON would carry it: absent members are dropped, numbers that are not finite become null. */
export function deepClone<T>(value: T): T {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/**
 * Lays an object over its defaults. Where both hold an object the two are merged; any other value, lists and
 * null among them, takes the default's place whole. Members that the defaults lack follow after them.
 */
export function mergeWithDefaults(defaults: JsonObject, overrides: JsonObject): JsonObject {
  // Gathered in a map: a member named "__proto__" is then a member like any other.
  const merged = new Map(Object.entries(deepClone(defaults)));
  for (const [name, value] of Object.entries(overrides)) {
    if (value === undefined) continue;
    const base = merged.get(name);
    merged.set(
      name,
      isPlainObject(base) && isPlainObject(value) ? mergeWithDefaults(base, value) : deepClone(value),
    );
  }
  return Object.fromEntries(merged);
}
